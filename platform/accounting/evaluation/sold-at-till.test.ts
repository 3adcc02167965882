/*
 * Tells till closings and customer invoices to one shared bookkeeping, answers each question
 * whether the till has counted the invoice already, and checks how often it was asked. The number
 * that `answerAll` returns is the main measure; the first test also checks the income left once
 * the papers are approved.
 */
import { expect, test } from "vitest";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";
import { taxed } from "../testing/monthly-papers";
import type { Telling } from "../testing/tellings";
import { sale, takings } from "../testing/usual-papers";

/**
 * Takes gross sums and hands on the net: 420 by card gives 350. Without cash the key
 * `paid_in_cash` is left out altogether instead of being told as 0.
 */
const closing = (day: string, card: number, cash = 0) =>
  takings(`Z ${day}`, day, (card + cash) / 1.2, {
    accounting_category: "prestation_services",
    settlement_channel: cash > 0 ? "company_cash_530" : "bank",
    paid_by_card: card,
    ...(cash > 0 && { paid_in_cash: cash }),
  });

/**
 * `more` is spread last, so it can replace the number, the day or the channel set above it.
 */
const invoice = (gross: number, description: string, more: object = {}) =>
  sale({
    numero_facture: "F-118",
    date_facture: "03-12",
    accounting_category: "prestation_services",
    montants: taxed(gross / 1.2),
    settlement_channel: "bank",
    description,
    ...more,
  });

const byCard = invoice(420, "Abonnement annuel, payé par carte le 12/03");
const inCash = invoice(120, "Séances", { settlement_channel: "company_cash_530" });

const desk = await openFreshBookkeeping();

/**
 * Looks again after each answer, since one answer can change what is still asked. It ends only
 * when no document carries the code, so an answer that left its question open would loop without
 * end.
 */
async function answerAll(action: string): Promise<number> {
  for (let count = 0; ; count += 1) {
    const [asked] = await desk.books.rows<{ id: string }>(
      `SELECT id FROM document WHERE blocking_reasons @> '[{"code": "sold_at_till"}]' LIMIT 1`,
    );
    if (!asked) return count;
    const answer = { document_id: asked.id, code: "sold_at_till", resolution: { action } };
    await desk.done("document_action", "RESOLVE_BLOCKING", answer);
  }
}

test.each<readonly [name: string, sold: number, papers: readonly Telling[]]>([
  ["the day's only sale", 350, [closing("03-12", 420), byCard]],
  [
    "one of several, beside other days",
    900,
    [closing("03-11", 420), closing("03-12", 660), byCard],
  ],
  ["in the closing of a week", 600, [closing("03-08", 0, 120), closing("03-15", 600), byCard]],
  ["in cash", 450, [closing("03-12", 420, 120), inCash]],
])(
  "a customer who paid at the desk gets an invoice, and counts once: %s",
  async (_, sold, papers) => {
    // Either paper may come first, and the earlier one may be approved before the other arrives.
    // In all four runs the question has to come exactly once.
    for (const told of [papers, papers.toReversed()]) {
      for (const isApproved of [false, true]) {
        await desk.restart();
        let asked = 0;
        for (const paper of told) {
          await paper.tell(desk);
          asked += await answerAll("reject");
          if (isApproved) await desk.approveAll();
        }
        await desk.approveAll();
        // Income stands in credit, hence the minus. With closings of 420 and 660 the net is 1080 /
        // 1.2 = 900, and the invoice's own 350 must not come on top.
        const income = -((await desk.balances("^706"))["706"] ?? 0);
        expect({ asked, income }).toEqual({ asked: 1, income: sold });
      }
    }
  },
);

test.each<readonly [name: string, papers: readonly Telling[]]>([
  ["it waits for a transfer", [closing("03-12", 420), invoice(420, "Abonnement annuel")]],
  ["the till sold less by card that day", [closing("03-11", 420), closing("03-12", 300), byCard]],
])("an invoice beside a closing asks nothing where %s", async (_, papers) => {
  // The first invoice says nothing of a card. For the second the closing of its own day holds 300,
  // less than 420, and that of the day before is not tried instead.
  for (const paper of papers) await paper.tell(desk);
  expect(await answerAll("keep")).toBe(0);
});

test("who said once that his invoices are other sales is asked again only where a closing has just this sum", async () => {
  const next = invoice(420, "Abonnement, payé par carte", {
    numero_facture: "F-119",
    date_facture: "03-19",
  });
  const last = invoice(300, "Abonnement, payé par carte", {
    numero_facture: "F-120",
    date_facture: "03-26",
  });
  const asked: number[] = [];
  for (const paper of [
    closing("03-12", 660),
    closing("03-19", 660),
    closing("03-26", 300),
    byCard,
    next,
    last,
  ]) {
    await paper.tell(desk);
    asked.push(await answerAll("keep"));
  }
  // The first 420 fits into 660 and is asked. After "keep" the second 420 in 660 stays silent, but
  // 300 against a closing of exactly 300 is asked again.
  expect(asked).toEqual([0, 0, 0, 1, 0, 1]);
});

test("a closing holds no more invoices than were paid by card that day", async () => {
  const next = invoice(300, "Abonnement, payé par carte", { numero_facture: "F-119" });
  const asked: number[] = [];
  for (const paper of [closing("03-12", 660), byCard, next]) {
    await paper.tell(desk);
    asked.push(await answerAll("reject"));
  }
  // The rejected 420 is taken off the 660, and the 240 left cannot hold an invoice of 300.
  expect(asked).toEqual([0, 1, 0]);
});
