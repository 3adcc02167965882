import { expect, test } from "vitest";
import { Contents, describe } from "./description";
import type { LegalLine } from "./entries-file";

const series = (...entries: readonly (readonly [journal: string, number: number])[]) => {
  const contents = new Contents();
  for (const [journal_code, number] of entries) {
    const entry = {
      journal_code,
      ecriture_num: String(number),
      header_id: `${journal_code}${number}`,
    };
    contents.add({ ...entry, debit: 10, credit: 0, piece_ref: "F" } as unknown as LegalLine);
  }
  const company = { name: "Atelier", siren: "123456789" };
  return describe(contents, { company, start: "2026-01-01", end: "2026-12-31", filename: "F" });
};

test("a file tells how its entries are numbered, and which numbers it lacks", () => {
  expect(series(["VE", 1], ["OD", 2], ["VE", 4])).toMatch(
    /une seule série.*\r\nNuméros absents : 3\./,
  );
  expect(series(["OD", 1], ["VE", 1], ["VE", 2])).toMatch(/numérotées par journal\.\r\nLes/);
  // Taken over with a series for each journal, and gone on with here.
  const mixed = series(["OD", 1], ["VE", 1], ["VE", 2], ["VE", 3], ["OD", 4], ["VE", 5]);
  expect(mixed).toMatch(
    /par journal jusqu’à la reprise.*\r\n.*absents par journal : OD 2 à 3 ; VE 4\./,
  );
});
