/*
 * Lets the user edit the defaults that new fixed assets start from: a capitalization threshold, a
 * depreciation method and a useful life. The company's "fixed-assets" reading supplies the first
 * row, a kept record lays its defaults over the usual terms, and each control writes back through
 * that record. The threshold is adjusted as a number and settled when its field is left, while the
 * two selects choose a value outright. Until the reading has rows the record has no value, and the
 * section stays hidden.
 */
import { Show } from "solid-js";
import {
  type FixedAssetDefaults,
  usualTerms,
} from "../../../../platform/accounting/records/fixed-assets";
import { depreciationMethodLabels } from "../../../../platform/accounting/records/labels";
import { lifeChoices } from "../../../forms/entities/depreciation-rows";
import { createKeptRecord } from "../../../forms/kept-record";
import { NumberField } from "../../../forms/number-field";
import { SaveMark } from "../../../forms/save-mark";
import { isRecord } from "../../../foundation/values";
import { SettingsRow, SettingsSelectRow } from "../../../kit/settings-row/settings-row";
import { formatRoundAmount, parseTypedAmount } from "../../../tables/amount";
import { SettingsHeader, SettingsPage, SettingsSection } from "../../blocks/blocks";
import { sirenOf, useCompanyBooks } from "../../company-books";
import { createCompanyRead } from "../../company-reads";
import { choices } from "../fiscal-tables";
import { WhenRead } from "../record/read-state";

const methods = choices(depreciationMethodLabels);

/** An emptied field, and nothing, stand for the usual threshold. */
function readThreshold(text: string, usual: number): number | undefined {
  // Blank text counts as an answer, not an error: with a usual threshold of 500, clearing the
  // field gives 500.
  if (!text.trim()) return usual;
  const amount = parseTypedAmount(text);
  // Undefined marks the text as refused, so an unreadable or negative amount never becomes a
  // threshold.
  if (amount === undefined || amount < 0) return undefined;
  // Zero is falsy and so gives the usual threshold too: with 500 as usual, "0" gives 500 and "800"
  // gives 800.
  return amount || usual;
}

/** What new fixed assets begin with. */
export function SettingsFixedAssets() {
  const books = useCompanyBooks();
  const reading = createCompanyRead(books, "fixed-assets");
  const record = createKeptRecord<FixedAssetDefaults>({
    reading,
    // Later spreads win: the usual terms come first, then a null threshold, then whatever the
    // books hold. Rows that are read but empty still give a full set of defaults; only an unread
    // list gives undefined.
    stored() {
      const rows = reading.value();
      const defaults = rows?.[0]?.defaults;
      return (
        rows && {
          ...usualTerms,
          capitalization_threshold: null,
          ...(isRecord(defaults) && defaults),
        }
      );
    },
    // Sends the changed fields alone, next to the siren that says which company they belong to.
    save: (_, changed, company) =>
      company.mcpCall("init_fixed_asset_defaults", { siren: sirenOf(company), ...changed }),
    undoes: ["depreciation_method", "useful_life_months"],
  });

  // Falls back to 0 while no row is there. A stored threshold of null is displayed as this amount,
  // and typing this same amount stores null again.
  const usual = () => reading.value()?.[0]?.usual_threshold ?? 0;

  return (
    <SettingsPage>
      <SettingsHeader
        title="Immobilisations"
        description="Valeurs par défaut appliquées lors de la création"
        actions={<SaveMark of={[record]} />}
      />
      <WhenRead reading={reading}>
        {() => (
          <Show when={record.value()}>
            {(defaults) => (
              <SettingsSection title="Valeurs par défaut">
                <SettingsRow
                  title="Seuil d'immobilisation"
                  description={`Montant HT minimum (${formatRoundAmount(usual())}\u00a0€ en France)`}
                >
                  <NumberField
                    aria-label="Seuil"
                    unit="€ HT"
                    value={defaults().capitalization_threshold ?? usual()}
                    read={(text) => readThreshold(text, usual())}
                    refusal="Montant positif attendu"
                    write={formatRoundAmount}
                    onNumber={(amount) =>
                      // The usual one follows the law.
                      record.adjust({
                        capitalization_threshold: amount === usual() ? null : amount,
                      })
                    }
                    onLeave={record.settle}
                  />
                </SettingsRow>
                <SettingsSelectRow
                  title="Méthode d'amortissement"
                  description="Linéaire ou dégressif"
                  options={methods}
                  current={defaults().depreciation_method}
                  onSelect={(depreciation_method) => record.choose({ depreciation_method })}
                />
                <SettingsSelectRow
                  title="Durée d'amortissement"
                  description="Durée de vie utile"
                  options={lifeChoices}
                  current={String(defaults().useful_life_months)}
                  onSelect={(months) => record.choose({ useful_life_months: Number(months) })}
                />
              </SettingsSection>
            )}
          </Show>
        )}
      </WhenRead>
    </SettingsPage>
  );
}
