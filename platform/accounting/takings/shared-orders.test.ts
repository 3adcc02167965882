import { expect, onTestFinished, test } from "vitest";
import { openBookkeeping } from "../testing/bookkeeper";
import { taxed } from "../testing/monthly-papers";
import { statement } from "../testing/tellings";

test("a till that adds up the orders of two platforms is paid by both, less what each has billed", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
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
  const first = await sale("Z 08", "03-08", 414.2, { paid_by_card: 250 });
  const second = await sale("Z 09", "03-09", 437.1, { paid_by_card: 300 });
  const platforms = [
    ["Miamgo", 193, 48],
    ["Livrami", 108.3, 30],
  ] as const;
  const papers: string[] = [];
  for (const [nom, sold, billed] of platforms) {
    const description = `${nom}, relevé de la semaine`;
    papers.push(await sale(nom, "03-09", sold, { description, settlement_channel: "bank" }));
    await desk.invoice({
      date_facture: `${desk.year}-03-09`,
      accounting_category: "services_bancaires",
      description: "Commission",
      sender: { nom },
      montants: taxed(billed / 1.2),
    });
  }
  for (const document_id of papers) {
    const code = "sales_told_twice";
    const resolution = { action: "same" };
    await desk.done("document_action", "RESOLVE_BLOCKING", { document_id, code, resolution });
  }
  await statement(["03-12", "VIR MIAMGO", 145], ["03-14", "VIR LIVRAMI SAS", 78.3]).tell(desk);
  const { movements } = await desk.done("reconciliation_action", "LIST_OPEN_MOVEMENTS", {});
  const paid = (movements as { likely: { items: object[] }[] }[]).map(
    ({ likely }) => likely[0]?.items,
  );
  expect(paid).toMatchObject([
    [
      { document_id: first, amount_eur: 164.2 },
      { document_id: second, amount_eur: 28.8 },
      { amount_eur: 48 },
    ],
    [{ document_id: second, amount_eur: 108.3 }, { amount_eur: 30 }],
  ]);
});
