/*
 * Builds pieces of each nature with both signs of amount and compares the sign of amountDue with
 * that of payment_sign in SQL. The rule exists in both languages, so a change to just one of them
 * fails here.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Ledger, openLedger } from "../database/testing/ledger";
import { columnsOf, metadataOf } from "../pieces/columns";
import { readFacts } from "../pieces/read-facts";
import { type Nature, natureLabels } from "../records/labels";
import { amountDue } from "./settlement";

let ledger: Ledger;
beforeAll(async () => {
  ledger = await openLedger();
});
afterAll(() => ledger.close());

test("the database and the rules agree on who pays a piece", async () => {
  const cases = (Object.keys(natureLabels) as Nature[]).flatMap((nature) =>
    [12, -12].flatMap((amount) =>
      ["ik_bareme", "autre"].map((type_od) => {
        // The same amount goes in under several names, as natures differ in the field they are
        // read from.
        const facts = readFacts(nature, {
          type_od,
          montants: { ttc: amount },
          net_a_payer: amount,
          montant_a_payer: amount,
          lignes: [{ compte: "6251", debit: 12 }],
        });
        const record = { nature, ...columnsOf(facts), metadata: metadataOf(facts) };
        return { record, sign: Math.sign(amountDue(facts)) };
      }),
    ),
  );
  const told = await ledger.rows(
    `SELECT nature, metadata, payment_sign(piece) AS sign
     FROM jsonb_populate_recordset(NULL::document, $1) AS piece`,
    [JSON.stringify(cases.map(({ record }) => record))],
  );
  // Math.sign may give -0, which toEqual tells apart from 0; adding 0 makes it 0.
  expect(told).toEqual(
    cases.map(({ record: { nature, metadata }, sign }) => ({ nature, metadata, sign: sign + 0 })),
  );
});
