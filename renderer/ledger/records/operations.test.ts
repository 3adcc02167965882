import { expect, test } from "vitest";
import { editedOperations, isOperationRight, newOperation, writtenOperation } from "./operations";

const paid = {
  ...{ type: "MOUVEMENT", date_operation: "2026-11-02", date_valeur: "2026-11-04", libelle: "CB" },
  ...{ montant: "62.4", sens: "DEBIT", devise: "USD", label: "CB" },
};
const odd = { libelle: "Solde initial", montant: "illisible" };

test("only what was changed is written over", () => {
  const [first, second] = editedOperations([odd, paid], new Set([0]));
  if (!first || !second) throw new Error("Two lines were read");
  expect([first.isLocked, second.amount]).toEqual([true, "-62,40"]);
  expect([first, second].map(writtenOperation)).toEqual([odd, paid]);
  expect(writtenOperation(first)).toBe(odd);
  expect(isOperationRight(first)).toBe(true);

  const change = (more: object) => writtenOperation({ ...second, ...more });
  expect(change({ label: "CB GARE" })).toEqual({ ...paid, libelle: "CB GARE", label: "CB GARE" });
  expect(writtenOperation({ ...second, amount: "-62,4" })).toBe(paid);
  const date = "2026-11-03";
  expect(change({ date })).toEqual({ ...paid, date_operation: date, date_valeur: date });
  expect(change({ amount: "5,5" })).toEqual({ ...paid, montant: 5.5, sens: "CREDIT" });
});

test("a new line has to be whole", () => {
  const line = newOperation("PRINCIPAL");
  expect(isOperationRight(line)).toBe(false);
  const whole = { ...line, date: "2026-11-03", label: "CB", amount: "-3" };
  expect(isOperationRight(whole)).toBe(true);
  expect(writtenOperation(whole)).toEqual({
    ...{ type: "MOUVEMENT", poste: "PRINCIPAL", date_operation: "2026-11-03", libelle: "CB" },
    ...{ montant: 3, sens: "DEBIT" },
  });
});
