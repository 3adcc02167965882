import { expect, test } from "vitest";
import { forModel } from "./model-output";

test("a long list of rows is cut between rows, any other text at its end", () => {
  const rows = Array.from({ length: 1000 }, (_, index) => ({ id: index, label: "Loyer" }));
  const shorter = JSON.parse(forModel(JSON.stringify({ status: "OK", rows, total: 1000 }), 5000));
  expect(shorter).toMatchObject({ status: "OK", total: 1000, has_more: true });
  expect(shorter.rows.length).toBeGreaterThan(100);
  expect(forModel('{"status":"OK","rows":[{"debit":5,"credit":null}]}')).toBe(
    '{"status":"OK","rows":[{"debit":5}]}',
  );
  expect(forModel('{"net":null}')).toBe('{"net":null}');
  expect(forModel("x".repeat(6000), 5000)).toMatch(/^x{5000}\n\n\[Coupé/);
});
