/*
 * Checks what sums are proposed for bank movements when payouts and sales papers don't line up one
 * to one. The papers are told first and the statement last; then the open movements are walked
 * through, and the first proposal for each is booked before the next is asked for. Just the sums
 * are compared, so a test doesn't pin which closing a payout was matched with.
 */
import { expect, onTestFinished, test } from "vitest";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";
import { statement } from "../testing/tellings";
import { takings } from "../testing/usual-papers";

interface OpenMovement {
  readonly txn_id: string;
  readonly likely: readonly { readonly items: readonly { readonly amount_eur: number }[] }[];
}

async function openDesk(): Promise<Bookkeeping> {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  return desk;
}

/** What each first proposal pays, one after the other. */
async function payAsProposed(desk: Bookkeeping): Promise<readonly number[]> {
  const paid: number[] = [];
  for (;;) {
    // Asked anew on every round, since the group created below changes what is open. The loop
    // relies on a matched movement leaving this list.
    const open = await desk.done("reconciliation_action", "LIST_OPEN_MOVEMENTS", {});
    const [movement] = open.movements as readonly OpenMovement[];
    if (!movement) return paid;
    // A movement without a proposal counts as 0 and ends the walk, so those listed after it are
    // not looked at.
    const items = movement.likely[0]?.items ?? [];
    paid.push(items.reduce((sum, { amount_eur }) => sum + amount_eur, 0));
    if (items.length === 0) return paid;
    const group = { txn_id: movement.txn_id, items, justification: "Relevé" };
    await desk.done("reconciliation_action", "CREATE_GROUP", group);
  }
}

test("customers who book online have paid before the till has their sales: each payout finds a closing all the same", async () => {
  const desk = await openDesk();
  const till = { settlement_channel: "bank", paid_by_card: 200 };
  await takings("Z 03-08", "03-08", 250, till).tell(desk);
  const description = "Planity, relevé du mois";
  const document_id = await takings("Relevé 03", "03-31", 500, { description }).tell(desk);
  const told = { document_id, code: "sales_told_twice", resolution: { action: "same" } };
  await desk.done("document_action", "RESOLVE_BLOCKING", told);
  await statement(
    ["03-09", "VIR PLANITY", 180],
    ["03-10", "REMISE CB", 200],
    ["03-16", "VIR PLANITY", 240],
  ).tell(desk);
  // The 200 is exactly what the till tells as paid by card; 180 and 240 make 420, which the
  // month's 500 can hold.
  expect(await payAsProposed(desk)).toEqual([180, 200, 240]);
});

test("so does each one beside a till that doesn't print how its customers paid", async () => {
  const desk = await openDesk();
  await takings("Z 03-08", "03-08", 250, { settlement_channel: "bank" }).tell(desk);
  const description = "Planity, relevé du mois";
  const document_id = await takings("Relevé 03", "03-31", 500, { description }).tell(desk);
  const told = { document_id, code: "sales_told_twice", resolution: { action: "same" } };
  await desk.done("document_action", "RESOLVE_BLOCKING", told);
  await statement(["03-09", "VIR PLANITY", 180], ["03-16", "VIR PLANITY", 240]).tell(desk);
  expect(await payAsProposed(desk)).toEqual([180, 240]);
});

test.each([
  ["REMISE CB", "REMISE CB", [900, 60]],
  ["REMISE CB", "REMISE CB DU 27/03", [900, 60]],
  ["VIR SUMUP PAYMENTS", "VIR SUMUP PAYMENTS", [900, 60]],
  // This one may pay out a shop on the net.
  ["REMISE CB", "VIR MOLLIE PAYMENTS", [900, 0]],
])(
  "cards that were typed into the till as cash are paid out beyond its own: %s, then %s",
  async (first, next, expected) => {
    const desk = await openDesk();
    const till = { settlement_channel: "company_cash_530", paid_in_cash: 300, paid_by_card: 900 };
    await takings("Z 03", "03-31", 1000, till).tell(desk);
    await statement(["03-10", first, 900], ["03-30", next, 60]).tell(desk);
    // The first 900 uses up all that the till tells as card, so a further 60 fits only into the
    // 300 told as cash. The 0 stands for a second movement that got no proposal.
    expect(await payAsProposed(desk)).toEqual(expected);
  },
);
