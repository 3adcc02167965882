/*
 * Checks that money paid to or got back from the tax office is laid on what was declared. The
 * first test hands invented declarations straight to suggestionsFor; the second books an opening
 * balance and an instalment, then reads what the list of open movements proposes.
 */
import { expect, onTestFinished, test } from "vitest";
import { openBookkeeping } from "../testing/bookkeeper";
import { suggestionsFor } from "./testing/as-shown";
import { movement } from "./testing/rent";

// A declared sum is taken when it is exact, or when it is less than the payment but more than half
// of it. 596 leaves 115 beside 481, on a line without a category. For 2000 the declaration is no
// match, as twice 481 is only 962, and the whole sum stays on one line.
test.each<[string, number, readonly string[]]>([
  ["PRLV DGFIP TVA 122026", 481, ["tva_paiement 481,00"]],
  ["PRLV DGFIP TVA 122026", 596, ["tva_paiement 481,00", " 115,00"]],
  ["PRLV DGFIP TVA 122026", 2000, ["tva_paiement 2000,00"]],
  ["PRLV SEPA DIRECTION GENERALE DES IMPOTS", 829, ["impot_benefice 829,00"]],
  ["VIR DDFIP REMB TVA", -481, ["tva_paiement 481,00"]],
])("of %s, %d € pay what was declared, and the rest is asked for", (label, paid, lines) => {
  const categories = [
    { category: "tva_paiement", label: "Paiement de TVA" },
    { category: "impot_benefice", label: "Impôt sur les bénéfices" },
    { category: "remboursement_tva", label: "Remboursement TVA" },
  ];
  const taxes = [
    { category: "tva_paiement" as const, sum: 481, is_all: true },
    { category: "impot_benefice" as const, sum: 829, is_all: false },
  ];
  const usual = [{ category: "tva_paiement", date: "2026-02-10", is_undone: false }];
  // Sums in the table are positive when they leave the bank, so -481 becomes a credit. It still
  // goes to the category of the payment, not to the one for refunds.
  const told = { ...movement, label, amount: -paid };
  const [found] = suggestionsFor({ categories, taxes, usual }, told);
  expect(found?.state).toBe("sure");
  expect(found?.lines.map(({ choice, amount }) => `${choice} ${amount}`)).toEqual(lines);
});

test("the tax of the year before is owed whole, though an instalment was paid since", async () => {
  const { books, year, done, movement, approveAll } = await openBookkeeping();
  // Registered before any other step, so the books are closed even when one of them fails.
  onTestFinished(() => books.close());
  await done("od_manual_action", "CREATE", {
    type_od: "soldes_depart",
    date_piece: `${year}-01-01`,
    libelle: "Soldes de départ",
    justification: "Reprise",
    lignes: [
      { compte: "512", debit: 9500 },
      { compte: "444", credit: 1500 },
      { compte: "101", credit: 8000 },
    ],
  });
  await approveAll();
  const { txn_id } = await movement("03", -400, undefined, undefined, "PRLV DGFIP ACOMPTE IS");
  const category = "impot_benefice";
  // The instalment has to be matched first: the list below must hold the May payment alone. Its
  // 400 € may not lower the 1500 € of the opening balance to 1100.
  await done("reconciliation_action", "MATCH_DIRECT", { txn_id, category, justification: "IS" });
  await movement("05", -1500, undefined, undefined, "PRLV DGFIP SOLDE IS");
  const items = [{ amount_eur: 1500, metadata: { direct_category: category } }];
  expect(await done("reconciliation_action", "LIST_OPEN_MOVEMENTS", {})).toMatchObject({
    movements: [{ likely: [{ items }] }],
  });
});
