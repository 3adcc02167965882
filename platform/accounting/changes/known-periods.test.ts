/*
 * Closes and reopens a year, then closes it by a direct UPDATE and reopens it again, checking that
 * the stage told as former is the one in the database each time.
 */
import { expect, test } from "vitest";
import { monthlyRegime, openTestBooks } from "../testing/books";

test("a change tells how it found its period, whoever wrote there before", async () => {
  const books = await openTestBooks();
  await books.done("init_company", { siren: monthlyRegime.siren, name: "Atelier" });
  await books.done("init_fiscal_config", monthlyRegime);
  const [period] = await books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'EXERCICE' ORDER BY start_date LIMIT 1",
  );
  // Returns the effects on the first period told. The period named in the request outranks others
  // that the action takes along, so this is the year.
  const act = async (action: string) => {
    const params = { period_id: period?.id, reason: "Oubli" };
    const { presentation } = await books.done("period_action", { action, params });
    return (presentation as { _workflow_effects: readonly object[] })._workflow_effects[0];
  };
  const told = (before: string, after: string) => ({
    period_id: period?.id,
    stage_before: before,
    stage_after: after,
  });
  // Reopening the year takes this return along, which has a period of its own.
  await books.prepare(
    `INSERT INTO fiscal_declaration (period_id, form_code, state, submitted_at)
     SELECT tax.id, '2572', 'SUBMITTED', now() FROM period tax JOIN period year USING (end_date)
     WHERE tax.type = 'IS_SOLDE' AND year.id = $1`,
    [period?.id],
  );
  expect(await act("CLOSE")).toMatchObject(told("open", "closed"));
  expect(await act("REOPEN")).toMatchObject(told("closed", "open"));
  // This write takes a transaction number of its own, so the periods remembered from the last
  // action no longer count as current. Relying on them would tell `open` as the former stage.
  await books.prepare("UPDATE period SET stage = 'closed', closed_at = now() WHERE id = $1", [
    period?.id,
  ]);
  expect(await act("REOPEN")).toMatchObject(told("closed", "open"));
  await books.close();
});
