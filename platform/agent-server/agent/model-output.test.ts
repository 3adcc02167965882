/*
 * Checks what `forModel` drops or cuts, and for which tools it leaves the text alone.
 */
import { expect, test } from "vitest";
import { forModel } from "./model-output";

test("a long list of rows is cut between rows, any other text at its end", () => {
  const rows = Array.from({ length: 1000 }, (_, index) => ({ id: index, label: "Loyer" }));
  const whole = JSON.stringify({ status: "OK", rows, total: 1000 });
  // The whole is 26,927 characters long, so a limit of 5000 keeps 1000 * 5000 / 26,927, rounded
  // down to 185 rows.
  const shorter = JSON.parse(forModel(whole, "query", 5000));
  expect(shorter).toMatchObject({ status: "OK", total: 1000, has_more: true });
  expect(shorter.rows.length).toBeGreaterThan(100);
  const halfEmpty = '{"status":"OK","rows":[{"debit":5,"credit":null}]}';
  expect(forModel(halfEmpty, "query")).toBe('{"status":"OK","rows":[{"debit":5}]}');
  expect(forModel("x".repeat(6000), "bash", 5000)).toMatch(/^x{5000}\n\n\[Coupé/);
});

// `about` and the null would both vanish from an answer of the books.
test.each(["bash", "webfetch", "mcp-meteo_today"])("what %s brings keeps its own words", (tool) => {
  const answer = '{"status":"OK","about":"Lyon","rain":null}';
  expect(forModel(answer, tool)).toBe(answer);
});
