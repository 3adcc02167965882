import { expect, onTestFinished, test } from "vitest";
import { openBookkeeping } from "../testing/bookkeeper";
import { statement } from "../testing/tellings";
import { takings } from "../testing/usual-papers";

interface OpenMovement {
  readonly txn_id: string;
  readonly likely: readonly { readonly items: readonly { readonly amount_eur: number }[] }[];
}

test("customers who book online have paid before the till has their sales: each payout finds a closing all the same", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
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
  const paid: number[] = [];
  for (;;) {
    const open = await desk.done("reconciliation_action", "LIST_OPEN_MOVEMENTS", {});
    const [movement] = open.movements as readonly OpenMovement[];
    if (!movement) break;
    const items = movement.likely[0]?.items ?? [];
    paid.push(items.reduce((sum, { amount_eur }) => sum + amount_eur, 0));
    const group = { txn_id: movement.txn_id, items, justification: "Relevé" };
    await desk.done("reconciliation_action", "CREATE_GROUP", group);
  }
  expect(paid).toEqual([180, 200, 240]);
});
