/*
 * Files the CA3 of several months in a row and checks which remarks come back in the later ones.
 * Each test enters a month's papers and payments, then has that month's return prepared and
 * submitted before the next month begins. This order matters, since untold looks for earlier
 * mentions among submitted returns alone.
 */
import { expect, onTestFinished, test } from "vitest";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";
import { taxed } from "../testing/monthly-papers";
import { bill, sale, takings } from "../testing/usual-papers";

const months = ["03", "04", "05"];

/** What each month's return says, read and filed one after the other. */
async function filed({ books, done, year }: Bookkeeping, month: string): Promise<string> {
  const [period] = await books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'TVA' AND to_char(end_date, 'YYYY-MM') = $1",
    [`${year}-${month}`],
  );
  const place = { period_id: period?.id, form_code: "CA3" };
  const { to_check, declaration_id } = await done("fiscal_action", "PREPARE", place);
  // Without this step the return would not count as filed, and its remarks would come again next
  // month.
  await done("fiscal_action", "SUBMIT", { declaration_id });
  return String(to_check);
}

async function pay(desk: Bookkeeping, document_id: string, month: string, amount: number) {
  const { txn_id } = await desk.movement(month, amount);
  // The bank movement keeps its sign, -48 for a bill that is paid, while the part given to the
  // document is counted without one.
  const items = [{ role: "PAYMENT", document_id, amount_eur: Math.abs(amount) }];
  const justification = "Relevé";
  await desk.done("reconciliation_action", "CREATE_GROUP", { txn_id, items, justification });
  await desk.approveAll();
}

test("a till's tips are told with its first return, a payout of another day each time", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  const told: string[] = [];
  for (const [place, paid] of [1212, 1212, 1400].entries()) {
    const month = months[place] ?? "";
    const closing = await takings(`Z-${month}`, `${month}-19`, 1000).tell(desk);
    await pay(desk, closing, month, paid);
    told.push(await filed(desk, month));
  }
  // A closing of 1 000 before VAT makes 1 200 at 20 %, so the payouts go beyond it by 12, 12 and
  // 200. April's 12 repeats what March's return told; a text where the pattern finds nothing gives
  // undefined.
  expect(told.map((text) => /versements dépassent de [\d\s]+€/.exec(text)?.[0])).toEqual([
    "versements dépassent de 12\u00a0€",
    undefined,
    "versements dépassent de 200\u00a0€",
  ]);
});

test("a monthly bill beside an old debt of its sum is told with the first return", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  const sender = { nom: "Télécom du Lac" };
  const lignes = [
    { compte: "401", tiers_name: sender.nom, credit: 48 },
    { compte: "512", debit: 48 },
  ];
  const date_piece = `${desk.year}-03-01`;
  await desk.approve(await desk.bring("OPENING_BALANCES", { date_piece, lignes }));
  const told: string[] = [];
  for (const month of months) {
    const numero_facture = `T-${month}`;
    const date_facture = `${month}-10`;
    // Each bill of 40 comes to 48 with VAT, just what the opening balance still owes the same
    // supplier, so its payment could be meant for either.
    const id = await bill({ numero_facture, date_facture, sender, montants: taxed(40) }).tell(desk);
    await pay(desk, id, month, -48);
    told.push(await filed(desk, month));
  }
  const isTold = told.map((text) => text.includes("Réglé alors que la même somme"));
  expect(isTold).toEqual([true, false, false]);
});

test("an old debt that was taken for an invoice is named with the next one, though a filed return told it", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  const lignes = [
    { compte: "411", tiers_name: "Clients repris à l’ouverture", debit: 2400 },
    { compte: "4458", credit: 400 },
    { compte: "101", credit: 2000 },
  ];
  const date_piece = `${desk.year}-03-01`;
  await desk.approve(await desk.bring("OPENING_BALANCES", { date_piece, lignes }));
  const invoice = (month: string) =>
    sale({
      numero_facture: `V-${month}`,
      date_facture: `${month}-02`,
      date_echeance: `${month}-20`,
      accounting_category: "prestation_services",
    });
  await pay(desk, await invoice("03").tell(desk), "03", 1200);
  const told = [await filed(desk, "03")];
  const next = await invoice("04").tell(desk);
  // April's invoice stays unpaid, so a sale waits for its money again while March's payment may
  // have been meant for the old balance. That is why the remark is due a second time.
  await desk.skipPayment(next);
  await desk.approveAll();
  told.push(await filed(desk, "04"));
  expect(told.map((text) => text.includes("plutôt de l’ancien solde"))).toEqual([true, true]);
  expect(told[1]).toContain("Factures encore dues");
});
