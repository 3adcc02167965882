import { afterAll, beforeAll, expect, test } from "vitest";
import { monthlyRegime, openTestBooks, type TestBooks } from "../testing/books";

let books: TestBooks;
beforeAll(async () => {
  books = await openTestBooks();
}, 60_000);
afterAll(() => books.close());

/** Every row of the books but the history, without the moments of change. */
async function snapshot() {
  const tables = await books.rows<{ name: string }>(
    `SELECT relname::text AS name FROM pg_class
     WHERE relnamespace = 'public'::regnamespace AND relkind = 'r' AND relname NOT LIKE 'audit_%'
       AND relname NOT LIKE 'ref_%' ORDER BY relname`,
  );
  return Object.fromEntries(
    await Promise.all(
      tables.map(async ({ name }) => [
        name,
        await books.rows(
          `SELECT to_jsonb(t) - 'updated_at' AS row FROM ${name} t ORDER BY t::text`,
        ),
      ]),
    ),
  );
}

const undo = (correlation_id: unknown) =>
  books.call("undo_action", { action: "UNDO", params: { correlation_id } });

function correlationOf(answer: Readonly<Record<string, unknown>>) {
  return (answer.presentation as { _correlation_id?: string })._correlation_id;
}

test("steps undone from the last to the first bring every table back", async () => {
  const states: unknown[] = [await snapshot()];
  const done: (string | undefined)[] = [];
  const step = async (tool: string, args: Readonly<Record<string, unknown>>) => {
    done.push(correlationOf(await books.done(tool, args)));
    states.push(await snapshot());
  };
  await step("init_company", { siren: monthlyRegime.siren, name: "Atelier" });
  await step("init_fiscal_config", monthlyRegime);
  await step("init_fiscal_config", { ...monthlyRegime, regime_tva: "TRIMESTRIEL" });
  const [ended] = await books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'EXERCICE' ORDER BY start_date LIMIT 1",
  );
  const period_id = ended?.id;
  await step("period_action", {
    action: "SKIP_BLOCKING",
    params: { period_id, code: "decloyer_required" },
  });
  await step("period_action", { action: "CLOSE", params: { period_id } });
  await step("period_action", { action: "REOPEN", params: { period_id, reason: "Oubli" } });

  expect(await undo(done[1])).toMatchObject({
    status: "ERROR",
    suggested_alternative: expect.any(String),
  });
  for (const id of done.toReversed()) {
    expect(await snapshot()).toEqual(states.pop());
    expect(await undo(id)).toMatchObject({ status: "OK", message: expect.any(String) });
  }
  expect(await snapshot()).toEqual(states.pop());

  const twice = await undo(done[0]);
  expect(twice).toMatchObject({ status: "ERROR", error: "Cette action est déjà annulée." });
  const [last] = await books.rows<{ id: string }>(
    "SELECT correlation_id AS id FROM audit_action WHERE undo_of IS NOT NULL LIMIT 1",
  );
  expect(await undo(last?.id)).toMatchObject({ status: "ERROR" });
});
