import { expect, test } from "vitest";
import { type Cents, noCents } from "../../records/money";
import { type FormerLine, withoutDeclared } from "./former-debts";

test("VAT that the other program has declared isn't declared again with the payment", () => {
  const cents = (amount: number) => amount as Cents;
  const due = [{ account: "44571", amount: cents(-200_00) }];
  const bill: FormerLine = {
    ...{ account: "411", party: "tp_nord", amount: cents(1200_00), due, waitsOn: "4458" },
  };
  const held = { owed: cents(200_00), deductible: noCents };
  expect(withoutDeclared([bill], held)).toEqual([bill]);
  expect(withoutDeclared([bill], { ...held, owed: noCents })).toEqual([{ ...bill, due: [] }]);
});
