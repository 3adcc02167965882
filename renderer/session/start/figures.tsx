/*
 * Shows the figures of one exercise as a strip of six cells, with notes below for what the numbers
 * leave out. The query's first row reaches the cells through one accessor, which is undefined
 * while there is nothing to show, and the formatters turn that into "..." or a dash. The VAT cell
 * also consults the workflow data, which can withhold a sum that the query gave.
 */
import { createMemo, For, Show } from "solid-js";
import { useDatabase } from "../../data/context";
import { parseActionPlan } from "../../data/workflow/action-plan";
import { parseInventory } from "../../data/workflow/inventory";
import { declarationRows } from "../../declarations/rows";
import { companyFiguresSql } from "./figures-sql";
import { dueDistanceLabel, formatCompactAmount, formatDueDistance, otherIncome } from "./format";

/** How the exercise goes, and what is due next. */
export function CompanyFigures(props: { today: string }) {
  const { currentWorkContext, globalWorkflowData, rows } = useDatabase();
  // Outside of a period no id is passed, and the SQL falls back to exercise_on_show().
  const reading = rows(() => {
    const context = currentWorkContext();
    return companyFiguresSql(context.kind === "period" ? context.periodId : undefined);
  });
  // A failure hides the row altogether, so no sums stand above the note that they are unavailable.
  const figures = () => (reading.failure() ? undefined : reading.value()?.[0]);

  // Null becomes undefined, the one value that the formatter takes for missing; a real 0 still
  // reads "0 €".
  const amount = (name: "revenue" | "expenses" | "result" | "bank_balance") =>
    formatCompactAmount(figures()?.[name] ?? undefined, reading.isWaiting());
  /** Something came since it was prepared: its sum is no longer what is due. */
  const isTvaIncomplete = createMemo(() => {
    const { tva_step, tva_form_code, tva_period_id } = figures() ?? {};
    // Obstacles matter only for a prepared declaration that waits to be filed; other steps end
    // here, before the inventory is parsed.
    if (tva_step !== "FILE") return false;
    const { inventory, actionPlan } = globalWorkflowData();
    // Code and period must both match, as one form is filed for many periods.
    return declarationRows(parseInventory(inventory), parseActionPlan(actionPlan), undefined).some(
      ({ code, periodId, obstacles }) =>
        code === tva_form_code && periodId === tva_period_id && obstacles,
    );
  });
  const tva = () => {
    const { tva_payable, tva_form_code } = figures() ?? {};
    // Without a sum to rely on, the cell names the form instead, such as "TVA CA3". Without a form
    // it falls to the dash, or to "..." while loading.
    return tva_form_code && (typeof tva_payable !== "number" || isTvaIncomplete())
      ? `TVA ${tva_form_code}`
      : formatCompactAmount(tva_payable ?? undefined, reading.isWaiting());
  };
  const tvaStep = () => {
    const known = figures();
    // The row has come and no VAT declaration is open. While it is still awaited, the label below
    // is "TVA à préparer".
    if (known && !known.tva_form_code) return "TVA";
    if (isTvaIncomplete()) return "TVA à compléter";
    const names = { PREPARE: "TVA à préparer", FILE: "TVA à déposer", CORRECT: "TVA à corriger" };
    return names[known?.tva_step ?? "PREPARE"];
  };
  // An unknown year is dropped with its space: "CA 2026", or just "CA".
  const ofYear = (name: string) => [name, figures()?.year].filter(Boolean).join(" ");
  const beside = () => {
    const year = figures();
    return year && otherIncome(year);
  };
  const due = () => figures()?.next_due_date ?? undefined;
  /** Beside what is due of VAT it would read as that day. */
  const dueLabel = () => {
    const label = dueDistanceLabel(due(), props.today);
    // Only IS and LIASSE add a suffix, as in "Échéance dépassée (IS)"; a type that is not known
    // yet counts as VAT and adds none.
    const names = { TVA: "", IS: " (IS)", LIASSE: " (liasse)", FORMALITE: "" };
    return label + names[figures()?.next_due_type ?? "TVA"];
  };
  const cells = (): readonly (readonly [value: string, label: string])[] => [
    [amount("revenue"), ofYear("CA")],
    [amount("expenses"), ofYear("Charges")],
    [amount("result"), figures()?.is_final ? ofYear("Résultat") : "Résultat provisoire"],
    [amount("bank_balance"), "En banque"],
    [tva(), tvaStep()],
    [formatDueDistance(due(), props.today, reading.isWaiting()), dueLabel()],
  ];

  // The data-empty test compares with the very texts that format.ts returns for missing and
  // awaited values, so a change there must be made here too.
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
      <Show when={beside()}>
        {(income) => (
          <p data-slot="start-note">
            Le résultat compte aussi {income()} de produits hors chiffre d’affaires.
          </p>
        )}
      </Show>
      <Show when={figures()?.is_provisional}>
        <p data-slot="start-note">
          CA, charges et résultat sans les écritures qui attendent votre validation.
        </p>
      </Show>
      <Show when={reading.failure()}>
        <p data-slot="start-note">Statistiques indisponibles.</p>
      </Show>
    </section>
  );
}
