/*
 * Plays a user who takes the first thing the plan offers until it offers nothing more for the
 * year, and checks that this alone files the returns and closes the books. The plan is read afresh
 * before a step, so its own order leads the way, and the step is turned into the action that fits
 * it. Afterwards the year is reopened and closed again, which must leave the periods as they were
 * and no return to revise.
 */
import { expect, test } from "vitest";
import { approvableIn, isApproval } from "../../renderer/workflow/approval";
import { decisionOn } from "../../renderer/workflow/decisions";
import type { WorkflowPresentation } from "./records/workflow";
import type { WorkflowAction } from "./records/workflow-actions";
import { openBookkeeping } from "./testing/bookkeeper";

test("what the plan offers, taken one after the other, leads a year to its filed returns and its closing", async () => {
  const desk = await openBookkeeping();
  // It came here before anything was due: nobody else filed it.
  await desk.books.prepare("UPDATE company SET created_at = $1", [`${desk.year}-01-01`]);
  const { books, year } = desk;
  const sale = await desk.bring("FACTURE_CLIENT", {
    numero_facture: "V-1",
    date_facture: `${year}-05-04`,
    accounting_category: "vente_marchandises",
    montants: {
      ttc: 12_000,
      has_taxes: true,
      detail_ht: [{ montant_ht: 10_000, taux_tva: "20.00" }],
    },
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: "Hôtel Bellevue" },
  });
  await desk.skipPayment(sale);

  const read = async (scope: object = { scope: "global" }) => {
    const answer = await books.done("workflow_status", { read_only: true, ...scope });
    return answer.presentation as WorkflowPresentation;
  };
  const formOf = ({ key }: WorkflowAction) => key?.qualifiers[0]?.value;
  // The label of the scope must end with the year. Beyond that, an action counts only if take can
  // carry it out: as an approval, a form or a decision.
  const isOffered = (action: WorkflowAction) =>
    action.business_scope.label?.endsWith(year) &&
    (isApproval(action) || Boolean(formOf(action) ?? decisionOn(action)));

  function take(action: WorkflowAction, { declarations }: WorkflowPresentation["inventory"]) {
    const period_id = action.business_scope.period_id ?? "";
    const form_code = formOf(action);
    const decision = decisionOn(action);
    // The order matters where several apply: approval goes before decision, and decision before
    // the form.
    const [approval] = isApproval(action) ? approvableIn([action], new Set()) : [];
    if (approval) {
      const { entry_ids } = approval;
      return desk.done("accounting_action", "APPROVE_PERIOD_ENTRIES", { period_id, entry_ids });
    }
    if (decision) {
      return desk.done(decision.action, decision.method, {
        period_id,
        ...decision.params?.(action),
      });
    }
    // A form takes two rounds: the first finds no declaration and prepares one, the next finds it
    // in the inventory and submits it.
    const prepared = declarations.findLast(
      (one) => one.form_code === form_code && one.period_id === period_id,
    );
    return prepared
      ? desk.done("fiscal_action", "SUBMIT", { declaration_id: prepared.id })
      : desk.done("fiscal_action", "PREPARE", { period_id, form_code });
  }

  const taken: string[] = [];
  // Ends when nothing is offered any more. An action that left the plan unchanged would come up
  // for ever; the comparison with the step before makes the test fail instead.
  for (;;) {
    const { action_plan, inventory } = await read();
    const { quick_actions, soon, later } = action_plan;
    // Early in a year its returns aren't due yet.
    const next = [...quick_actions, ...soon, ...later].find(isOffered);
    if (!next) break;
    const step = `${next.title} ${next.business_scope.label} ${next.summary}`;
    // What is done must not be asked for again.
    expect(step).not.toBe(taken.at(-1));
    taken.push(step);
    await take(next, inventory);
  }
  const filed = await books.rows<{ form: string; times: number }>(
    `SELECT form_code AS form, count(*)::int AS times
     FROM fiscal_declaration JOIN period ON period.id = period_id
     WHERE submitted_at IS NOT NULL AND end_date <= $1 GROUP BY form_code`,
    [`${year}-12-31`],
  );
  expect(Object.fromEntries(filed.map(({ form, times }) => [form, times]))).toMatchObject({
    CA3: 12,
    2571: 4,
    2572: 1,
    2065: 1,
    LIASSE_RSI: 1,
    DEPOT_COMPTES: 1,
  });
  // Early in a year, formalities that don't change the accounts are due long after the closing.
  const formality = /^(?:Déclarer les revenus du dirigeant|Déposer les comptes annuels au greffe) /;
  // The formalities are taken out before the last step is looked at, and that one must be the
  // closing.
  expect(taken.filter((step) => !formality.test(step)).at(-1)).toMatch(/^Clôturer l’exercice/);

  // Who only had a look closes it again in the next year's plan, without a single corrective return.
  const stages =
    "SELECT id, stage, managed_externally FROM period WHERE type = 'EXERCICE' ORDER BY start_date";
  // Kept to compare later: after reopening and closing, stage and external management must be the
  // same for all exercises.
  const closed = await books.rows<{ id: string }>(stages);
  const [exercise, following] = closed;
  await desk.done("period_action", "REOPEN", { period_id: exercise?.id, reason: "Pour voir" });
  const { action_plan, inventory } = await read({ period_id: following?.id });
  const closing = action_plan.quick_actions.find(
    ({ subject_key }) => subject_key === "closing_operations.generate_closing",
  );
  if (!closing) throw new Error("The plan doesn't offer to close the year");
  await take(closing, inventory);
  expect(await books.rows(stages)).toEqual(closed);
  const outdated = "SELECT form_code FROM fiscal_declaration WHERE state = 'NEEDS_REVISION'";
  expect(await books.rows(outdated)).toEqual([]);
});
