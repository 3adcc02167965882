/*
 * Checks the VAT of a card statement that has none of its own but counts an invoice with a known
 * rate. Papers are told in either order, their questions get fixed answers, and after approval the
 * balance of 44571 is compared. That balance covers all the books, so each test has to start with
 * empty ones.
 */
import { expect, test } from "vitest";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";
import { taxed, untaxed } from "../testing/monthly-papers";
import { sale, takings } from "../testing/usual-papers";

const desk = await openFreshBookkeeping();

const statement = takings("Relevé 03", "03-31", 0, {
  montants: untaxed(720),
  description: "Relevé mensuel du lecteur de cartes",
  settlement_channel: "bank",
});
const invoice = sale({
  montants: taxed(200),
  description: "Buffet, payé par carte",
  settlement_channel: "bank",
});

const told: Readonly<Record<string, string>> = {
  invoices_counted: "paid",
  untaxed_sale: "included_10",
  payment_counted: "again",
};

/**
 * Questions are fetched afresh after each answer, since one answer can settle or raise others. The
 * loop ends only when none of the codes in told is open, so each answer has to close its question.
 */
async function answerAll(): Promise<readonly string[]> {
  const asked: string[] = [];
  for (;;) {
    const [one] = await desk.books.rows<{ id: string; code: string }>(
      `SELECT id, question->>'code' AS code FROM document, jsonb_array_elements(blocking_reasons) AS question
       WHERE question->>'code' = ANY ($1) ORDER BY created_at LIMIT 1`,
      [Object.keys(told)],
    );
    if (!one) return asked;
    asked.push(one.code);
    const resolution = { action: told[one.code] };
    await desk.done("document_action", "RESOLVE_BLOCKING", {
      document_id: one.id,
      code: one.code,
      resolution,
    });
  }
}

/**
 * VAT due is a credit, negative in the balances, hence the sign.
 */
const vat = async () => -((await desk.balances("^44571"))["44571"] ?? 0);

test.each([
  ["before it", [invoice, statement], false, []],
  ["after it", [statement, invoice], false, []],
  ["after it was approved", [statement, invoice], true, ["payment_counted"]],
] as const)(
  "a card statement without VAT takes the rates of the invoices that it counts, which come %s",
  async (_, papers, isApproved, more) => {
    const asked: string[] = [];
    for (const paper of papers) {
      await paper.tell(desk);
      asked.push(...(await answerAll()));
      // Once approved, the statement doesn't take the invoice's rate silently: payment_counted
      // asks first, and "again" has it booked anew.
      if (isApproved) await desk.approveAll();
    }
    await desk.approveAll();
    // The codes are sorted, and payment_counted happens to fall between the other two.
    expect(asked.toSorted()).toEqual(["invoices_counted", ...more, "untaxed_sale"]);
    // 240 at 20 %, and 480 at 10 %.
    expect(await vat()).toBe(40 + 43.64);
  },
);

test("it takes the answered rate for all once its service no longer counts them", async () => {
  for (const paper of [statement, invoice]) await paper.tell(desk);
  await answerAll();
  const [source] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM third_party WHERE name LIKE 'Clients%'",
  );
  const counts_invoices = { which: "none", says: "carte" };
  const params = { id: source?.id, patch: { counts_invoices } };
  await desk.books.done("entity_action", { entity: "third_party", action: "PATCH", params });
  await desk.approveAll();
  // The invoice now stands beside the statement with its own 40, and the full 720 holds 10 %: 720
  // / 11 is 65.45.
  expect(await vat()).toBe(40 + 65.45);
});
