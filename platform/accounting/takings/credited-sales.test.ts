/*
 * Checks that a sale, its deposit and its credit note reach the sales account once when a till's
 * closing counts them too. Each scenario tells the same papers in several orders and expects the
 * same balance of account 707, since what is put aside must not depend on what came first. The
 * expected sums are net, while the closings are given gross.
 */
import { expect, test } from "vitest";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";
import { taxed } from "../testing/monthly-papers";
import { statement, type Telling } from "../testing/tellings";
import { deposit, sale, soldBack, takings } from "../testing/usual-papers";

const desk = await openFreshBookkeeping();

const invoice = sale({ numero_facture: "F-1", montants: taxed(200) });
/**
 * Takes the gross sum as the till shows it and passes the net one on: 660 becomes 550.
 */
const closing = (gross: number) =>
  takings("Z 03-31", "03-31", gross / 1.2, { description: "Clôture de caisse" });
const credit = soldBack({
  numero_facture: "A-1",
  date_facture: "03-20",
  montants: taxed(50),
  description: "Avoir sur facture F-1",
});
const refund = statement(["03-24", "VIR SEPA LIBRAIRIE DU PORT", -60]);

const told = {
  invoices_counted: "all",
  sold_at_till: "reject",
  advance_to_deduct: "deduct",
  deposits_counted: "apart",
};

async function answerAll(answers: typeof told): Promise<void> {
  for (;;) {
    const [asked] = await desk.books.rows<{ document_id: string; code: keyof typeof told }>(
      `SELECT id AS document_id, question->>'code' AS code FROM document, jsonb_array_elements(blocking_reasons) AS question
       WHERE question->>'code' = ANY ($1) ORDER BY created_at LIMIT 1`,
      [Object.keys(told)],
    );
    if (!asked) return;
    const resolution = { action: answers[asked.code] };
    // The query names its columns as the action expects them, so the row can be passed on as it
    // is.
    await desk.done("document_action", "RESOLVE_BLOCKING", { ...asked, resolution });
  }
}

/** Each paper is approved as it comes, as far as it can be. */
const sold = (...papers: readonly Telling[]) => soldBy(told, papers);

/**
 * Starts from fresh books, so that one order leaves nothing to the next, and returns the net sales
 * as a positive sum, as credits are negative in the balances.
 */
async function soldBy(answers: typeof told, papers: readonly Telling[]): Promise<number> {
  await desk.restart();
  for (const paper of papers) {
    await paper.tell(desk);
    await answerAll(answers);
    await desk.approveAll();
  }
  return -((await desk.balances("^707"))["707"] ?? 0);
}

test("what a till gave back of an invoice that it counts is off once, in any order", async () => {
  const orders = [
    [invoice, credit, closing(660)],
    [closing(660), invoice, credit],
    [closing(660), credit, invoice],
  ];
  // The closing alone gives 550. It would be 750 if the invoice were booked beside it, and 500 if
  // the credit note were taken off again.
  for (const papers of orders) expect(await sold(...papers)).toBe(550);
});

test("an invoice that takes a deposit off stays for it, whatever comes first, and its credit note goes", async () => {
  const ahead = deposit({ numero_facture: "D-1", date_facture: "03-02", montants: taxed(100) });
  // Of 660 at the till 120 were left to pay, and 60 given back; the deposit of 120 is sold with them.
  for (const papers of [
    [ahead, invoice, closing(660), credit],
    [closing(660), invoice, credit, ahead],
  ]) {
    // 550 net of the closing and 100 net of the deposit.
    expect(await sold(...papers)).toBe(650);
  }
});

test("a deposit that the till had on its day is sold once, billed or not", async () => {
  const ahead = deposit({ numero_facture: "D-1", date_facture: "03-02", montants: taxed(100) });
  const taken = {
    description: "Acompte versé",
    accounting_category: "acompte_fournisseur",
    montant_ttc: -120,
  };
  // No deposit invoice exists for this one: the 120 appear just as a negative line below the 240.
  const rest = sale({
    numero_facture: "F-1",
    montants: taxed(200),
    lignes_economiques: [{ description: "Lunettes", montant_ttc: 240 }, taken],
  });
  const inTill = { ...told, deposits_counted: "counted" };
  for (const papers of [
    [ahead, invoice, closing(660)],
    [closing(660), ahead, invoice],
    [rest, closing(660)],
    [closing(660), rest],
  ]) {
    // The till took the deposit's 120 within its 660, so nothing is added to the 550, unlike the
    // 650 where it is told to be apart.
    expect(await soldBy(inTill, papers)).toBe(550);
  }
});

test("what was given back of a deposit goes to the till with it, whichever comes first", async () => {
  const ahead = deposit({ numero_facture: "D-1", date_facture: "03-02", montants: taxed(100) });
  const back = soldBack({
    numero_facture: "A-2",
    date_facture: "03-20",
    montants: taxed(50),
    description: "Avoir sur acompte D-1",
  });
  // creditedInvoice looks among papers of the same third party, so an invoice to another receiver
  // is no match for the credit note.
  const ofOther = sale({ numero_facture: "F-2", receiver: { nom: "Concept Lila SARL" } });
  for (const papers of [
    [ahead, back],
    [back, ahead],
  ]) {
    await desk.restart();
    const ids: string[] = [];
    for (const paper of [closing(660), ofOther, ...papers]) {
      ids.push(await paper.tell(desk));
      await answerAll({ ...told, deposits_counted: "counted" });
    }
    // The first two ids are the closing and the other invoice. The deposit and its credit note
    // must both be put aside.
    const stages = await Promise.all(ids.slice(2).map((id) => desk.stageOf(id)));
    expect(stages).toEqual(["rejected", "rejected"]);
  }
});

test("what went back by a transfer is no part of the till's sales", async () => {
  // The till never gave these 60 back, so its 720 are 600 net and the credit note takes off its
  // own 50. The transfer four days after the credit note, for the same sum, is what tells the two
  // cases apart.
  expect(await sold(invoice, credit, closing(720), refund)).toBe(550);
  expect(await sold(refund, closing(720), invoice, credit)).toBe(550);
});
