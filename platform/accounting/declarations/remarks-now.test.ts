/*
 * Follows the remarks of one CA3 return through its life: prepared, overtaken by new bookings,
 * then filed. Before filing, LIST_REMARKS answers from the books as they stand; afterwards it
 * gives what was kept with the return. The steps build on each other in one set of books, so their
 * order matters.
 */
import { expect, onTestFinished, test } from "vitest";
import type { Answer } from "../core/tool";
import { openBookkeeping } from "../testing/bookkeeper";
import { correlationOf, undo } from "../testing/recorder";
import { asCategory, openMovements, statement } from "../testing/tellings";
import { bill, sale } from "../testing/usual-papers";

test("a return says what came since it was prepared, keeps it once it is filed, and holds no payment", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  await sale({ accounting_category: "prestation_services" }).tell(desk);
  await desk.approveAll();
  const [march] = await desk.books.rows<{ period_id: string }>(
    "SELECT id AS period_id FROM period WHERE type = 'TVA' AND end_date = $1",
    [`${desk.year}-03-31`],
  );
  const { declaration_id } = await desk.done("fiscal_action", "PREPARE", {
    ...march,
    form_code: "CA3",
  });
  // Joins the remarks into one text. The actor is varied because the agent is also told what is
  // missing in the books.
  const said = async (actor: "USER" | "LLM" = "USER", asked = {}) => {
    const params = { declaration_id, ...asked };
    return String((await desk.done("fiscal_action", "LIST_REMARKS", params, actor)).to_check);
  };
  expect(await said()).not.toContain("Reçu sans pièce");

  const received = await statement(["03-25", "VIR LIBRAIRIE DU PORT", 600]).tell(desk);
  const [txn_id = ""] = await openMovements(desk, received);
  const told = (await asCategory("produit_exceptionnel")(desk, txn_id)) as Answer;
  expect(await said()).toContain("Reçu sans pièce");
  // This bill is left unapproved on purpose, so that the period is incomplete.
  await bill().tell(desk);
  const agent = await said("LLM");
  expect(agent).toMatch(/pas complets.*attend votre validation/);
  // A user who is about to file gets the same text as the agent, missing work included.
  expect(await said("USER", { is_to_be_filed: true })).toBe(agent);

  await desk.done("fiscal_action", "SUBMIT", { declaration_id });
  // The filed return doesn't hold the payment: what was told about it can still be undone.
  expect(await undo(desk.books, correlationOf(told))).toMatchObject({ status: "OK" });
  // The books no longer give this remark, yet the filed return goes on showing it.
  expect(await said()).toContain("Reçu sans pièce");
});
