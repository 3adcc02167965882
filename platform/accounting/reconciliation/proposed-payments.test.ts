/*
 * Brings papers and bank statements into test books and checks what LIST_OPEN_MOVEMENTS proposes
 * for each open movement. The proposals of one list build on each other: what an earlier movement
 * would pay is no longer there for a later one. The first test also carries them out and compares
 * what is left in the books; the other two look at the list alone.
 */
import { expect, onTestFinished, test } from "vitest";
import type { Movement, PaidPiece, PayablePiece } from "../proposals/known";
import { payablePieces } from "../proposals/payable-pieces";
import { OPEN_PIECES_SQL, paidPiecesSql } from "../proposals/payable-pieces-sql";
import { payableFor } from "../proposals/testing/payable";
import { openBookkeeping } from "../testing/bookkeeper";
import { taxed } from "../testing/monthly-papers";
import { statement } from "../testing/tellings";
import { receipt, sale } from "../testing/usual-papers";

/**
 * Only what the tests read of the answer. Both flags are left out rather than false, and items is
 * missing where a proposal has none.
 */
interface Listed {
  readonly movements: readonly {
    readonly txn_id: string;
    readonly label: string;
    readonly likely: readonly {
      readonly doubtful?: true;
      readonly first_time?: true;
      readonly items?: readonly object[];
    }[];
  }[];
}

test("the agent is told what the window would propose for each open movement, as its tool takes it", async () => {
  const desk = await openBookkeeping();
  // Closes the books even when an expectation fails.
  onTestFinished(() => desk.books.close());
  const on = (day: string) => `${desk.year}-${day}`;
  await desk.invoice({ date_facture: on("10-01") });
  // The till's day comes to 5000 with tax: 780 in cash, 4100 by card and 120 in vouchers. The two
  // payouts below bring 4038.91 of the card sales, which leaves 61.09 as the fee.
  const document_id = await desk.bring("FACTURE_CLIENT", {
    numero_facture: "Z 41",
    description: "Caisse, cartes par SumUp",
    date_facture: on("10-10"),
    settlement_channel: "company_cash_530",
    paid_in_cash: 780,
    paid_by_card: 4100,
    paid_in_vouchers: 120,
    accounting_category: "vente_marchandises",
    montants: taxed(5000 / 1.2),
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: "Clients de passage" },
  });
  await desk.bring("FACTURE_CLIENT", {
    numero_facture: "F-12",
    date_facture: on("10-11"),
    accounting_category: "travaux",
    montants: taxed(50),
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: "Yves Tanguy" },
  });
  const apart = { document_id, code: "invoices_counted", resolution: { action: "none" } };
  await desk.done("document_action", "RESOLVE_BLOCKING", apart);
  // The sign becomes sens, since montant is told without one.
  const operations = [
    ["10-05", "PRLV SCI DES QUAIS", -120],
    // Of two payouts only what both leave tells the fee.
    ["10-09", "VIR SUMUP PAYOUT 091026", 2000],
    ["10-12", "VIR SUMUP PAYOUT 121026", 2038.91],
    ["10-14", "REMISE CHEQUE 7781204", 60],
    ["10-21", "CHEQUE IMPAYE 7781204", -60],
    ["10-31", "FRAIS TENUE DE COMPTE", -9],
    ["10-31", "VIR LEA FOURNEL", 75],
  ].map(([day, libelle, amount]) => ({
    type: "MOUVEMENT",
    date_operation: on(String(day)),
    libelle,
    sens: Number(amount) < 0 ? "DEBIT" : "CREDIT",
    montant: Math.abs(Number(amount)),
  }));
  // Inside this test the id of the statement hides the imported helper of the same name.
  const statement = await desk.bring("RELEVE_BANCAIRE", {
    iban: "FR7630006000011234567890189",
    operations,
  });
  // Asked twice: before the proposals are carried out, and after, when only what they couldn't
  // explain may remain.
  const list = async () =>
    (await desk.done("reconciliation_action", "LIST_OPEN_MOVEMENTS", {
      document_id: statement,
    })) as unknown as Listed;
  const open = (await list()).movements;
  // Of a payer's payouts the first one is asked about.
  expect(open.filter(({ likely }) => likely[0]?.first_time).map(({ label }) => label)).toEqual([
    "VIR SUMUP PAYOUT 091026",
  ]);
  // Carried out in the order of the list, which was read once: each proposal has to reckon with
  // those before it. The first one that isn't doubtful is taken, and its items go to CREATE_GROUP
  // unchanged.
  for (const { txn_id, likely } of open) {
    const items = likely.find(({ doubtful }) => !doubtful)?.items;
    const group = { txn_id, items, justification: "Relevé" };
    if (items) await desk.done("reconciliation_action", "CREATE_GROUP", group, "LLM");
  }
  // Nothing in the books accounts for these 75, so the movement stays open.
  expect((await list()).movements.map(({ label }) => label)).toEqual(["VIR LEA FOURNEL"]);
  const left = await desk.books.rows(
    `SELECT (SELECT sum(left_to_pay) FROM v_open_doc_balance) AS owed,
       (SELECT sum(amount) FROM reconciliation_item WHERE role = 'FEE') AS fees`,
  );
  // Vouchers, and the invoice whose cheque bounced.
  expect(left).toEqual([{ owed: 180, fees: -61.09 }]);

  // Read for the whole list, each movement has the pieces that its form shows.
  const all = await desk.books.rows<Movement>("SELECT id, amount FROM bank_transaction");
  // Pieces are read once for all movements here, while payableFor reads them for one at a time.
  // Both ways have to give the same ids in the same order.
  const read = {
    open: await desk.books.rows<PayablePiece>(OPEN_PIECES_SQL),
    paid: await desk.books.rows<PaidPiece>(paidPiecesSql(all)),
  };
  for (const movement of all) {
    const [listed, shown] = [payablePieces(movement, read), await payableFor(desk.books, movement)];
    expect(listed.map(({ id }) => id)).toEqual(shown.map(({ id }) => id));
  }
});

test("the first payout of invoices tells the agent how the next ones are meant", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  await sale({ date_facture: "03-02", numero_facture: "F-1", montants: taxed(100) }).tell(desk);
  await sale({ date_facture: "03-09", numero_facture: "F-2", montants: taxed(200) }).tell(desk);
  // The invoices come to 120 and 240 with tax, so 1.93 and 3.61 are kept back.
  await statement(["03-05", "VIR STRIPE", 118.07], ["03-12", "VIR STRIPE", 236.39]).tell(desk);
  const list = await desk.done("reconciliation_action", "LIST_OPEN_MOVEMENTS", {});
  const { movements } = list as unknown as Listed;
  // Nobody has confirmed the first payout, yet the second has no first_time: within a list, the
  // payer is taken as the first proposal tells him.
  expect(movements.map(({ likely: [first] }) => first)).toEqual([
    expect.objectContaining({ first_time: true }),
    { for: expect.stringContaining("F-2"), items: expect.any(Array) },
  ]);
});

test("a receipt that a list's movement pays isn't offered for the next one, which lost its own", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  await receipt({ date_frais: "03-04", montants: taxed(15) }).tell(desk);
  await statement(
    ["03-05", "CB QUINCAILLERIE MERLE", -18],
    ["03-09", "CB QUINCAILLERIE MERLE", -43],
  ).tell(desk);
  const list = await desk.done("reconciliation_action", "LIST_OPEN_MOVEMENTS", {});
  const { movements } = list as unknown as Listed;
  // The receipt comes to 18 with tax. The first movement takes it all, so nothing is left to
  // propose for the 43.
  expect(movements.map(({ likely }) => likely.length)).toEqual([1, 0]);
});
