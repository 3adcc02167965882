/*
 * Shows the running total of the invoice being typed, with notes on what it still lacks or how it
 * is taxed. The notes depend on the form's values, some of them also on one row about the seller
 * read from the database. Each stands under its own condition, so several can appear together, and
 * they follow the form as it changes. Nothing here holds the invoice back.
 */
import { Show } from "solid-js";
import {
  missingMentions,
  rentMention,
  taxedAbroadMention,
  untaxedMention,
} from "../../../platform/accounting/records/invoice-mentions";
import { formatAmount } from "../../../platform/accounting/records/money";
import { useDatabase } from "../../data/context";
import type { Fields } from "../../foundation/values";
import { SELLER_GAPS_SQL } from "./seller-sql";
import { SettingsLink } from "./settings-link";
import {
  invoiceTotals,
  isBuyerPlaceless,
  isBuyerUnnumbered,
  isRentToTax,
  isTaxedAbroad,
  isUntaxedUnsaid,
} from "./typed-invoice";

/** Stands beside the button that sends the invoice. */
export function InvoiceTotal(props: { readonly values: Fields }) {
  const gaps = useDatabase().rows(() => SELLER_GAPS_SQL);
  // Undefined until the query has answered. The note on untaxed sales therefore compares
  // `sells_exempt` with false strictly: a seller not yet loaded mustn't set it off.
  const seller = () => gaps.value()?.[0];
  // `missingMentions` is asked twice: first with the buyer's gaps for the sentence, then without
  // them, so that the link to the settings appears only if the company itself lacks something. The
  // total is left out while `invoiceTotals` gives none, but an invoice of 0 still shows its
  // amount, because the condition tests the object and not the sum. Without VAT only the gross
  // amount stands there, with neither the breakdown nor "TTC".
  return (
    <output class="invoice-total">
      <Show
        when={missingMentions(
          seller(),
          isBuyerPlaceless(props.values),
          isBuyerUnnumbered(props.values),
        )}
      >
        {(missing) => (
          <span class="tolvo-canon-message" data-tone="warning">
            Une facture doit aussi porter {missing()}.{" "}
            <Show when={missingMentions(seller(), false)}>
              <SettingsLink tab="company">Compléter la société</SettingsLink>
            </Show>
          </span>
        )}
      </Show>
      <Show when={seller()?.sells_exempt === false && isUntaxedUnsaid(props.values)}>
        <span class="tolvo-canon-message" data-tone="warning">
          {untaxedMention}
        </span>
      </Show>
      <Show when={isRentToTax(props.values)}>
        <span class="tolvo-canon-message">{rentMention}</span>
      </Show>
      <Show when={isTaxedAbroad(props.values)}>
        <span class="tolvo-canon-message" data-tone="warning">
          {taxedAbroadMention}
        </span>
      </Show>
      <Show when={seller()?.iban && props.values.is_paid !== true}>
        <span class="tolvo-canon-message" data-tone="warning">
          La facture ne dira pas où payer&nbsp;: aucun compte bancaire n’a d’IBAN.{" "}
          <SettingsLink tab="banks" isNew>
            Ajouter un compte
          </SettingsLink>
        </span>
      </Show>
      <Show when={invoiceTotals(props.values)}>
        {(totals) => (
          <>
            <Show when={totals().vat !== 0}>
              <small>
                {formatAmount(totals().net)} HT + {formatAmount(totals().vat)} de TVA
              </small>
            </Show>
            <strong>
              {formatAmount(totals().gross)}
              {totals().vat !== 0 && " TTC"}
            </strong>
          </>
        )}
      </Show>
    </output>
  );
}
