/*
 * Checks how much of a till's monthly total is booked as cash on account 530 when the rest is paid
 * by other means. What the closing itself tells about payments fixes the cash at once; otherwise
 * all of it counts as cash until card payments are matched. The closings share one set of books,
 * so each takes a month of its own.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";

let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
});
afterAll(() => desk.books.close());

/** A month of a hairdresser: 4,560 by card, 1,680 in cash. */
const closing = (month: string, more: object) =>
  desk.bring("FACTURE_CLIENT", {
    numero_facture: `Z ${month}`,
    date_facture: `${desk.year}-${month}-28`,
    accounting_category: "prestation_services",
    settlement_channel: "company_cash_530",
    montants: { ttc: 6240, has_taxes: true, detail_ht: [{ montant_ht: 5200, taux_tva: "20.00" }] },
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: "Clients de passage" },
    ...more,
  });

/**
 * Matches a new bank movement to the closing, which may change the closing's own entries.
 */
async function payByCard(document_id: string, month: string, amount_eur: number) {
  const { txn_id } = await desk.movement(month, amount_eur);
  const items = [{ role: "PAYMENT", document_id, amount_eur }];
  const params = { txn_id, justification: "Cartes", items };
  await desk.done("reconciliation_action", "CREATE_GROUP", params);
}

const inCash = async (id: string) =>
  (await desk.entriesOf(id)).flatMap(({ lines }) => lines.filter((line) => /^530/.test(line)));

const openOf = async (id: string) =>
  (
    await desk.books.rows("SELECT left_to_pay AS open FROM v_open_doc_balance WHERE id = $1", [id])
  )[0];

test("the cash of a till stays in cash, whatever is paid by card", async () => {
  const told = await closing("01", { paid_in_cash: 1680 });
  expect(await inCash(told)).toEqual(["530 1680"]);
  // 6,240 less 1,680 in cash leaves 4,560 for the bank to bring, here in two payments of 3,000 and
  // 1,560.
  expect(await openOf(told)).toEqual({ open: 4560 });
  await payByCard(told, "01", 3000);
  expect(await inCash(told)).toEqual(["530 1680"]);
  await payByCard(told, "02", 1560);
  expect(await inCash(told)).toEqual(["530 1680"]);
  expect(await openOf(told)).toEqual({ open: 0 });
  // Cards of the next month, told here by mistake.
  await payByCard(told, "05", 87);
  // Nothing was left open, so these 87 exceed the total, and must not be taken out of the cash.
  expect(await inCash(told)).toEqual(["530 1680"]);

  const rest = await closing("04", {
    paid_by_card: 4000,
    paid_in_vouchers: 500,
    paid_by_cheque: 60,
  });
  // Cash is not told here but follows from the rest: 6,240 − 4,000 − 500 − 60 = 1,680.
  expect(await inCash(rest)).toEqual(["530 1680"]);

  // Untold, or misread.
  for (const [month, more] of [
    ["03", {}],
    ["06", { paid_in_cash: 6240 }],
  ] as const) {
    const all = await closing(month, more);
    // Cash told as the whole total gives way to card payments just as untold cash does: 6,240 −
    // 4,560 = 1,680.
    expect(await inCash(all)).toEqual(["530 6240"]);
    await payByCard(all, month, 4560);
    expect(await inCash(all)).toEqual(["530 1680"]);
  }
});
