/*
 * Tells a company about the same business event through two different papers or bank movements,
 * and expects the books to hold it once. Each entry of `rows` pairs two tellings with the account
 * balances that must remain, while `apart` pairs look-alikes that must raise no doubt. The
 * constants and helpers ahead of the tables build tellings that several entries share. Both test
 * series borrow a company from the pool `free` through `inCompany`, which returns it afterwards,
 * so companies serve one test after another. An empty list of differences or doubts means that a
 * pair passed.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Data } from "./pieces/facts";
import { taxed, untaxed } from "./testing/monthly-papers";
import {
  asCategory,
  type Explain,
  entry,
  made,
  movement,
  openMovements,
  statement,
  type Telling,
  together,
} from "./testing/tellings";
import { openTwiceTold } from "./testing/told-twice";
import {
  bill,
  credit,
  deposit,
  notice,
  paidAhead,
  payslip,
  receipt,
  sale,
  takings,
} from "./testing/usual-papers";

/**
 * The sign is the bank's: -600 for rent leaves 512 at -600, and 600 from an insurer leaves it at
 * 600. The category alone explains the movement here; the paper that belongs to it comes as the
 * other telling of the pair.
 */
const paid = (amount: number, category: string) => movement(amount, asCategory(category));
/**
 * A payment of 600 whose receipt is declared lost. When the receipt turns up after all, the
 * expected accounts are 44566 100, 512 -600 and 607 500: the VAT is split off, the expense stands
 * at its net amount, and no debt stays on 401.
 */
const lost = movement(-600, (desk, txn_id) =>
  desk.done("reconciliation_action", "MARK_TXN_LOST", { txn_id, reason: "Perdue" }),
);
/**
 * Spread into a bill, this moves the net 500 from 607 to 6132. The pair with the paid rent still
 * expects 100 on 44566, so the payment and the invoice must end as one charge with its VAT taken
 * out.
 */
const rent = { accounting_category: "loyer", rent_details: { local_type: "commercial" } };
/**
 * 600 dollars at 0.72 make 432, the amount expected on both 401 and 607. The amounts carry no tax,
 * so no 44566 line appears. Receipt and bill share this object, which keeps their currency, rate
 * and total identical.
 */
const inDollars = { devise: "USD", booking_rate: 0.72, montants: untaxed(600) };
/**
 * The debt of 600 then stands on 455 instead of 401. Both papers of a pair need this channel, or
 * the expected accounts would name two creditors.
 */
const ofOwner = { settlement_channel: "manager_personal_455" };
/**
 * Marks the delivery notes of 300 and 150 net. Together they reach 450, short of the bill's 500
 * because one note was lost; the accounts must follow the bill, 500 on 607, and not add the notes
 * to it.
 */
const onAccount = { settlement_channel: "billed_later" };
/**
 * Paid by the owner like the kilometres it is paired with, so both would land on 455. Only the 636
 * of the kilometres may remain there: the fuel adds neither a debt nor an expense.
 */
const fuel = { ...ofOwner, accounting_category: "carburant_vehicule" };

/**
 * A claim of 1000 km for a car of 5 CV, which the table expects as 636 on 6251 against 455. The
 * claim lies in March of the desk's own year, the month of the fuel receipt's pair.
 */
const kilometres = made(async (desk) => {
  const { vehicles } = await desk.done("ik_action", "LIST_VEHICLES", {});
  const clio = { label: "Clio", puissance_cv: 5 };
  // The car is added only where the list is empty, so telling the claim again in a company that
  // has a car doesn't register a second one.
  if ((vehicles as unknown[]).length === 0) await desk.done("ik_action", "ADD_VEHICLE", clio);
  const claim = await desk.done("ik_action", "CREATE", { km: 1000, period: `${desk.year}-03` });
  return String(claim.id);
});

/**
 * The amount is net: 500 ends as 600 on 411, with 100 on 44571 and 500 on 707. The leading Z
 * matters, since `toClosing` finds its closing by a number that starts with it; card statements
 * such as "SumUp 03" stay out of that search.
 */
const closing = (day: string, net: number, more: Data = {}) => takings(`Z ${day}`, day, net, more);

/** The invoice that a payment form offered for money which nothing explained. */
const billedPayout = made(async (desk) => {
  // The bank line may be in the books already. Its document is then used again, and the statement
  // is told only when no such line is found.
  const [known] = await desk.books.rows<{ id: string }>(
    "SELECT document_id AS id FROM bank_transaction WHERE label LIKE 'VIR SUMUP%'",
  );
  const payout = known?.id ?? (await statement(["03-20", "VIR SUMUP PAYOUT", 518.4]).tell(desk));
  const [txn_id] = await openMovements(desk, payout);
  // Without an open movement the payout is explained already, so no invoice is created and the
  // empty id says that there is none.
  if (!txn_id) return "";
  // One line of 432 at 20 % comes to 518.40, exactly the payout, so that the reconciliation below
  // leaves nothing open on either side. Price, rate and payout must change together.
  const { id } = await desk.done("invoice_action", "CREATE", {
    buyer_name: "SumUp",
    issue_date: `${desk.year}-03-20`,
    is_paid: true,
    accounting_category: "vente_marchandises",
    lines: [{ description: "Ventes", unit_price: 432, vat_rate: 20 }],
  });
  const lignes = [{ type: "TXN", txn_id, amount: 518.4 }];
  await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: id, lignes });
  return String(id);
});
/** The closing that counts it. */
const toClosing: Explain = async (desk, txn_id) => {
  // Restricted to documents that count, so a closing that was set aside is not chosen to explain
  // the money.
  const [found] = await desk.books.rows<{ doc_id: string }>(
    "SELECT id AS doc_id FROM document WHERE metadata->>'invoice_number' LIKE 'Z%' AND counts(document)",
  );
  // The whole payout goes to the closing. Of its 600 with VAT, 81.6 stay open on 411, and 707
  // shows the closing's 500 alone, without the 432 of the invoice. The amount is fixed, so this
  // explanation fits no payout but the one of 518.4.
  const lignes = [{ type: "TXN", txn_id, amount: 518.4 }];
  // Where no closing is found, the movement is left unexplained and nothing fails here.
  if (found) await desk.done("reconciliation_action", "RECONCILE_DOC", { ...found, lignes });
};

/**
 * Debits are positive and credits negative, so each such text adds up to zero: -600 + 100 + 500.
 * It is the usual 500 net with 20 % VAT, still owed to the supplier.
 */
const purchase = "401 -600, 44566 100, 607 500";
/**
 * The mirror of a purchase: the customer owes 600, of which 100 is VAT and 500 revenue.
 */
const income = "411 600, 44571 -100, 707 -500";

/**
 * The order is that of the test's parameters, because `each` spreads the tuple over them. Entries
 * without `explain` pass undefined.
 */
type Row = [
  name: string,
  one: Telling,
  other: Telling,
  /** The accounts of a company that was told once. */
  once: string,
  explain?: Explain,
];

/**
 * Left out:
 * - What is bought and what is sold are never one, and a contract books nothing by itself.
 * - The number of an own invoice and the kilometres of a month are given out once.
 * - A stock that is counted twice changes nothing the second time (counted-stock.test.ts).
 * - Of a fine's receipt and notice the first one says to whom it is owed (twins.test.ts).
 * - Who calls a payment private while its approved bill lies there means it.
 * - Equipment and depreciation by hand: the plan compares the register with the accounts.
 * - Fees of a card service take several payouts (withheld-fees.test.ts), former books a file (ways-to-begin.test.ts),
 *   and so does what these awaited (awaited-bills.test.ts).
 */
const rows: readonly Row[] = [
  [
    "a receipt with the till's number, and the shop's invoice",
    receipt({ numero_ticket: "0931" }),
    bill(),
    purchase,
  ],
  ["a receipt, and the invoice a week later", receipt(), bill({ date_facture: "03-19" }), purchase],
  [
    "a receipt and an invoice that the owner paid",
    receipt(ofOwner),
    bill({ ...ofOwner, date_facture: "03-13" }),
    "44566 100, 455 -600, 607 500",
  ],
  [
    "a receipt in dollars, and its invoice",
    receipt(inDollars),
    bill(inDollars),
    "401 -432, 607 432",
  ],
  [
    "a receipt with the shop's name, and an invoice with its owner's",
    receipt({ emetteur: "Maison Merle", numero_ticket: "0931" }),
    bill({ sender: { nom: "MERLE DISTRIBUTION SAS" }, date_facture: "03-17" }),
    purchase,
  ],
  ["an invoice under two names", bill(), bill({ sender: { nom: "AU BON CLOU SAS" } }), purchase],
  ["an invoice, and its reminder", bill(), bill({ date_facture: "04-12" }), purchase],
  [
    "a receipt and its invoice, and the reminder",
    together(receipt(), bill()),
    bill({ date_facture: "04-12" }),
    purchase,
  ],
  [
    "a month's tickets, and the invoice that lists them",
    together(
      receipt({ date_frais: "03-05", montants: taxed(300) }),
      receipt({ montants: taxed(200) }),
    ),
    // Its VAT is rounded once, and theirs each time.
    bill({ date_facture: "03-31", montants: taxed(500.01) }),
    purchase,
  ],
  [
    "a month's delivery notes, one of which was lost, and its bill",
    together(
      receipt({ ...onAccount, date_frais: "03-05", montants: taxed(300) }),
      receipt({ ...onAccount, montants: taxed(150) }),
    ),
    bill({ date_facture: "03-31" }),
    purchase,
  ],
  [
    "invoices, and the list of them",
    together(
      bill({ numero_facture: "B-1", montants: taxed(300) }),
      bill({ numero_facture: "B-2", montants: taxed(200) }),
    ),
    bill({ date_facture: "03-31" }),
    purchase,
  ],
  ["a credit note twice", credit(), credit(), "401 600, 44566 -100, 607 -500"],
  ["a sale under two names", sale(), sale({ receiver: { nom: "SARL LE LIVRE" } }), income],
  [
    "closings of two days, and the month's",
    together(closing("03-05", 300), closing("03-06", 200)),
    closing("03-31", 500),
    income,
  ],
  [
    "a till's closing with cash, and the statement of its card reader",
    closing("03-30", 500, { settlement_channel: "company_cash_530", paid_in_cash: 240 }),
    takings("SumUp 03", "03-31", 300),
    "411 360, 44571 -100, 530 240, 707 -500",
  ],
  [
    "what a till counts on account, and the customer's invoice",
    closing("03-12", 500, { paid_later: 600 }),
    sale({ date_facture: "03-31" }),
    income,
  ],
  [
    "invoices that were paid by card, and the card reader's statement",
    together(
      sale({ numero_facture: "B-1", montants: taxed(300) }),
      sale({ numero_facture: "B-2", montants: taxed(200) }),
    ),
    takings("SumUp 03", "03-31", 500),
    income,
  ],
  [
    "an invoice that was paid by card, and a card service's export of all sales",
    sale({ description: "Abonnement, payé par carte" }),
    takings("SumUp 03", "03-31", 1250),
    "411 1500, 44571 -250, 707 -1250",
  ],
  [
    "what was paid at the desk, and its invoice",
    closing("03-12", 500, { paid_by_card: 600, settlement_channel: "bank" }),
    sale({ description: "Abonnement, payé par carte le 12/03" }),
    income,
  ],
  [
    "members' debits on a till's closing, and the statement of who collected them",
    closing("03-05", 550, { paid_by_card: 60, settlement_channel: "bank" }),
    takings("Prélèvements 03", "03-31", 475),
    "411 630, 44571 -105, 707 -525",
  ],
  [
    "a payout that was billed, and the till's closing",
    billedPayout,
    closing("03-31", 500),
    "411 81.6, 44571 -100, 512 518.4, 707 -500",
    toClosing,
  ],
  [
    "a deposit, and the invoice that takes it off",
    deposit({ numero_facture: "AC-1", montants: taxed(100) }),
    sale({ date_facture: "04-20" }),
    "411 600, 44571 -80, 4458 -20, 707 -500",
  ],
  [
    "a deposit above the price, and the invoice",
    paidAhead({ numero_facture: "AC-1" }),
    bill({ date_facture: "04-20", montants: taxed(400) }),
    "401 -480, 44566 -20, 4458 100, 607 400",
  ],
  [
    "a tax notice, and its reminder",
    notice("CFE", 312, { reference_avis: "25 069 4471" }),
    notice("CFE", 312, { reference_avis: "250694471", date_emission: "05-10" }),
    "447 -312, 63511 312",
  ],
  [
    "a payslip twice",
    payslip("03-31"),
    payslip("03-31"),
    "421 -1500, 431 -1240, 4421 -60, 641 2000, 645 800",
  ],
  [
    "a rent that was paid, and its invoice",
    paid(-600, "loyer"),
    bill(rent),
    "44566 100, 512 -600, 6132 500",
  ],
  ["a payment without receipt, and the receipt", lost, receipt(), "44566 100, 512 -600, 607 500"],
  [
    "a tax that was paid, and its notice",
    paid(-312, "prelevement_obligatoire"),
    notice("CFE", 312),
    "512 -312, 63511 312",
  ],
  [
    "a fine that was paid, and its notice",
    paid(-90, "amende"),
    notice("Amende", 90),
    "512 -90, 6582 90",
  ],
  [
    "a manager's pay, and the payslip",
    paid(-1500, "remuneration_gerant"),
    payslip("03-31"),
    "431 -1240, 4421 -60, 512 -1500, 641 2000, 645 800",
  ],
  [
    "money back from an insurer, and its credit note",
    paid(600, "assurance"),
    credit({ accounting_category: "assurance", montants: untaxed(600) }),
    "512 600, 616 -600",
  ],
  [
    "a sold van that was paid, and its invoice",
    paid(600, "vente_immobilisation"),
    sale({ accounting_category: "vente_immobilisation" }),
    "44571 -100, 512 600, 757 -500",
  ],
  [
    "an invoice to come, and the invoice",
    entry("charge_a_payer", "607 500", "44586 100", "408 -600"),
    bill({ date_facture: "12-28" }),
    purchase,
  ],
  [
    "a sale still to be billed, and its invoice",
    entry("produit_a_recevoir", "418 600", "44587 -100", "707 -500"),
    sale({ date_facture: "12-28" }),
    income,
  ],
  ["kilometres, and fuel of the same car", kilometres, receipt(fuel), "455 -636, 6251 636"],
  [
    "an export of half a month, and the month's statement",
    statement(["03-05", "GARAGE DUPIN", -120], ["03-12", "PAPETERIE", -30]),
    statement(
      ["03-05", "CARTE 05/03 GARAGE DUPIN LYON", -120],
      ["03-12", "CARTE 12/03 PAPETERIE DU PORT", -30],
      ["03-25", "FRAIS", -20],
    ),
    "512 -170, 627 170",
    asCategory("services_bancaires"),
  ],
];

/** They aren't one. */
const apart: readonly (readonly [name: string, one: Telling, other: Telling])[] = [
  [
    "two months of a subscription",
    bill(),
    bill({ numero_facture: "2025-201", date_facture: "04-12" }),
  ],
  ["an invoice, and the next month's receipt", bill(), receipt({ date_frais: "04-12" })],
  [
    "a receipt and an invoice of two shops",
    receipt({ emetteur: "Roux Distribution" }),
    bill({ sender: { nom: "Merle Distribution" } }),
  ],
  [
    "a receipt and an invoice of two hotels of one brand",
    receipt({ emetteur: "Nuitel Lyon", registration_number: "732829320" }),
    bill({ sender: { nom: "Nuitel Dijon", registration_number: "552100554" } }),
  ],
  ["two invoices of a day", bill(), bill({ numero_facture: "2025-119" })],
  ["two tickets at one price", receipt(), receipt({ date_frais: "03-13" })],
  ["the wages of two months", payslip("03-31"), payslip("04-30")],
  ["two employees", payslip("03-31"), payslip("03-31", "Inès Marchand")],
  [
    "a rent that was paid, and the next one's invoice",
    paid(-600, "loyer"),
    bill({ ...rent, date_facture: "04-12" }),
  ],
  [
    "a tax of two years",
    notice("CFE", 312, { reference_avis: "24" }),
    notice("CFE", 312, { reference_avis: "25", date_emission: "11-10" }),
  ],
  [
    "an invoice to come, and one of another price",
    entry("charge_a_payer", "607 900", "408 -900"),
    bill({ date_facture: "12-28" }),
  ],
  ["two closings of a till", closing("03-12", 500), closing("03-13", 500)],
  [
    "a till's closing, and that of a web shop",
    closing("03-31", 500),
    takings("Boutique 03", "03-31", 300),
  ],
];

type Company = Awaited<ReturnType<typeof openTwiceTold>>;

/** Vitest plays five tests at a time, each in a company of its own. */
const free: Company[] = [];
/**
 * Holds every company that was opened, also while a test has it and `free` doesn't. Closing goes
 * by this list, so none is missed because it was not given back.
 */
const opened: Company[] = [];
/**
 * Registers the company before handing it out, which covers those opened later by `inCompany` as
 * well as the first five.
 */
async function open(): Promise<Company> {
  const company = await openTwiceTold();
  opened.push(company);
  return company;
}
beforeAll(async () => {
  free.push(...(await Promise.all(Array.from({ length: 5 }, open))));
});
afterAll(() => Promise.all(opened.map(({ close }) => close())));

/**
 * Takes a company out of the pool for the length of one play, so that two concurrent tests never
 * write to the same books. If five are out and another test starts, a sixth is opened and joins
 * the pool afterwards.
 */
async function inCompany<Found>(play: (company: Company) => Promise<Found>): Promise<Found> {
  // A test that ran out of time goes on in the company that it had.
  const company = free.pop() ?? (await open());
  // `finally` returns the company after a failure too, and only once the play has settled. A play
  // that outlives its test therefore keeps its company to itself until it really ends.
  return play(company).finally(() => free.push(company));
}

// The name fills "%s" and is ignored in the body. Comparing the whole list with an empty one makes
// a failure print the differences themselves.
test.concurrent.each<Row>([...rows])("%s", async (_, one, other, once, explain) => {
  const differences = await inCompany((company) =>
    company.differences({ one, other, once, explain }),
  );
  expect(differences).toEqual([]);
});

// These pairs need no expected accounts: the test asks only whether the two tellings leave a
// doubt, for instance about two tickets of one price a day apart.
test.concurrent.each(apart)("nobody asks about %s", async (_, one, other) => {
  expect(await inCompany((company) => company.doubts(one, other))).toEqual([]);
});
