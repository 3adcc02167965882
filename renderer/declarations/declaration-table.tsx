/*
 * Renders one titled section of declaration rows as a table, and nothing at all when there are no
 * rows. The rows are indexed by key, the body loops over the keys, and each line looks up its
 * current row again, so new data reaches a line that is already on screen. Whether some row is
 * more than a formality decides the headings, and each line is given the same answer.
 */
import { createMemo, For, Show } from "solid-js";
import { isFormality } from "../../platform/accounting/records/declarations";
import { DeclarationLine, type LineProps } from "./declaration-line";
import type { DeclarationRow } from "./rows";

interface TableProps extends Omit<LineProps, "row" | "hasForms"> {
  readonly title: string;
  readonly rows: readonly DeclarationRow[];
}

export function DeclarationTable(props: TableProps) {
  // Rows stay the same elements while the books change: an open menu or a reader keeps its place.
  const byKey = createMemo(() => new Map(props.rows.map((row) => [row.key, row])));
  // For tells its items apart by identity: equal strings match, while row objects built anew would
  // not. Of two rows with the same key the later one is shown, at the place of the first.
  const keys = createMemo(() => [...byKey().keys()]);
  // One row that is no formality is enough for the forms column. Otherwise merged headings take up
  // the same number of columns.
  const hasForms = () => props.rows.some(({ code }) => !isFormality(code));
  return (
    <Show when={props.rows.length > 0}>
      <section>
        <h3 class="tolvo-canon-section-header">
          <span class="tolvo-canon-section-title">{props.title}</span>
          <span class="tolvo-canon-section-sub">{props.rows.length}</span>
        </h3>
        <div class="declaration-table-scroll">
          <table class="declaration-table" data-balance={props.hasBalance ? "true" : undefined}>
            <thead>
              <tr>
                <Show when={hasForms()} fallback={<th colSpan={2}>Formalité</th>}>
                  <th>Élément</th>
                  <th class="declaration-forms">Formulaires</th>
                </Show>
                <th>Échéance</th>
                <th>Statut</th>
                <Show
                  when={hasForms()}
                  fallback={
                    <th class="declaration-document" colSpan={props.hasBalance ? 2 : 1}>
                      Justificatif
                    </th>
                  }
                >
                  <th class="declaration-document">Fichier généré</th>
                  <Show when={props.hasBalance}>
                    <th data-align="right">Solde</th>
                  </Show>
                </Show>
                <th aria-label="Actions" />
              </tr>
            </thead>
            <tbody>
              <For each={keys()}>
                {(key) => (
                  <Show when={byKey().get(key)}>
                    {(row) => <DeclarationLine {...props} row={row()} hasForms={hasForms()} />}
                  </Show>
                )}
              </For>
            </tbody>
          </table>
        </div>
      </section>
    </Show>
  );
}
