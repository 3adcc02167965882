/*
 * Plays the same refund through in two orders, each from the same kept state of the books: the
 * credit note first, or the closing and its bank movements first. Both times the credit note must
 * raise the same question, and the same answer must reject it.
 */
import { expect, onTestFinished, test } from "vitest";
import { openBookkeeping } from "../testing/bookkeeper";
import { taxed } from "../testing/monthly-papers";
import { openMovements, statement } from "../testing/tellings";

test("a credit note asks whether a till's closing took it off already, whichever came first", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  const restart = await desk.books.keep();
  const sale = (nature: string, receiver: string, net: number) =>
    desk.bring(nature, {
      date_facture: `${desk.year}-03-14`,
      numero_facture: receiver,
      accounting_category: "vente_marchandises",
      montants: taxed(net),
      sender: { nom: "Atelier Lumen", registration_number: "123456789" },
      receiver: { nom: receiver },
    });
  const note = () => sale("AVOIR_CLIENT", "Julie Marchal", 30);
  const refund = async () => {
    const closing = await sale("FACTURE_CLIENT", "Clients de passage", 100);
    const wallet = await statement(
      ["03-14", "PAIEMENT JULIE MARCHAL", 120],
      ["03-15", "REMBOURSEMENT JULIE MARCHAL", -36],
    ).tell(desk);
    for (const txn_id of await openMovements(desk, wallet)) {
      const [moved] = await desk.books.rows<{ amount: number }>(
        "SELECT abs(amount) AS amount FROM bank_transaction WHERE id = $1",
        [txn_id],
      );
      // The refund of 36 € is told as a PAYMENT of the closing too, its sign dropped by the query
      // above. The credit note gets no item of its own, since a note that has one is no longer
      // matched.
      const items = [{ role: "PAYMENT", document_id: closing, amount_eur: moved?.amount }];
      const group = { txn_id, items, justification: "Relevé" };
      await desk.done("reconciliation_action", "CREATE_GROUP", group);
    }
  };
  for (const steps of [
    [note, refund],
    [refund, note],
  ]) {
    await restart();
    const told = [];
    for (const step of steps) told.push(await step());
    // `note` returns an id and `refund` returns undefined, so this finds the credit note in either
    // order.
    const credit = told.find(Boolean) ?? "";
    const [asked] = await desk.questionsOf(credit);
    expect(asked).toMatchObject({ code: "payment_counted" });
    const resolution = { action: "same" };
    const answer = { document_id: credit, code: "payment_counted", resolution };
    await desk.done("document_action", "RESOLVE_BLOCKING", answer);
    expect(await desk.stageOf(credit)).toBe("rejected");
  }
});
