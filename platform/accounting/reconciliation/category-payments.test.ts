/*
 * Checks that a cost or an income counts once when its payment was explained by a category alone,
 * or as lost, and its piece is in the books too. A piece that finds such a payment asks
 * `payment_counted`; a payment that finds an approved piece asks `charge_counted_twice` on its
 * statement. Tests answer "paid" to join the two or "keep" to leave them apart, then read the
 * questions or balances again. Many share one bookkeeping, so their months and sums are chosen not
 * to meet; others open their own.
 */
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";
import { papers, printed, taxed } from "../testing/monthly-papers";

let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
});
afterAll(() => desk.books.close());

const insurance = (month: string, ttc: number) =>
  desk.invoice({
    numero_facture: `A-${month}`,
    date_facture: `${desk.year}-${month}-12`,
    accounting_category: "assurance",
    montants: { ttc, has_taxes: false },
  });
/**
 * Gives back a maker that takes a month and a sum as `insurance` does, so that the tables below
 * can use one in place of the other.
 */
const notice = (type_impot: string) => (month: string, montant_a_payer: number) =>
  desk.bring("AVIS_FISCAL", {
    type_impot,
    date_emission: `${desk.year}-${month}-12`,
    montant_a_payer,
  });
const propertyTax = notice("CFE");
const fine = notice("Amende");
const ticket =
  (emetteur: string, accounting_category: string, day: number) => (month: string, ttc: number) =>
    desk.bring("FRAIS", {
      date_frais: `${desk.year}-${month}-${day}`,
      emetteur,
      accounting_category,
      settlement_channel: "bank",
      montants: { ttc, has_taxes: false },
    });
const fineTicket = ticket("Centre des amendes", "amende", 12);
const receipt = ticket("Station Littoral", "postaux", 20);
/** A payment that its category alone explains, or that its piece is lost. */
const tell = async (month: string, amount: number, category: string) => {
  const { statement, txn_id } = await desk.movement(month, -amount);
  // "lost" is no category: it goes through an action of its own, with a reason.
  if (category === "lost") {
    await desk.done("reconciliation_action", "MARK_TXN_LOST", { txn_id, reason: "Perdue" });
  } else {
    const params = { txn_id, category, justification: "Relevé" };
    await desk.done("reconciliation_action", "MATCH_DIRECT", params);
  }
  // The statement is what callers need, since `charge_counted_twice` is asked there and not on the
  // piece.
  return statement;
};

const codes = async (id: string) => (await desk.questionsOf(id)).map(({ code }) => code);

/**
 * Debit less credit, so money that leaves the bank is negative and a cost positive. Accounts that
 * come to zero are left out: a debt that was booked and then settled doesn't show, while one still
 * open does.
 */
const balances = (months: readonly string[]) =>
  desk.books.rows<{ account: string; amount: number }>(
    `SELECT account_code AS account, sum(debit - credit) AS amount
     FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
     WHERE to_char(entry_date, 'MM') = ANY ($1) GROUP BY account_code
     HAVING sum(debit - credit) <> 0 ORDER BY account_code`,
    [months],
  );

// The last column tells whether the piece comes after its payment was told and approved, or was
// there before it.
test.each<[string, typeof insurance, string, string, string, boolean]>([
  ["an invoice that comes late", insurance, "03", "assurance", "616", true],
  ["a notice that comes late", propertyTax, "05", "prelevement_obligatoire", "63511", true],
  ["a fine that comes late", fine, "09", "amende", "6582", true],
  ["an invoice that was overlooked", insurance, "07", "assurance", "616", false],
  ["a receipt that was lost", receipt, "10", "lost", "626", true],
  [
    "a receipt of what passed for private",
    receipt,
    "11",
    "depense_personnelle_associe",
    "626",
    true,
  ],
])(
  "%s counts once beside the payment that told the same",
  async (_, bring, month, category, account, isLate) => {
    // The sum follows from the month, 300 for March or 700 for July, so no row meets the payment
    // of another.
    const amount = 100 * Number(month);
    const early = isLate ? undefined : await bring(month, amount);
    await tell(month, amount, category);
    if (isLate) await desk.approveAll();
    const id = early ?? (await bring(month, amount));
    expect(await codes(id)).toEqual(["payment_counted"]);
    await desk.done("document_action", "RESOLVE_BLOCKING", {
      document_id: id,
      code: "payment_counted",
      resolution: { action: "paid" },
    });
    await desk.approveAll();
    // For March that is 300 out of 512 and 300 on 616. A cost counted twice would show 600, and a
    // debt left open would add a line.
    expect(await balances([month])).toEqual([
      { account: "512", amount: -amount },
      { account, amount },
    ]);
  },
);

test("who says that the nearest payment is another one's is asked about the next, and then no more", async () => {
  const own = await openBookkeeping();
  // Closes these books when the test fails too.
  onTestFinished(() => own.books.close());
  const told: string[] = [];
  // Seen from the bill of 12 March, these payments are 7, 3 and 24 days away, which gives the
  // order asked below: second, first, third.
  for (const day of ["03-05", "03-15", "04-05"]) {
    const { txn_id } = await own.movement(day, -600, undefined, `${own.year}-${day}`);
    const params = { txn_id, category: "loyer", justification: "Relevé" };
    await own.done("reconciliation_action", "MATCH_DIRECT", params);
    told.push(txn_id);
  }
  const rent = { montants: { ttc: 600, has_taxes: false }, date_facture: `${own.year}-03-12` };
  const id = await own.invoice(rent);
  const asked: unknown[] = [];
  // The question is read before it is answered, so `asked` holds what each "keep" turned down.
  // After the third, no payment is left to ask about.
  for (const action of ["keep", "keep", "keep"]) {
    const [question] = await own.questionsOf(id);
    asked.push(question?.details?.context?.movement_ids);
    await own.done("document_action", "RESOLVE_BLOCKING", {
      document_id: id,
      code: "payment_counted",
      resolution: { action },
    });
  }
  expect(asked).toEqual([told[1], told[0], told[2]].map((one) => [one]));
  expect((await own.questionsOf(id))[0]?.code).toBe("no_match");
});

test("pay that leaves in the first days of the next month is that of the approved payslip", async () => {
  const own = await openBookkeeping();
  onTestFinished(() => own.books.close());
  const slips: string[] = [];
  for (const month of ["01", "02"]) {
    const id = await own.bring(
      "BULLETIN_PAIE",
      printed(papers.payslip.data, own.year, Number(month) - 3),
    );
    // Both slips are approved without a payment, so either could take the one that follows.
    await own.skipPayment(id);
    await own.approve(id);
    slips.push(id);
  }
  const { statement, txn_id } = await own.movement("02", -1500, undefined, `${own.year}-02-03`);
  const pay = { txn_id, category: "remuneration_gerant", justification: "Relevé" };
  await own.done("reconciliation_action", "MATCH_DIRECT", pay);
  await own.done("document_action", "RESOLVE_BLOCKING", {
    document_id: statement,
    code: "charge_counted_twice",
    resolution: { action: "paid" },
  });
  // The money leaves on 3 February, yet it belongs to the first slip, January's, and not to that
  // of the month it is paid in.
  expect(
    await own.books.rows("SELECT doc_id FROM reconciliation_item WHERE doc_id IS NOT NULL"),
  ).toEqual([{ doc_id: slips[0] }]);
});

test("a payment that nobody told yet goes before one that was told", async () => {
  await tell("09", 900, "assurance");
  // This movement has no category yet, so it may still pay the bill. That is why `no_match` is
  // expected, although the payment told in the bill's own month has its sum too.
  await desk.movement("10", -900);
  expect(await codes(await insurance("09", 900))).toContain("no_match");
});

test("a yearly price that was paid by instalments counts once, also those that come after it", async () => {
  // Each 55 is a twelfth of the bill's 660. Three of them come to 165, so 495 stay open once they
  // are joined to it.
  for (const month of ["02", "04", "06"]) await tell(month, 55, "assurance");
  await desk.approveAll();
  const id = await desk.invoice({
    numero_facture: "A-2",
    date_facture: `${desk.year}-01-12`,
    accounting_category: "assurance",
    montants: { ttc: 660, has_taxes: false },
  });
  const paid = () =>
    desk.done("document_action", "RESOLVE_BLOCKING", {
      document_id: id,
      code: "payment_counted",
      resolution: { action: "paid" },
    });
  expect(await codes(id)).toEqual(["payment_counted"]);
  await paid();
  expect(await codes(id)).toContain("partial_payment");
  // An instalment that comes after the first answer must bring the question back, or its cost
  // would count beside the bill's.
  await tell("08", 55, "assurance");
  expect(await codes(id)).toEqual(["payment_counted"]);
  await paid();
  await desk.approveAll();
  // Four instalments of 55 make 220 out of the bank. The whole 660 is a cost, and 440 are still
  // owed on 401. Tests above book nothing in these months, which lets the balances be compared
  // whole.
  expect(await balances(["01", "02", "04", "06", "08"])).toEqual([
    { account: "401", amount: -440 },
    { account: "512", amount: -220 },
    { account: "616", amount: 660 },
  ]);
});

test.each([
  ["approved before", "11", 65, true],
  ["approved after", "12", 70, false],
])(
  "what pays a piece %s and is told by its category is asked about on its statement",
  async (_, month, paid, isFirst) => {
    // The bill is twelve times the payment, 780 for 65 or 840 for 70, so it is found as an
    // instalment and not by an equal sum.
    const id = await insurance(month, 12 * paid);
    const approve = async () => {
      await desk.skipPayment(id);
      await desk.approve(id);
    };
    if (isFirst) await approve();
    const { statement, txn_id } = await desk.movement(month, -paid);
    const params = { txn_id, category: "assurance", justification: "Relevé" };
    const { group_id } = await desk.done("reconciliation_action", "MATCH_DIRECT", params);
    if (!isFirst) await approve();
    // The question must come in both orders: when the payment finds an approved bill, and when the
    // approval finds a payment already told.
    expect(await codes(statement)).toContain("charge_counted_twice");
    // Joins the payment to its piece by hand instead of answering the question, which must then go
    // away by itself.
    const items = [{ role: "PAYMENT", amount_eur: paid, document_id: id }];
    const update = { group_id, items, justification: "Relevé" };
    await desk.done("reconciliation_action", "UPDATE_ITEMS", update);
    expect(await codes(statement)).toEqual(["accounting_validation_pending"]);
  },
);

const approveUnpaid = async (id: string) => {
  await desk.skipPayment(id);
  await desk.approve(id);
};

test.each<[string, typeof fine, string, string, string, boolean]>([
  ["a fine's ticket", fineTicket, "02", "amende", "6582", true],
  ["a notice of a fine", fine, "04", "amende", "6582", false],
  ["a receipt that passes for lost", receipt, "06", "lost", "626", true],
])(
  "%s that was approved unpaid counts once, when its payment is told without it",
  async (_, bring, month, category, account, isApproved) => {
    // The 7 makes sums such as 207, apart from the round ones of the first table.
    const amount = 100 * Number(month) + 7;
    await approveUnpaid(await bring(month, amount));
    // Read once the piece is approved, so its cost is already in. These months also hold the
    // instalments from above, hence a comparison of before and after instead of fixed balances.
    const before = new Map((await balances([month])).map((one) => [one.account, one.amount]));
    const statement = await tell(month, amount, category);
    // Whoever approves all at once may have overlooked the question.
    if (isApproved) await desk.approveAll();
    // Approving everything must not silence the question: in the rows marked `true` it is still
    // asked after that.
    expect(await codes(statement)).toContain("charge_counted_twice");
    await desk.done("document_action", "RESOLVE_BLOCKING", {
      document_id: statement,
      code: "charge_counted_twice",
      resolution: { action: "paid" },
    });
    await desk.approveAll();
    expect(await codes(statement)).toEqual([]);
    const after = new Map((await balances([month])).map((one) => [one.account, one.amount]));
    // The cost stays what the piece alone made it, while the bank falls by the payment, once.
    expect(after.get(account)).toBe(before.get(account));
    expect((after.get("512") ?? 0) - (before.get("512") ?? 0)).toBe(-amount);
  },
);

const repair = {
  accounting_category: "entretien_reparation",
  rent_details: undefined,
  sender: { nom: "Plomberie Morin" },
};
/**
 * Each pair holds first what the bill is asked that comes after a payment, then what the statement
 * of a later payment is asked beside the approved bill.
 */
const counted = ["payment_counted", "charge_counted_twice"] as const;
const isAnothers = ["no_match", "accounting_validation_pending"] as const;

test.each([
  ["CHEQUE 0001234", "a plumber", repair, counted],
  ["VIR PLOMBERIE MORIN", "a plumber", repair, counted],
  ["VIR SCI DES QUAIS", "a plumber", repair, isAnothers],
  // Two landlords may ask for one rent.
  ["VIR LE PHARE", "a landlord", {}, counted],
  ["VIR SCI DU PORT", "a landlord", {}, isAnothers],
])(
  "beside %s, told as rent, what %s bills is asked about, or is another's",
  async (libelle, _, data, [later, before]) => {
    const own = await openBookkeeping();
    onTestFinished(() => own.books.close());
    // A small bill makes this landlord known to the books, so a transfer that bears the name is
    // taken for theirs and not for the bill below. A cheque's label names nobody, and so leaves
    // the question open.
    await own.invoice({ sender: { nom: "SCI du Port" }, montants: taxed(10) });
    const bill = () => own.invoice(data);
    const pay = async (day: number) => {
      const date_operation = `${own.year}-03-${day}`;
      const paid = { type: "MOUVEMENT", date_operation, libelle, sens: "DEBIT", montant: 120 };
      const iban = "FR7630006000011234567890189";
      const statement = await own.bring("RELEVE_BANCAIRE", { iban, operations: [paid] });
      // Bringing a statement gives just its own id, so the movement is looked up by it.
      const [movement] = await own.books.rows<{ id: string }>(
        "SELECT id FROM bank_transaction WHERE document_id = $1",
        [statement],
      );
      const told = { txn_id: movement?.id, category: "loyer", justification: "Loyer" };
      await own.done("reconciliation_action", "MATCH_DIRECT", told);
      return statement;
    };
    const asked = async (id: string) => (await own.questionsOf(id))[0]?.code;
    await pay(15);
    const id = await bill();
    expect(await asked(id)).toBe(later);
    // Sets the first question aside without joining anything, so that the bill is approved unpaid
    // when the payment of the 20th comes.
    await own.done("document_action", "SKIP_BLOCKING", { document_id: id, code: later });
    await own.approve(id);
    expect(await asked(await pay(20))).toBe(before);
  },
);

test("a payment that is called private beside its approved bill isn't taken for the company's", async () => {
  await approveUnpaid(await insurance("08", 807));
  const statement = await tell("08", 807, "depense_personnelle_associe");
  // Unlike the receipt in the first table, which comes after a payment called private and is asked
  // about, the bill is here first and the statement asks nothing of it.
  expect(await codes(statement)).toEqual(["accounting_validation_pending"]);
});

test("a bank’s own fee isn’t taken for half of a card service’s approved bill", async () => {
  const bill = {
    numero_facture: "PL-09",
    date_facture: `${desk.year}-09-01`,
    sender: { nom: "Paylune" },
    accounting_category: "services_bancaires",
    montants: { ttc: 24, has_taxes: false },
  };
  await approveUnpaid(await desk.invoice(bill));
  // 12 is half of 24 and bears the same category, so by sum and category it could pass for an
  // instalment like those above.
  const statement = await tell("09", 12, "services_bancaires");
  expect(await codes(statement)).toEqual(["accounting_validation_pending"]);
});

test("a payment of something else than the piece beside it isn't asked about again", async () => {
  await approveUnpaid(await insurance("10", 480));
  for (const month of ["10", "11"]) {
    const statement = await tell(month, 480, "assurance");
    // October's payment is asked about and answered with "keep". November's, of the same 480,
    // mustn't raise the question again for that bill.
    const asked = month === "10";
    expect((await codes(statement)).includes("charge_counted_twice")).toBe(asked);
    if (!asked) continue;
    await desk.done("document_action", "RESOLVE_BLOCKING", {
      document_id: statement,
      code: "charge_counted_twice",
      resolution: { action: "keep" },
    });
    expect(await codes(statement)).toEqual(["accounting_validation_pending"]);
  }
});

test("a bank's own fee is no instalment of another bill that was paid in part", async () => {
  const own = await openBookkeeping();
  const { txn_id } = await own.movement("10", -9.9);
  const fee = { txn_id, category: "services_bancaires", justification: "Relevé" };
  await own.done("reconciliation_action", "MATCH_DIRECT", fee);
  const id = await own.invoice({
    numero_facture: "PL-10",
    date_facture: `${own.year}-10-31`,
    sender: { nom: "Paylane" },
    accounting_category: "services_bancaires",
    montants: { ttc: 69.6, has_taxes: false },
  });
  // Pays 11.97 of 69.60, so the bill is open in part and looks for more instalments. The fee of
  // 9.90, of the same category, must not be offered as one.
  const part = await own.movement("11", -11.97);
  const lignes = [{ type: "TXN", txn_id: part.txn_id, amount: 11.97 }];
  await own.done("reconciliation_action", "RECONCILE_DOC", { doc_id: id, lignes });
  const asked = (await own.questionsOf(id)).map(({ code }) => code);
  expect(asked).toEqual(["partial_payment", "accounting_validation_pending"]);
  await own.books.close();
});

test.each(["REMISE CB 0412", "VIR SUMUP PAYMENTS"])(
  "%s, told as other income for its closing was lost, is asked about once that comes",
  async (libelle) => {
    const own = await openBookkeeping();
    onTestFinished(() => own.books.close());
    const { txn_id } = await own.movement("03", 576, undefined, undefined, libelle);
    const told = { txn_id, category: "produit_exceptionnel", justification: "Z perdu" };
    await own.done("reconciliation_action", "MATCH_DIRECT", told);
    await own.approveAll();
    // 480 before tax is 576 with it, the sum that came in. The label doesn't name the receiver, so
    // the sum has to bring the two together.
    const closing = await own.bring("FACTURE_CLIENT", {
      numero_facture: "Z-11",
      date_facture: `${own.year}-03-19`,
      accounting_category: "vente_marchandises",
      montants: taxed(480),
      sender: { nom: "Atelier Lumen" },
      receiver: { nom: "Clients de passage" },
    });
    const code = "payment_counted";
    expect((await own.questionsOf(closing))[0]?.code).toBe(code);
    const resolution = { action: "paid" };
    await own.done("document_action", "RESOLVE_BLOCKING", {
      document_id: closing,
      code,
      resolution,
    });
    await own.approveAll();
    // The 576 received are now 480 of sales and 96 of tax. The other income that was told first is
    // gone from the balances, or it would count beside the sales.
    expect(await own.balances()).toEqual({ 512: 576, 707: -480, 44571: -96 });
  },
);
