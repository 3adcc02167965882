/*
 * Lists the amounts of a piece in foreign currency with the rates and dates used for booking and
 * settlement. The rows are rebuilt from the document whenever it changes, and rows without a value
 * are dropped before they are shown.
 */
import { For, Show } from "solid-js";
import type { DocumentRecord } from "../../platform/accounting/records/pieces";
import { formatDate } from "../forms/document-values";
import { formatCurrencyAmount, formatFxRate } from "../ledger/records/amounts";
import { withHyphens } from "../tables/long-words";

/**
 * French labels by the source name stored with a rate. A name that isn't listed here is shown as
 * it is stored.
 */
const sources: Readonly<Record<string, string>> = {
  annotation: "Annotation",
  fec_import: "Import FEC",
  manual: "Saisie manuelle",
  manual_adjustment: "Ajustement manuel",
  bank_statement: "Relevé bancaire",
  reconciliation: "Rapprochement bancaire",
};

/** What a piece in another currency is worth in the books, and by which rates. */
export function DocumentCurrencySection(props: { readonly document: DocumentRecord }) {
  // Reads the document inside the function, which keeps the rows reactive. `day` and `source` pass
  // null through so that the filter at the end can remove the row. The booked amount falls back to
  // `amount` when there is none in euros.
  const rows = () => {
    const piece = props.document;
    const day = (date: string | null) => date && formatDate(date);
    const source = (name: string | null) => name && (sources[name] ?? name);
    return (
      [
        ["Montant comptable", formatCurrencyAmount(piece.amount_eur ?? piece.amount, "EUR")],
        ["Montant source", formatCurrencyAmount(piece.original_amount, piece.original_currency)],
        ["Taux de comptabilisation", formatFxRate(piece.booking_rate)],
        ["Date du taux", day(piece.booking_rate_date)],
        ["Source du taux", source(piece.booking_rate_source)],
        ["Taux de règlement", formatFxRate(piece.settlement_rate)],
        ["Date du règlement", day(piece.settlement_rate_date)],
        ["Source du règlement", source(piece.settlement_rate_source)],
      ] as const
    ).filter(([, value]) => value);
  };
  // Either a foreign currency or a booking rate is enough to show the section.
  return (
    <Show when={props.document.original_currency || props.document.booking_rate}>
      <h4>Montants en devise</h4>
      <div class="tolvo-canon-fieldrows" data-readonly="true">
        <For each={rows()}>
          {([label, value]) => (
            <div class="tolvo-canon-fieldrow">
              <span class="tolvo-canon-fieldrow-label">{withHyphens(label)}</span>
              <span class="tolvo-canon-fieldrow-value">{value}</span>
            </div>
          )}
        </For>
      </div>
    </Show>
  );
}
