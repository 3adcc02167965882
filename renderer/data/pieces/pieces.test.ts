/*
 * Checks the two piece queries as text and the paths by which pieces are shown and filed. The
 * queries are compared with the one for a context without a period, the paths with expected
 * results row by row.
 */
import { expect, test } from "vitest";
import type { WorkContext } from "../work-context/work-context";
import { normalizeTolvoPiecePath, tolvoPieceNavigatorPath } from "./navigator-path";
import { buildTolvoPiecesNavigatorQuery, buildTolvoPiecesQuery } from "./pieces-sql";

const period = (startDate: string, endDate: string): WorkContext => ({
  kind: "period",
  periodId: "P1",
  startDate,
  endDate,
});

test("only whole days narrow the pieces: no other text reaches the SQL", () => {
  const quarter = period("2024-01-01", "2024-03-31");
  expect(buildTolvoPiecesQuery(quarter)).toContain(
    "WHERE d.doc_date BETWEEN '2024-01-01' AND '2024-03-31' AND (replace(",
  );
  expect(buildTolvoPiecesNavigatorQuery(quarter)).toContain(
    "WHERE navigator_date BETWEEN '2024-01-01' AND '2024-03-31' AND (replace(",
  );
  // One bound lacks its leading zeros, the other would close the quote. A single bad bound drops
  // the whole condition, so the text equals the global one.
  const unsafe = [period("2024-1-1", "2024-03-31"), period("2024-01-01", "' OR true --")];
  for (const build of [buildTolvoPiecesQuery, buildTolvoPiecesNavigatorQuery]) {
    const all = build({ kind: "global" });
    expect(unsafe.map((context) => build(context))).toEqual([all, all]);
  }
});

// The last "pieces/" counts when there are two, and only as a whole folder name.
test.each([
  ["C:\\b\\pieces\\x\\pieces\\2024\\a.pdf", "pieces/2024/a.pdf"],
  ["/books/exports/a.pdf", "/books/exports/a.pdf"],
  ["/books/mespieces/a.pdf", "/books/mespieces/a.pdf"],
])("%s is shown as %s", (stored, shown) => {
  expect(normalizeTolvoPiecePath(stored)).toBe(shown);
});

const file = "pieces/2024/01/FACTURE_FOURNISSEUR/x.pdf";

// The second path has no category, so it stays as stored. A statement takes year and month from
// its date but keeps its category.
test.each([
  ["opening_balances", file, null, "pieces/2024/01/OPENING_BALANCES/x.pdf"],
  ["OPENING_BALANCES", "pieces/2024/01/x.pdf", null, "pieces/2024/01/x.pdf"],
  ["releve_bancaire", file, "2025-02-28T00:00", "pieces/2025/02/FACTURE_FOURNISSEUR/x.pdf"],
  ["RELEVE_BANCAIRE", file, "", file],
  ["FACTURE_CLIENT", file, "2025-02-28", file],
])("a piece of nature %s at %s dated %s is filed at %s", (nature, path, date, filed) => {
  expect(tolvoPieceNavigatorPath(path, nature, date)).toBe(filed);
});
