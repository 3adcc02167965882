/*
 * Lists the sales sources of a company, each as a row that opens its own page. A row's description
 * puts together its kind, its last paper and either the source that already counts its sales or
 * what was said of its invoices. With no sources, or before they are read, the whole section is
 * left out.
 */
import { For, Show } from "solid-js";
import { sourceKinds } from "../../../../platform/accounting/records/sales-sources";
import { joined } from "../../../foundation/values";
import { SettingsSection } from "../../blocks/blocks";
import { SettingsOpenRow } from "../../blocks/open-row";
import type { CompanyReading } from "../../company-reads";
import type { SalesSourceRow } from "../../company-sql";
import { labelOf, nameOf } from "./source-answers";

export type SourcesReading = CompanyReading<readonly SalesSourceRow[]>;

function describe(
  { name, kind, paper, answers }: SalesSourceRow,
  all: readonly SalesSourceRow[],
): string {
  // Takes the last answer on a subject, as a later one replaces those before it. Undefined means
  // that it was never answered.
  const said = (subject: string) => answers.findLast(({ about }) => about === subject)?.answer;
  const invoices = said("invoices");
  // Nobody is asked about the invoices of one whose sales another one counts.
  const holder = all.find(({ id }) => said(id) === "same");
  // A source without a name shows its kind as the title already, so the kind is left out here. If
  // another source answered "same" about this one, that takes the place of the invoices.
  return joined(
    name && sourceKinds[kind],
    paper && `Dernière pièce\u00a0: ${paper.name}`,
    holder
      ? `Déjà dans «\u00a0${nameOf(holder, all)}\u00a0»`
      : `Vos factures\u00a0: ${invoices ? labelOf(invoices).toLowerCase() : "pas encore dit"}`,
  );
}

/** Tills, card services and shops on the net: each leads to what its owner said of it. */
export function SalesSources(props: { reading: SourcesReading; onOpen: (id: string) => void }) {
  const all = () => props.reading.value() ?? [];
  return (
    <Show when={all().length > 0}>
      <SettingsSection
        title="Caisse et encaissements"
        description="Ce qui additionne vos ventes. Celles qui s’y trouvent aussi ne comptent qu’une fois."
      >
        <For each={all()}>
          {(source) => (
            <SettingsOpenRow
              record={source.id}
              title={nameOf(source, all())}
              description={describe(source, all())}
              onOpen={() => props.onOpen(source.id)}
            />
          )}
        </For>
      </SettingsSection>
    </Show>
  );
}
