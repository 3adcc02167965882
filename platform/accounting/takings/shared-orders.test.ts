/*
 * Checks which closings and which bill are proposed for the payouts of two ordering platforms
 * whose sales one till has added up. A helper opens a desk and brings the till's closings and, per
 * platform and week, a sales statement with its bill. The statements must be answered as the same
 * sales before the bank's movements are told, and the proposals are then compared without being
 * carried out.
 */
import { expect, onTestFinished, test } from "vitest";
import { openBookkeeping } from "../testing/bookkeeper";
import { taxed } from "../testing/monthly-papers";
import { statement } from "../testing/tellings";

/** Its till adds up the orders of two platforms. */
async function openRestaurant() {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  // Takes the total with tax and spreads the extra fields last, so a caller can add to the
  // defaults or replace them.
  const sale = (numero_facture: string, day: string, total: number, more: object) =>
    desk.bring("FACTURE_CLIENT", {
      numero_facture,
      date_facture: `${desk.year}-${day}`,
      accounting_category: "prestation_services",
      montants: taxed(total / 1.2),
      sender: { nom: "Atelier Lumen" },
      receiver: { nom: "Clients de passage" },
      ...more,
    });
  return {
    ...desk,
    sale,
    /** What a platform sold and billed in a week. */
    async week(nom: string, day: string, sold: number, billed: number) {
      const description = `${nom}, relevé de la semaine`;
      const more = { description, settlement_channel: "bank" };
      const paper = await sale(`${nom} ${day}`, day, sold, more);
      const bill = await desk.invoice({
        date_facture: `${desk.year}-${day}`,
        accounting_category: "services_bancaires",
        description: "Commission",
        sender: { nom },
        montants: taxed(billed / 1.2),
      });
      return { paper, bill };
    },
    // Answers where the question was really asked, and skips papers that didn't raise it.
    async sayTheSame(papers: readonly string[]) {
      for (const document_id of papers) {
        const asked = await desk.questionsOf(document_id);
        const code = "sales_told_twice";
        const resolution = { action: "same" };
        if (asked.some((one) => one.code === code))
          await desk.done("document_action", "RESOLVE_BLOCKING", { document_id, code, resolution });
      }
    },
    /** What is proposed for each movement. */
    async proposed() {
      const { movements } = await desk.done("reconciliation_action", "LIST_OPEN_MOVEMENTS", {});
      return (movements as { likely: { items: { document_id: string }[] }[] }[]).map(
        ({ likely }) => likely[0]?.items,
      );
    },
  };
}

// Besides cards, the closings have 164.2 and 137.1 left. Miamgo's 193 takes the first whole and
// 28.8 of the second, which leaves exactly Livrami's 108.3. The payouts are those sales less the
// bills: 193 - 48 = 145 and 108.3 - 30 = 78.3.
test("a till that adds up the orders of two platforms is paid by both, less what each has billed", async () => {
  const shop = await openRestaurant();
  const first = await shop.sale("Z 08", "03-08", 414.2, { paid_by_card: 250 });
  const second = await shop.sale("Z 09", "03-09", 437.1, { paid_by_card: 300 });
  const miamgo = await shop.week("Miamgo", "03-09", 193, 48);
  const livrami = await shop.week("Livrami", "03-09", 108.3, 30);
  await shop.sayTheSame([miamgo.paper, livrami.paper]);
  await statement(["03-12", "VIR MIAMGO", 145], ["03-14", "VIR LIVRAMI SAS", 78.3]).tell(shop);
  expect(await shop.proposed()).toMatchObject([
    [
      { document_id: first, amount_eur: 164.2 },
      { document_id: second, amount_eur: 28.8 },
      { amount_eur: 48 },
    ],
    [{ document_id: second, amount_eur: 108.3 }, { amount_eur: 30 }],
  ]);
});

// Livrami pays five days after its bill and two days before the next one, so going by the nearest
// date would pick the wrong week.
test("each payout of a platform bears the bill of its own week, also where the next one is nearer", async () => {
  const shop = await openRestaurant();
  const papers: string[] = [];
  const bills: string[] = [];
  for (const [day, ofMiamgo, ofLivrami] of [
    ["03-08", 400, 300],
    ["03-15", 420, 280],
    ["03-22", 380, 320],
  ] as const) {
    // The 900 by card leaves just the orders of both platforms to be paid, 700 in each of the
    // three weeks.
    await shop.sale(`Z ${day}`, day, 900 + ofMiamgo + ofLivrami, { paid_by_card: 900 });
    const miamgo = await shop.week("Miamgo", day, ofMiamgo, 0.3 * ofMiamgo);
    const livrami = await shop.week("Livrami", day, ofLivrami, 0.3 * ofLivrami);
    papers.push(miamgo.paper, livrami.paper);
    bills.push(miamgo.bill, livrami.bill);
  }
  await shop.sayTheSame(papers);
  // Told after the papers of all three weeks, so the bills compete for each payout. Each amount is
  // 70 % of its week's orders, as 400 - 120 = 280.
  await statement(
    ["03-11", "VIR MIAMGO", 280],
    ["03-13", "VIR LIVRAMI SAS", 210],
    ["03-18", "VIR MIAMGO", 294],
    ["03-20", "VIR LIVRAMI SAS", 196],
    ["03-25", "VIR MIAMGO", 266],
    ["03-27", "VIR LIVRAMI SAS", 224],
  ).tell(shop);
  const proposed = await shop.proposed();
  // The bill is the last item of a proposal, and the movements follow the order in which the bills
  // were collected.
  expect(proposed.map((items) => items?.at(-1)?.document_id)).toEqual(bills);
});
