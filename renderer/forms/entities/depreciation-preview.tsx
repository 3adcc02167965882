/*
 * Shows the depreciation table of an asset while its form is being filled in. The form values
 * become terms, and these, with the company's closing date and the chosen view, become rows; each
 * step is a memo, so a change in the form or an answer from the database redraws the table.
 * Without rows, a message names the missing fields or says that nothing is left to depreciate.
 */
import { createMemo, createSignal, For, Show } from "solid-js";
import { useDatabase } from "../../data/context";
import type { Fields } from "../../foundation/values";
import { formatAmount } from "../../tables/amount";
import {
  depreciationRows,
  formatDuration,
  missingTerms,
  readAssetTerms,
} from "./depreciation-rows";
import { CLOSING_SQL } from "./entity-configs-sql";
import { FoldedTable } from "./folded-table";

/**
 * `ends` is how many rows the folded table is given for its start and for its end, and twice that
 * is its `most`: 3 and 6 for years, 6 and 12 for months. The keys are also the values that
 * `depreciationRows` takes for its `by`.
 */
const views = {
  year: { label: "Annuel", head: "Année", ends: 3, hidden: "années masquées" },
  month: { label: "Mensuel", head: "Mois", ends: 6, hidden: "mois masqués" },
} as const;

/** What an asset will lose, year by year, by what its form tells so far. */
export function DepreciationPreview(props: { readonly values: Fields }) {
  const database = useDatabase();
  const [view, setView] = createSignal<keyof typeof views>("year");
  const closing = database.rows(CLOSING_SQL);
  const terms = createMemo(() => readAssetTerms(props.values));
  const rows = createMemo(() => {
    // Until the query has answered, or when it has no row, exercises are taken to end on 31
    // December and no creation date holds the start back. The rows are worked out again once the
    // real closing arrives.
    const [row] = closing.value() ?? [];
    const rules = {
      closingMonth: row?.closing_month ?? 12,
      closingDay: row?.closing_day ?? 31,
      creationDate: row?.creation_date ?? undefined,
    };
    return depreciationRows(terms(), rules, view());
  });
  const missing = () => missingTerms(terms());
  const title = () => {
    const method = terms().method === "DECLINING" ? "Dégressif" : "Linéaire";
    // Method and duration are named only once nothing is missing: 60 months give "Tableau
    // d'amortissement — Linéaire 5 ans".
    const more = missing().length === 0 ? ` — ${method} ${formatDuration(terms().months)}` : "";
    return `Tableau d'amortissement${more}`;
  };
  return (
    <section class="entity-preview">
      <header>
        <span class="tolvo-canon-section-title">{title()}</span>
        <Show when={rows().length > 0}>
          <div class="tolvo-canon-segmented">
            <For each={["year", "month"] as const}>
              {(one) => (
                <button
                  type="button"
                  class="tolvo-canon-segmented-item"
                  aria-pressed={view() === one}
                  onClick={() => setView(one)}
                >
                  {views[one].label}
                </button>
              )}
            </For>
          </div>
        </Show>
      </header>
      <Show
        when={rows().length > 0}
        fallback={
          <p class="tolvo-canon-message">
            {missing().length > 0
              ? `Renseignez ${missing().join(", ")} pour voir le tableau d'amortissement`
              : "Aucun amortissement\u00a0: la valeur résiduelle atteint le montant d'acquisition."}
          </p>
        }
      >
        <Show when={view()} keyed>
          {(by) => (
            <FoldedTable
              columns={[
                { label: views[by].head, cell: ({ period }) => period },
                {
                  label: "Dotation",
                  align: "right",
                  cell: ({ dotation }) => formatAmount(dotation),
                },
                { label: "Cumul", align: "right", cell: ({ cumul }) => formatAmount(cumul) },
                { label: "VNC", align: "right", cell: ({ vnc }) => formatAmount(vnc) },
              ]}
              rows={rows()}
              ends={[views[by].ends, views[by].ends]}
              most={views[by].ends * 2}
              hidden={views[by].hidden}
              fold="Réduire"
            />
          )}
        </Show>
      </Show>
    </section>
  );
}
