import { For, Show } from "solid-js";
import type { Fields } from "../../foundation/values";
import { createBooksReading, useBooksQuery } from "./books-reading";
import { COMPANY_FIGURES_SQL } from "./figures-sql";
import { dueDistanceLabel, formatCompactAmount, formatDueDistance } from "./format";

function readFigures(row: Fields) {
  const amount = (value: unknown) => {
    const read = value === null || value === "" ? Number.NaN : Number(value);
    return Number.isFinite(read) ? read : undefined;
  };
  return {
    revenue: amount(row.revenue),
    expenses: amount(row.expenses),
    result: amount(row.result),
    tva: amount(row.tva_payable),
    tvaForm: row.tva_form_code ? String(row.tva_form_code) : undefined,
    nextDueDate: row.next_due_date ? String(row.next_due_date) : undefined,
  };
}

/** How the exercise goes, and what is due next. */
export function CompanyFigures(props: { today: string }) {
  const query = useBooksQuery();
  const reading = createBooksReading(async () => {
    const [row] = await query(COMPANY_FIGURES_SQL);
    return row && readFigures(row);
  });
  const figures = () => (reading.hasFailed() ? undefined : reading.value());
  const isFirst = () => reading.isLoading() && !figures();

  const amount = (name: "revenue" | "expenses" | "result") =>
    formatCompactAmount(figures()?.[name], isFirst());
  const tva = () => {
    const { tva: payable, tvaForm } = figures() ?? {};
    return payable === undefined && tvaForm
      ? `TVA ${tvaForm}`
      : formatCompactAmount(payable, isFirst());
  };
  const due = () => figures()?.nextDueDate;
  const cells = (): readonly (readonly [value: string, label: string])[] => [
    [amount("revenue"), "CA exercice"],
    [amount("expenses"), "Charges exercice"],
    [amount("result"), "Résultat provisoire"],
    [tva(), "TVA à préparer"],
    [formatDueDistance(due(), props.today, isFirst()), dueDistanceLabel(due(), props.today)],
  ];

  return (
    <section>
      <div class="tolvo-canon-statstrip">
        <For each={cells()}>
          {([value, label]) => (
            <div class="tolvo-canon-statstrip-cell">
              <span
                class="tolvo-canon-statstrip-value"
                data-empty={value === "—" || value === "..." ? "true" : undefined}
              >
                {value}
              </span>
              <span class="tolvo-canon-statstrip-label">{label}</span>
            </div>
          )}
        </For>
      </div>
      <Show when={reading.hasFailed()}>
        <p data-slot="start-note">Statistiques indisponibles.</p>
      </Show>
    </section>
  );
}
