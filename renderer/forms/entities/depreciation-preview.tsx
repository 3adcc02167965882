import { createMemo, createResource, createSignal, For, Show } from "solid-js";
import { useDatabase } from "../../data/context";
import type { Fields } from "../../foundation/values";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { formatAmount } from "../../tables/amount";
import {
  depreciationRows,
  formatDuration,
  missingTerms,
  readAssetTerms,
} from "./depreciation-rows";
import { CLOSING_SQL } from "./entity-configs-sql";

const views = {
  year: { label: "Annuel", head: "Annee", ends: 3, hidden: "annees masquees" },
  month: { label: "Mensuel", head: "Mois", ends: 6, hidden: "mois masques" },
} as const;

/** What an asset will lose, year by year, by what its form tells so far. */
export function DepreciationPreview(props: { readonly values: Fields }) {
  const database = useDatabase();
  const [view, setView] = createSignal<keyof typeof views>("year");
  const [isWhole, setWhole] = createSignal(false);
  const [closing] = createResource(() => database.query(CLOSING_SQL).catch(() => []));
  const terms = createMemo(() => readAssetTerms(props.values));
  const rows = createMemo(() => {
    const [row] = closing.latest ?? [];
    const rules = {
      closingMonth: row?.closing_month ?? 12,
      closingDay: row?.closing_day ?? 31,
      creationDate: row?.creation_date ?? undefined,
    };
    return depreciationRows(terms(), rules, view());
  });
  const ends = () => views[view()].ends;
  const isLong = () => rows().length > ends() * 2;
  const shown = () =>
    isLong() && !isWhole() ? [rows().slice(0, ends()), rows().slice(-ends())] : [rows()];
  const missing = () => missingTerms(terms());
  const title = () => {
    const method = terms().method === "DECLINING" ? "Degressif" : "Lineaire";
    const more = missing().length === 0 ? ` — ${method} ${formatDuration(terms().months)}` : "";
    return `Tableau d'amortissement${more}`;
  };

  function show(next: keyof typeof views) {
    setView(next);
    setWhole(false);
  }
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
                  onClick={() => show(one)}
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
              : "Aucun amortissement : la valeur résiduelle atteint le montant d'acquisition."}
          </p>
        }
      >
        <table class="tolvo-table" data-density="compact">
          <thead>
            <tr>
              <th>{views[view()].head}</th>
              <th data-align="right">Dotation</th>
              <th data-align="right">Cumul</th>
              <th data-align="right">VNC</th>
            </tr>
          </thead>
          <For each={shown()}>
            {(part, index) => (
              <tbody>
                <Show when={index() > 0}>
                  <tr>
                    <td colspan={4}>
                      <TolvoButton variant="ghost" size="small" onClick={() => setWhole(true)}>
                        ... {rows().length - ends() * 2} {views[view()].hidden} ...
                      </TolvoButton>
                    </td>
                  </tr>
                </Show>
                <For each={part}>
                  {(row) => (
                    <tr>
                      <td>{row.period}</td>
                      <td data-align="right">{formatAmount(row.dotation)}</td>
                      <td data-align="right">{formatAmount(row.cumul)}</td>
                      <td data-align="right">{formatAmount(row.vnc)}</td>
                    </tr>
                  )}
                </For>
              </tbody>
            )}
          </For>
        </table>
        <Show when={isLong() && isWhole()}>
          <TolvoButton variant="ghost" size="small" onClick={() => setWhole(false)}>
            Reduire
          </TolvoButton>
        </Show>
      </Show>
    </section>
  );
}
