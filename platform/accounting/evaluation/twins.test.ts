/*
 * Checks that a purchase, tax, payslip, till closing or bank movement told by two papers counts
 * once, and that the user's answer about it holds. The tests bring papers as already extracted
 * data, read the codes of the questions that are open, answer them, and then look at stages,
 * entries or remaining movements. Bills, receipts and the like come first, bank statements after
 * them, and a till's closing last. All the tests work in the same books, so the order in which
 * papers arrive matters, both within a test and from one to the next.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";
import { taxed } from "../testing/monthly-papers";

/**
 * Opened once for the whole file and not emptied between tests. A new test needs a sum, a day or a
 * number that no earlier one has used nearby, or its papers may be taken for doubles of those.
 */
let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
});
afterAll(() => desk.books.close());

/**
 * Keeps the order in which the questions are given. A test that compares the codes with toEqual
 * also demands that no other question is open; one that uses toContain leaves room for others.
 */
const codesOf = async (id: string) => (await desk.questionsOf(id)).map(({ code }) => code);

/**
 * An amount without VAT. Where VAT matters the tests use taxed, which takes the sum before tax:
 * taxed(22) makes 26.40 at 20 percent.
 */
const untaxed = (ttc: number) => ({ montants: { ttc, has_taxes: false } });
/**
 * `more` is spread last and so overrides any default, montants included. By default the manager
 * has paid, so such a receipt waits for no bank movement; tests about a card or a transfer set the
 * channel to "bank".
 */
const ticket = (day: string, ttc: number, more: object = {}) => ({
  date_frais: `${desk.year}-${day}`,
  emetteur: "Café de la Gare",
  accounting_category: "postaux",
  settlement_channel: "manager_personal_455",
  ...untaxed(ttc),
  ...more,
});
/**
 * The supplier's name is by default the one that ticket uses, so a bill and a receipt are tied by
 * name unless a test changes it. No channel of payment is given, which is why many tests call
 * skipPayment before they approve a bill.
 */
const bill = (day: string, ttc: number, numero_facture: string, nom = "Café de la Gare") => ({
  numero_facture,
  date_facture: `${desk.year}-${day}`,
  accounting_category: "postaux",
  sender: { nom },
  receiver: { nom: "Atelier Lumen" },
  ...untaxed(ttc),
});
/**
 * Here the company itself is the sender. The sum is the same for each closing, 450 before tax, so
 * that only the day and the number can tell two of them apart.
 */
const closing = (day: string, numero_facture: string) => ({
  numero_facture,
  date_facture: `${desk.year}-${day}`,
  description: "Clôture de caisse",
  accounting_category: "vente_marchandises",
  settlement_channel: "bank",
  montants: taxed(450),
  sender: { nom: "Atelier Lumen" },
  receiver: { nom: "Clients de passage" },
});
/**
 * Another name than the bill's "Durand SAS", so that only the registration number can tie the two
 * papers together.
 */
const shop = { emetteur: "Au Bon Papier" };
/**
 * Only the period and the net pay vary. The gross stays at 2000 whatever net is passed, so the
 * figures of one payslip needn't add up.
 */
const payslip = (day: string, net: number) => ({
  periode: `${desk.year}-${day}`,
  employe: "Léo Roux",
  salaire_brut: 2000,
  cotisations_patronales: 800,
  prelevement_source: 0,
  net_a_payer: net,
});
/**
 * The day is fixed, so two notices differ by their amount unless a test overrides more. Later
 * tests pass amounts of their own to keep clear of the default 315.
 */
const notice = (montant_a_payer = 315) => ({
  type_impot: "CFE",
  date_emission: `${desk.year}-02-10`,
  montant_a_payer,
});

/**
 * A function and not an object, because the rows of a test table are built while the file loads,
 * when beforeAll hasn't yet set `desk`, and the papers need its year.
 */
type Data = () => object;
// Each row gives a title, the two papers in order of arrival, and whether a doubt is expected.
// Some pairs agree only after a calculation. The invoice of taxed(22) comes to the 26.40 of its
// card slip. The two papers of 120 dollars make 108 and 103.20 euros at their own rates, so they
// must be compared in dollars. And "732 829 320 00074" begins, once its spaces are gone, with the
// nine digits on the bill.
test.each<[string, [string, Data], [string, Data], boolean]>([
  [
    "a receipt without number, photographed twice",
    ["FRAIS", () => ticket("03-01", 12)],
    ["FRAIS", () => ticket("03-01", 12)],
    true,
  ],
  [
    "the same coffee on another day",
    ["FRAIS", () => ticket("03-02", 13)],
    ["FRAIS", () => ticket("03-03", 13)],
    false,
  ],
  [
    "a receipt with the till's own number, and the invoice of a week later",
    ["FRAIS", () => ticket("03-04", 14, { numero_ticket: "0077" })],
    ["FACTURE_FOURNISSEUR", () => bill("03-11", 14, "F-77")],
    true,
  ],
  [
    "the bill of a subscription, and the receipt of its next month",
    ["FACTURE_FOURNISSEUR", () => bill("04-04", 18, "F-81")],
    ["FRAIS", () => ticket("05-04", 18)],
    false,
  ],
  [
    "an invoice that was due after two months, and the slip of the card that paid it",
    ["FACTURE_FOURNISSEUR", () => ({ ...bill("03-04", 0, "F-83"), montants: taxed(22) })],
    ["FRAIS", () => ticket("05-10", 26.4)],
    true,
  ],
  [
    "two tickets of one day, told apart by their numbers",
    ["FRAIS", () => ticket("03-12", 19, { numero_ticket: "0078" })],
    ["FRAIS", () => ticket("03-12", 19, { numero_ticket: "0079" })],
    false,
  ],
  [
    "one number under the name of the shop and that of its company",
    ["FACTURE_FOURNISSEUR", () => bill("03-13", 20, "2026-118", "Gare Distribution")],
    ["FRAIS", () => ticket("03-13", 20, { numero_ticket: "Facture 2026-118" })],
    true,
  ],
  [
    "a receipt and its invoice in dollars, each read with another rate",
    ["FRAIS", () => ticket("03-15", 120, { devise: "USD", booking_rate: 0.9 })],
    [
      "FACTURE_FOURNISSEUR",
      () => ({ ...bill("03-15", 120, "INV-7"), devise: "USD", booking_rate: 0.86 }),
    ],
    true,
  ],
  [
    "a number written in two ways",
    ["FACTURE_FOURNISSEUR", () => bill("03-05", 15, "F-78")],
    ["FACTURE_FOURNISSEUR", () => bill("03-06", 15, "f 78")],
    true,
  ],
  [
    "two bills of one day, told apart by their numbers",
    ["FACTURE_FOURNISSEUR", () => bill("03-07", 16, "F-79")],
    ["FACTURE_FOURNISSEUR", () => bill("03-07", 16, "F-80")],
    false,
  ],
  [
    "a quote that was read as a bill, and its bill",
    ["FACTURE_FOURNISSEUR", () => bill("02-02", 23.07, "DEV-2026-014")],
    ["FACTURE_FOURNISSEUR", () => bill("03-20", 23.07, "F-85")],
    true,
  ],
  [
    "a bill, and the quote that it names",
    [
      "FACTURE_FOURNISSEUR",
      () => ({ ...bill("03-21", 24.11, "F-86"), description: "Étagères, votre devis n° 2026-015" }),
    ],
    ["FACTURE_FOURNISSEUR", () => bill("02-03", 24.11, "2026-015")],
    true,
  ],
  [
    "the two halves of one quote",
    [
      "FACTURE_FOURNISSEUR",
      () => ({ ...bill("02-20", 25.13, "F-87"), description: "Première moitié, devis D-16" }),
    ],
    [
      "FACTURE_FOURNISSEUR",
      () => ({ ...bill("03-22", 25.13, "F-88"), description: "Seconde moitié, devis D-16" }),
    ],
    false,
  ],
  [
    "a number read with a word before it",
    ["FACTURE_FOURNISSEUR", () => bill("03-08", 17, "F-118")],
    ["FACTURE_FOURNISSEUR", () => bill("03-08", 17, "N° F-118")],
    true,
  ],
  [
    "a receipt with the name of the shop, and the SIREN of its company",
    [
      "FACTURE_FOURNISSEUR",
      () => ({
        ...bill("03-14", 21, "F-82"),
        sender: { nom: "Durand SAS", registration_number: "732829320" },
      }),
    ],
    ["FRAIS", () => ticket("03-14", 21, { ...shop, registration_number: "732 829 320 00074" })],
    true,
  ],
  [
    "a till's closing, its number read in two ways",
    ["FACTURE_CLIENT", () => closing("05-12", "Z n° 152")],
    ["FACTURE_CLIENT", () => closing("05-12", "Z152")],
    true,
  ],
  [
    "closings of two days with one sum",
    ["FACTURE_CLIENT", () => closing("06-12", "Z 171")],
    ["FACTURE_CLIENT", () => closing("06-13", "Z 172")],
    false,
  ],
  [
    "two payslips of a month",
    ["BULLETIN_PAIE", () => payslip("04-30", 1560)],
    ["BULLETIN_PAIE", () => payslip("04-30", 1561)],
    true,
  ],
  [
    "the notice of a fine, and its receipt",
    ["AVIS_FISCAL", () => ({ ...notice(90), type_impot: "Amende" })],
    [
      "FRAIS",
      () => ticket("03-01", 90, { emetteur: "Amendes.gouv", accounting_category: "amende" }),
    ],
    true,
  ],
  [
    "the receipt of a fine, and its notice",
    ["FRAIS", () => ticket("02-08", 135, { accounting_category: "amende" })],
    ["AVIS_FISCAL", () => ({ ...notice(135), type_impot: "Avis de contravention" })],
    true,
  ],
  [
    "a tax, and a fine of the same amount",
    ["AVIS_FISCAL", () => notice(68)],
    ["FRAIS", () => ticket("02-11", 68, { accounting_category: "amende" })],
    false,
  ],
  ["a tax notice", ["AVIS_FISCAL", () => notice()], ["AVIS_FISCAL", () => notice()], true],
  [
    "the reminder of a tax, with a penalty",
    ["AVIS_FISCAL", () => ({ ...notice(320), reference_avis: "26 69 0118" })],
    [
      "AVIS_FISCAL",
      () => ({ ...notice(352), reference_avis: "26690118", date_emission: `${desk.year}-04-10` }),
    ],
    true,
  ],
])("%s", async (_, [nature, data], [secondNature, secondData], suspect) => {
  // The first paper must be fully brought in before the second one arrives, since the doubt
  // depends on what is already there.
  const first = await desk.bring(nature, data());
  const second = await desk.bring(secondNature, secondData());
  // An invoice proves more than a receipt: whichever came first, the receipt gives way.
  const asked = nature === "FRAIS" && secondNature !== "FRAIS" ? first : second;
  // Only this one code is looked for, as a bill without a payment may have other questions open
  // beside it.
  expect((await codesOf(asked)).includes("duplicate_suspect")).toBe(suspect);
});

test("the slip of the card that paid an invoice asks nothing while that one is there", async () => {
  // The slip of 36 equals taxed(30), and follows its invoice by more than six weeks. Paid by the
  // bank, it is a mere proof of payment for that invoice.
  const slip = { ...ticket("08-20", 36), settlement_channel: "bank" };
  const paid = await desk.bring("FRAIS", slip);
  const invoice = await desk.bring("FACTURE_FOURNISSEUR", {
    ...bill("07-05", 0, "F-84"),
    montants: taxed(30),
  });
  // Nobody has answered anything here: the slip is put aside by itself, without a question.
  expect([await desk.stageOf(paid), await codesOf(paid)]).toEqual(["rejected", []]);
  // Deleting the invoice must bring the slip back to life, or the purchase would be in the books
  // no more.
  await desk.books.done("entity_action", {
    entity: "document",
    action: "DELETE",
    params: { id: invoice },
  });
  expect(await codesOf(paid)).toContain("accounting_validation_pending");
});

test("the bill of a free month and its receipt come to rest", async () => {
  // Both papers come to zero. The setting is otherwise that of the test above, a bill and a
  // receipt paid by the bank, but here the receipt must not be rejected.
  await desk.bring("FACTURE_FOURNISSEUR", { ...bill("08-02", 0, "H-0"), montants: taxed(0) });
  const receipt = await desk.bring("FRAIS", ticket("08-02", 0, { settlement_channel: "bank" }));
  expect(await desk.stageOf(receipt)).not.toBe("rejected");
});

// Each row gives the month and the order of reading, with the list last or in the middle. Each
// month is used once in this table, so the three runs don't add up each other's bills.
test.each([
  ["after its bills", "06", ["M-1", "M-2", "list"]],
  ["between them", "08", ["N-1", "list", "N-2"]],
  ["after the tickets of its card", "07", ["ticket 1", "ticket 2", "list"]],
])("a supplier's list of what it billed, read %s, is no bill", async (_, month, order) => {
  const prices: Record<string, number> = {
    "M-1": 633,
    "M-2": 480,
    "N-1": 634,
    "N-2": 481,
    "ticket 1": 635,
    "ticket 2": 482,
  };
  // "list" has no price and adds 0, so this is the sum of the others: 633 + 480 = 1113 in the
  // first row, 634 + 481 = 1115 in the second.
  const total = order.reduce((sum, name) => sum + (prices[name] ?? 0), 0);
  const ids = new Map<string, string>();
  for (const [index, name] of order.entries()) {
    // The list itself falls back to the total. Its date is the 7th wherever it stands in the
    // order, while the papers it sums up are dated by their position, from the 1st to the 3rd. The
    // order of reading thus varies without the list ever being older than its bills.
    const price = prices[name] ?? total;
    const day = prices[name] ? `${month}-0${index + 1}` : `${month}-07`;
    const isTicket = name.startsWith("ticket");
    // The total is part of the number, so that "list 1113" and "list 1115" aren't two copies of
    // one bill.
    const data = isTicket ? ticket(day, price) : bill(day, price, `${name} ${total}`);
    ids.set(name, await desk.bring(isTicket ? "FRAIS" : "FACTURE_FOURNISSEUR", data));
  }
  const list = ids.get("list") ?? "";
  // The list must ask this question alone. A doubt about a double, or a missing payment, would
  // mean that it was also treated as a bill.
  expect(await codesOf(list)).toEqual(["bills_listed"]);
  // Dated the 2nd, within the days that the list covers, but with a sum that isn't part of its
  // total.
  const later = (price: number) =>
    desk.bring("FACTURE_FOURNISSEUR", bill(`${month}-02`, price, `Later ${price} ${total}`));
  // What came since is on no list, but doesn't make it a bill.
  await later(17);
  expect(await codesOf(list)).toEqual(["bills_listed"]);
  await answer(list, "bills_listed", "reject");
  // One more bill after the answer has the list judged again, and it must remain put aside even
  // when everything is approved.
  await later(18);
  await desk.approveAll();
  expect(await desk.stageOf(list)).toBe("rejected");
});

test.each([["bank"], ["manager_personal_455"]])(
  "a card's slip that was approved before its bill came gives way to it, paid by %s",
  async (settlement_channel) => {
    // The two runs need sums of their own, as they share the day and the supplier. The sum also
    // serves below to tell which run this is.
    const paid = settlement_channel === "bank" ? 71 : 72;
    const slip = await desk.bring("FRAIS", ticket("06-14", paid, { settlement_channel }));
    // Only the slip paid by the bank has a movement on a statement. It is matched with the slip
    // before the approval, so the payment is already tied to the paper that will give way.
    if (paid === 71) {
      const { txn_id } = await desk.movement("06", -paid);
      const items = [{ role: "PAYMENT", amount_eur: paid, document_id: slip }];
      const group = { txn_id, items, justification: "Relevé" };
      await desk.done("reconciliation_action", "CREATE_GROUP", group);
    }
    await desk.approveAll();
    // The bill tells what the slip couldn't: the VAT, and another category. Its sum before tax is
    // worked out backwards, 72 / 1.2 = 60.
    const document_id = await desk.bring("FACTURE_FOURNISSEUR", {
      ...bill("06-12", paid, `C-${paid}`),
      accounting_category: "petit_materiel",
      montants: {
        ttc: paid,
        has_taxes: true,
        detail_ht: [{ montant_ht: paid / 1.2, taux_tva: "20.00" }],
      },
    });
    // The first choice offered is taken, whatever its value, so the test also depends on the
    // likelier answer standing first.
    const [asked] = await desk.questionsOf(document_id);
    const action = asked?.resolution_schema?.choices?.[0]?.value;
    // This local name hides the helper `answer` for the rest of the callback, hence the direct
    // call below.
    const answer = { document_id, code: "duplicate_suspect", resolution: { action } };
    await desk.done("document_action", "RESOLVE_BLOCKING", answer);
    await desk.approveAll();
    expect(await desk.stageOf(slip)).toBe("reversed");
    // The slip's entry is reversed and the bill's own one carries the deductible VAT.
    expect((await desk.entriesOf(document_id))[0]?.lines?.[1]).toMatch("44566");
    // Nothing may be left to pay: the payment made for the slip must have passed to the bill,
    // through the bank as well as through the manager's account.
    const left = "SELECT left_to_pay FROM v_open_doc_balance WHERE id = $1";
    expect(await desk.books.rows(left, [document_id])).toEqual([{ left_to_pay: 0 }]);
  },
);

test.each(["waits", "was approved"])(
  "a quote that %s as if it were a bill gives way to its bill, with its VAT",
  async (state) => {
    // Two prices, so that the VAT of one run, 800, isn't mixed up with the 820 of the other in the
    // query below.
    const price = state === "waits" ? 4000 : 4100;
    const goods = (day: string, number: string) => ({
      ...bill(day, 0, number),
      accounting_category: "achat_marchandises",
      montants: taxed(price),
    });
    const quote = await desk.bring("FACTURE_FOURNISSEUR", goods("04-02", `DE-${price}`));
    // A bill without a known payment needs skipPayment before it can be approved. In the other run
    // the quote has no entry yet when its bill arrives.
    if (state === "was approved") {
      await desk.skipPayment(quote);
      await desk.approve(quote);
    }
    const invoice = await desk.bring("FACTURE_FOURNISSEUR", goods("04-20", `F-${price}`));
    const [asked] = await desk.questionsOf(invoice);
    expect(asked?.description).toMatch("Est-ce celui de cette facture");
    await answer(invoice, "duplicate_suspect", asked?.resolution_schema?.choices?.[0]?.value ?? "");
    await desk.skipPayment(invoice);
    await desk.approveAll();
    // Adds up the VAT lines of exactly this amount over all entries. An approved quote deducts
    // 800, its reversal takes 800 back and the bill deducts 800, which leaves 800; the quote that
    // only waited adds nothing. A result of 1600 would mean that the VAT was deducted twice.
    const deducted = await desk.books.rows(
      `SELECT sum(debit - credit) AS vat FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
       WHERE account_code LIKE '44566%' AND debit + credit = $1`,
      [price / 5],
    );
    expect(deducted).toEqual([{ vat: price / 5 }]);
    expect(await desk.stageOf(invoice)).toBe("done");
  },
);

test("a list that was approved before its bills came is taken back, and its payment pays them", async () => {
  // One cent above its two bills, 635 + 485 = 1120, so the list must be recognised although the
  // sums don't agree exactly.
  const list = await desk.bring("FACTURE_FOURNISSEUR", bill("10-07", 1120.01, "L-1120"));
  const { txn_id } = await desk.movement("10", -1120.01, "FR7610107001011234567890129");
  const lignes = [{ type: "TXN", txn_id, amount: 1120.01 }];
  await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: list, lignes });
  await desk.approveAll();
  // The two are awaited one after the other, so the second bill completes the sum and is the one
  // that asks.
  const bills = [
    await desk.bring("FACTURE_FOURNISSEUR", bill("10-01", 635, "O-1")),
    await desk.bring("FACTURE_FOURNISSEUR", bill("10-02", 485, "O-2")),
  ];
  // One of them asks for both.
  await desk.skipPayment(bills[0] ?? "");
  // One question is enough for both bills. If the first asked as well, the user would have to take
  // the same list back twice.
  expect(await codesOf(bills[0] ?? "")).not.toContain("list_booked");
  expect(await codesOf(bills[1] ?? "")).toEqual(["list_booked"]);
  await answer(bills[1] ?? "", "list_booked", "reverse_list");
  await desk.approveAll();
  expect(await desk.stageOf(list)).toBe("reversed");
  // Gathers the entries of the three papers, of the bank movement and of any reversal of them.
  // Accounts that come to zero are left out, so the list's booking and its reversal cancel each
  // other and only the lasting effect is compared.
  const booked = await desk.books.rows(
    `SELECT account_code AS account, sum(debit - credit) AS amount
     FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
     LEFT JOIN bank_transaction txn ON txn.id = source_txn_id
     WHERE source_doc_id = ANY ($1) OR txn.id = $2 OR reversal_of_header_id IN (
       SELECT id FROM journal_entry_header WHERE source_doc_id = ANY ($1))
     GROUP BY account_code HAVING sum(debit - credit) <> 0 ORDER BY account_code`,
    [[list, ...bills], txn_id],
  );
  // The bank paid 1120.01, the bills explain 1120, and the cent that remains goes to an account of
  // its own. The three lines add up to zero.
  expect(booked).toEqual([
    { account: "512", amount: -1120.01 },
    { account: "626", amount: 1120 },
    { account: "658", amount: 0.01 },
  ]);
  // No bill may stay open: the payment was made for the list, and has to be shared out between the
  // two.
  const open = await desk.books.rows(
    "SELECT id FROM v_open_doc_balance WHERE id = ANY ($1) AND open_balance_eur <> 0",
    [bills],
  );
  expect(open).toEqual([]);
});

test("a first piece that was misread, once corrected, leaves no doubt about the second", async () => {
  // Each row alters one thing on which the doubt rested: the number, the sum, the supplier, the
  // day or the employee. `copy` is 0 for the first paper and 1 for the second, and only the
  // payslips use it: nets of 46 and 47 still count as doubles, because the person and the month
  // agree.
  const corrections: readonly (readonly [string, (ttc: number, copy: number) => object, object])[] =
    [
      ["FACTURE_FOURNISSEUR", (ttc) => bill("09-04", ttc, "G-1"), { numero_facture: "G-7" }],
      ["FACTURE_FOURNISSEUR", (ttc) => bill("09-05", ttc, "G-2"), untaxed(901)],
      ["FACTURE_FOURNISSEUR", (ttc) => bill("09-06", ttc, "G-3"), { sender: { nom: "Le Phare" } }],
      ["FRAIS", (ttc) => ticket("09-07", ttc), { date_frais: `${desk.year}-10-07` }],
      ["FRAIS", (ttc) => ticket("09-08", ttc), untaxed(902)],
      ["FRAIS", (ttc) => ticket("09-09", ttc), { emetteur: "Le Phare" }],
      ["BULLETIN_PAIE", (ttc, copy) => payslip("11-30", ttc + copy), { employe: "Léa Roux" }],
    ];
  for (const [index, [nature, data, correction]] of corrections.entries()) {
    const first = await desk.bring(nature, data(40 + index, 0));
    const second = await desk.bring(nature, data(40 + index, 1));
    expect(await codesOf(second)).toEqual(["duplicate_suspect"]);
    // Only the first paper is corrected. The second one isn't touched, yet its question has to go,
    // so the change must reach the papers that were compared with it.
    await desk.correct(first, correction);
    expect(await codesOf(second)).not.toContain("duplicate_suspect");
  }
});

test("a double that was booked, then taken back and read again can still be put aside", async () => {
  const data = () => ticket("12-01", 77);
  await desk.bring("FRAIS", data());
  const double = await desk.bring("FRAIS", data());
  // Keeping the double is what allows it to be approved, and so to have entries that can be
  // reversed.
  await answer(double, "duplicate_suspect", "keep");
  await desk.approve(double);
  const reversal = { document_id: double, date_piece: `${desk.year}-12-02` };
  await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", reversal);
  await desk.approveAll();
  const reading = { document_id: double, nature: "FRAIS", extract_json: data() };
  // A new reading with the same data puts the paper back in question. Neither the earlier "keep"
  // nor the reversed entries may stand in the way of "reject".
  await desk.done("document_action", "ANNOTATE", reading, "LLM");
  await answer(double, "duplicate_suspect", "reject");
  expect(await desk.stageOf(double)).toBe("rejected");
});

// Each row gives the right data, then a misreading that differs in the day, the month or the sum,
// far enough for no doubt to arise at first.
test.each<[string, Data, Data]>([
  ["FRAIS", () => ticket("05-02", 61), () => ticket("05-03", 61)],
  ["FACTURE_FOURNISSEUR", () => bill("05-04", 62, "H-1"), () => bill("05-04", 620, "H-7")],
  ["BULLETIN_PAIE", () => payslip("05-31", 1563), () => payslip("06-30", 1563)],
  ["AVIS_FISCAL", () => notice(64), () => notice(640)],
])(
  "%s: what is put right after its double was approved asks for both",
  async (nature, data, misread) => {
    const first = await desk.bring(nature, misread());
    const second = await desk.bring(nature, data());
    // Only some kinds of paper ask for a payment, and that question has to be settled before the
    // approval.
    if ((await codesOf(second)).includes("no_match")) await desk.skipPayment(second);
    await desk.approve(second);
    // The correction makes the first paper equal to the second. As the second is already approved,
    // the question must come up on the one that still waits.
    await desk.correct(first, data());
    expect(await codesOf(first)).toEqual(["duplicate_suspect"]);
  },
);

test("a receipt that is put aside tells how its invoice was paid, and the purchase counts once", async () => {
  // Approved without any payment, so how it was paid is known only from the receipt that comes
  // later.
  const invoice = await desk.bring("FACTURE_FOURNISSEUR", bill("05-08", 65, "H-2"));
  await desk.skipPayment(invoice);
  await desk.approve(invoice);
  const receipt = await desk.bring("FRAIS", ticket("05-07", 65, { numero_ticket: "0412" }));
  await answer(receipt, "duplicate_suspect", "reject");
  await desk.approveAll();
  // The two days cover both papers, and `debit + credit = 65` catches a line on either side.
  // Accounts that come to zero drop out: what remains is one expense of 65 and the same sum owed
  // to the manager, whose channel the receipt gave.
  const booked = await desk.books.rows(
    `SELECT account_code AS account, sum(debit - credit) AS amount
     FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
     WHERE entry_date BETWEEN $1 AND $2 AND debit + credit = 65
     GROUP BY account_code HAVING sum(debit - credit) <> 0 ORDER BY account_code`,
    [`${desk.year}-05-07`, `${desk.year}-05-08`],
  );
  expect(booked).toEqual([
    { account: "455", amount: -65 },
    { account: "626", amount: 65 },
  ]);
});

test("who says that the bank paid a receipt which was put aside says so of its invoice", async () => {
  const invoice = await desk.bring("FACTURE_FOURNISSEUR", bill("06-18", 73, "H-3"));
  const receipt = await desk.bring("FRAIS", ticket("06-17", 73));
  await answer(receipt, "duplicate_suspect", "reject");
  // Only the approval is awaited: the receipt, though put aside, has already told that the manager
  // paid.
  expect(await codesOf(invoice)).toEqual(["accounting_validation_pending"]);
  // The correction is made on the rejected receipt, not on the invoice. The receipt stays
  // rejected, but its new channel passes to the invoice, which now looks for a movement at the
  // bank.
  await desk.correct(receipt, { settlement_channel: "bank" });
  expect(await desk.stageOf(receipt)).toBe("rejected");
  expect(await codesOf(invoice)).toContain("no_match");
});

// In the second row the statement is approved before the receipt gives way, so the payment has to
// change hands even after it was booked.
test.each([
  ["waits", "03", 67],
  ["was approved", "04", 68],
])(
  "a receipt's payment that %s is that of the invoice which takes its place",
  async (state, month, sum) => {
    const paper = { ...ticket(`${month}-12`, sum), settlement_channel: "bank" };
    const receipt = await desk.bring("FRAIS", paper);
    const { statement, txn_id } = await desk.movement(month, -sum);
    const lignes = [{ type: "TXN", txn_id, amount: sum }];
    await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: receipt, lignes });
    if (state === "was approved") await desk.approve(statement);
    const invoice = await desk.bring("FACTURE_FOURNISSEUR", bill(`${month}-12`, sum, `P-${month}`));
    await answer(receipt, "duplicate_suspect", "reject");
    // Looks up from the movement what it pays. Exactly one row is expected, so the match must be
    // moved to the invoice and not copied beside that of the receipt.
    const paid = `SELECT doc_id FROM reconciliation_item JOIN reconciliation_group recon ON recon.id = group_id
    WHERE txn_id = $1`;
    expect(await desk.books.rows(paid, [txn_id])).toEqual([{ doc_id: invoice }]);
    expect(await codesOf(invoice)).not.toContain("no_match");
  },
);

test("who kept both pieces isn't asked again by the first one once the second is approved", async () => {
  const first = await desk.bring("FRAIS", ticket("05-06", 63));
  const second = await desk.bring("FRAIS", ticket("05-06", 63));
  await answer(second, "duplicate_suspect", "keep");
  await desk.approve(second);
  // The description has no part in the comparison. Changing it only has the first receipt judged
  // again, and the "keep" that was given on the second must hold for it too.
  await desk.correct(first, { description: "Cafés" });
  expect(await codesOf(first)).not.toContain("duplicate_suspect");
});

test("a receipt that isn't the nearest invoice's is compared with the next one", async () => {
  // The receipt of the 12th is three days from the first bill and four from the second, so the
  // first is proposed before the other.
  const bills = [
    await desk.bring("FACTURE_FOURNISSEUR", bill("02-09", 69, "S-1")),
    await desk.bring("FACTURE_FOURNISSEUR", bill("02-16", 69, "S-2")),
  ];
  const receipt = await desk.bring("FRAIS", ticket("02-12", 69));
  const asked = async () => (await desk.questionsOf(receipt))[0]?.details?.context;
  expect(await asked()).toEqual({ other_document_id: bills[0] });
  await answer(receipt, "duplicate_suspect", "keep");
  // "Keep" settles the doubt about one bill only, and the same question then comes back with the
  // next one as its other document.
  expect(await asked()).toEqual({ other_document_id: bills[1] });
  await answer(receipt, "duplicate_suspect", "reject");
  // Its answers hold whatever else changes.
  for (const id of bills) await desk.correct(id, { description: "Cafés" });
  expect(await desk.stageOf(receipt)).toBe("rejected");
});

test("the reminder of a list that was put aside asks about the tickets that count for it", async () => {
  // The two tickets make 410 + 305 = 715, the sum of the list that follows.
  const tickets = [
    await desk.bring("FRAIS", ticket("01-05", 410)),
    await desk.bring("FRAIS", ticket("01-12", 305)),
  ];
  const list = await desk.bring("FACTURE_FOURNISSEUR", bill("01-31", 715, "T-1"));
  await answer(list, "bills_listed", "reject");
  // Same number and sum as the list, which counts no more. The reminder has to name the tickets
  // that took its place, for the user to judge what is really in the books.
  const reminder = await desk.bring("FACTURE_FOURNISSEUR", bill("04-02", 715, "T-1"));
  const [asked] = await desk.questionsOf(reminder);
  expect(asked?.about).toEqual(expect.arrayContaining(tickets));
  expect(asked?.description).toContain("a déjà été écartée comme doublon");
  await answer(reminder, "duplicate_suspect", "reject");
  // A change to one of the tickets has the reminder judged again. The answer must survive that.
  await desk.correct(tickets[0] ?? "", { description: "Cafés" });
  expect(await desk.stageOf(reminder)).toBe("rejected");
});

test("three papers of one purchase count once, and each answer holds", async () => {
  // The receipt is one day from the invoice and a month from the reminder, while invoice and
  // reminder share a number. The reminder is read before the invoice, so the invoice is the one
  // that has to ask.
  const receipt = await desk.bring("FRAIS", ticket("03-25", 72));
  const reminder = await desk.bring("FACTURE_FOURNISSEUR", bill("04-26", 72, "T-2"));
  const invoice = await desk.bring("FACTURE_FOURNISSEUR", bill("03-26", 72, "T-2"));
  await answer(receipt, "duplicate_suspect", "reject");
  await answer(invoice, "duplicate_suspect", "reject");
  // Its invoice counts no more: it asks about the one that counts for it.
  await answer(receipt, "duplicate_suspect", "reject");
  // stageOf is handed over without its object and also receives the index from map, so this form
  // works only as long as it needs neither `this` nor an optional second argument. The reminder
  // alone is posted: one paper of the three must remain.
  const stages = await Promise.all([receipt, reminder, invoice].map(desk.stageOf));
  expect(stages).toEqual(["rejected", "posted", "rejected"]);
});

test("who bought the same several times in a day says so once", async () => {
  // Runs twice, once for each letter; the letters themselves aren't used.
  for (const _ of "ab") await desk.bring("FRAIS", ticket("02-20", 71));
  // The ids weren't kept, so the receipt that asks is found by its sum and by the question stored
  // with it.
  const [second] = await desk.books.rows<{ id: string }>(
    `SELECT id FROM document WHERE amount = 71 AND blocking_reasons @> '[{"code": "duplicate_suspect"}]'`,
  );
  await answer(second?.id ?? "", "duplicate_suspect", "keep");
  const third = await desk.bring("FRAIS", ticket("02-20", 71));
  // Two like receipts already stand beside the third, yet a single "keep" settles both. With the
  // two numbered bills further up, each one was asked about in turn.
  await answer(third, "duplicate_suspect", "keep");
  expect(await codesOf(third)).not.toContain("duplicate_suspect");
});

test("a copy that was put aside stays there when the purchase itself is taken back", async () => {
  const data = () => ticket("12-04", 78);
  const first = await desk.bring("FRAIS", data());
  const copy = await desk.bring("FRAIS", data());
  await answer(copy, "duplicate_suspect", "reject");
  // The approval comes after the copy was put aside, so the purchase is booked from the first
  // receipt alone.
  await desk.approve(first);
  await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", { document_id: first });
  expect(await desk.stageOf(first)).toBe("reversed");
  // Reversing the purchase is no reason to bring its copy back: the user would have to put the
  // same paper aside again.
  expect(await desk.stageOf(copy)).toBe("rejected");
});

test("a bill that was taken back, and is wanted after all, casts doubt on the one read meanwhile", async () => {
  const first = await desk.bring("FACTURE_FOURNISSEUR", bill("03-20", 27, "F-90"));
  await desk.skipPayment(first);
  await desk.approve(first);
  const reversal = { document_id: first, date_piece: `${desk.year}-12-01` };
  await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", reversal);
  const second = await desk.bring("FACTURE_FOURNISSEUR", bill("03-20", 27, "F-90"));
  // A bill that was taken back counts no more, so the new reading of it stands without a doubt.
  expect(await codesOf(second)).not.toContain("duplicate_suspect");
  // The bill had this sum already. The correction changes no figure, it only makes the bill wanted
  // again, and the doubt then falls on the one that came meanwhile.
  await desk.correct(first, untaxed(27));
  expect(await codesOf(second)).toEqual(["duplicate_suspect"]);
});

/** "05-12 CB GARAGE", or "05-12 CB GARAGE = 59" for another amount than 50. */
const operations = (told: readonly string[]) =>
  told.map((line) => {
    // Cuts off the date and its space, then splits at " = ". "10-09 CB HOTEL = 59" gives the label
    // "CB HOTEL" and 59, while a line without a sum takes 50. Each movement is a debit.
    const [libelle, amount = 50] = line.slice(6).split(" = ");
    const date_operation = `${desk.year}-${line.slice(0, 5)}`;
    return { type: "MOUVEMENT", date_operation, libelle, sens: "DEBIT", montant: Number(amount) };
  });

/**
 * The account is the same for each call, so that any two of these statements may tell the same
 * movements. A test has to keep its days clear of those of the others.
 */
const statement = (...movements: readonly string[]) =>
  desk.bring("RELEVE_BANCAIRE", {
    iban: "FR7630006000011234567890189",
    operations: operations(movements),
  });

/**
 * Declared below tests that use it, which works because their callbacks run only after the whole
 * file has been evaluated.
 */
const answer = (document_id: string, code: string, action: string) =>
  desk.done("document_action", "RESOLVE_BLOCKING", { document_id, code, resolution: { action } });

async function movementsOf(id: string): Promise<string[]> {
  // Reads the rows that still belong to the statement, in the order of its lines. A movement that
  // was dropped is missing here, so the lists compared in the tests show what is left.
  const sql = "SELECT label FROM bank_transaction WHERE document_id = $1 ORDER BY extract_index";
  return (await desk.books.rows<{ label: string }>(sql, [id])).map(({ label }) => label);
}

// Each row gives the movements of the first statement, those of the second, and what the second
// must keep. In the last row the labels differ, and the day and the sum have to carry the match.
test.each<[string, string[], string[], string[]]>([
  [
    "share a day",
    ["05-12 CB GARAGE", "05-31 CB PRESSE"],
    ["05-31 CB PRESSE", "05-31 CB TABAC", "06-04 CB A"],
    ["CB TABAC", "CB A"],
  ],
  [
    "overlap by half a month",
    ["07-05 CB GARAGE", "07-20 CB PRESSE", "07-31 CB TABAC"],
    ["07-20 CB PRESSE", "07-31 CB TABAC", "08-10 CB A"],
    ["CB A"],
  ],
  [
    "begin on one day, in words of their own",
    ["12-05 GARAGE DUPIN", "12-05 PRESSE", "12-19 HOTEL DU PORT"],
    ["12-05 CARTE 04/12 GARAGE DUPIN", "12-05 CARTE PRESSE", "12-19 CARTE HOTEL", "12-28 CB A"],
    ["CB A"],
  ],
])("what two statements tell that %s counts once", async (_, first, second, left) => {
  const bank = async () => {
    const sql = "SELECT bank_balance($1)::int AS amount";
    const [told] = await desk.books.rows<{ amount: number }>(sql, [`${desk.year}-12-31`]);
    return told?.amount ?? 0;
  };
  const older = await statement(...first);
  const before = await bank();
  const newer = await statement(...second);
  expect(await codesOf(newer)).toEqual(["duplicate_movements"]);
  // The balance is right before anyone has answered. Each movement is a debit of 50, so with two
  // new ones it falls by 100, and the repeated ones take nothing off.
  expect(await bank()).toBe(before - 50 * left.length);
  await answer(newer, "duplicate_movements", "drop");
  expect(await movementsOf(newer)).toEqual(left);

  // Once the other one is gone, only this one tells it, though all the rest was approved.
  await explain(newer);
  expect(await desk.stageOf(newer)).toBe("done");
  const removal = { entity: "document", action: "DELETE", params: { id: older } };
  await desk.books.done("entity_action", { ...removal, context: { reason: "Essai" } });
  // The older statement was the only one that still told the shared movements. With it gone they
  // come back on the newer one, in its own words; slice(6) takes the date off each line.
  expect(await movementsOf(newer)).toEqual(second.map((told) => told.slice(6)));
});

/** What nobody has explained yet, or only one of these movements. */
const explain = async (statement: string, only?: string) => {
  // Movements that are already booked are passed over. Without a label, coalesce compares the
  // column with itself and takes all that are open.
  const open = `SELECT id FROM bank_transaction
    WHERE document_id = $1 AND header_id IS NULL AND label = coalesce($2, label)`;
  for (const { id } of await desk.books.rows<{ id: string }>(open, [statement, only])) {
    const params = { txn_id: id, category: "services_bancaires", justification: "Carte" };
    await desk.done("reconciliation_action", "MATCH_DIRECT", params);
  }
  // The statement is approved even when only one movement was explained, so the others may still
  // be open afterwards.
  await desk.approve(statement);
};

test("what an export told is told by the month's statement once the export is taken back", async () => {
  const told = ["02-05 GARAGE", "02-12 PRESSE"];
  const first = await statement(...told);
  await explain(first);
  const month = await statement("02-05 CB GARAGE", "02-12 CB PRESSE", "02-26 CB TABAC");
  // The month's statement loses the two movements that the export has told and booked, and keeps
  // CB TABAC.
  await answer(month, "duplicate_movements", "drop");
  await explain(month);
  expect(await movementsOf(month)).toEqual(["CB TABAC"]);
  const reversal = { document_id: first, date_piece: `${desk.year}-12-02` };
  await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", reversal);
  // Taking the export back frees its two movements, which return to the month's statement at their
  // old places. They have no explanation yet, so the statement asks about them again.
  expect(await movementsOf(month)).toEqual(["CB GARAGE", "CB PRESSE", "CB TABAC"]);
  expect(await codesOf(month)).toEqual(["unreconciled_outflow"]);

  // One is booked before the export is read again after all.
  await explain(month, "CB PRESSE");
  // An empty correction changes no data and only has the export read again. GARAGE, not booked on
  // the month's statement, goes back to the export, while PRESSE is booked there by now and stays.
  await desk.correct(first, {});
  expect(await movementsOf(month)).toEqual(["CB PRESSE", "CB TABAC"]);
  expect(await codesOf(first)).toEqual(["duplicate_movements"]);
  await answer(first, "duplicate_movements", "drop");
  // Each of the three payments is now told once: GARAGE by the export, PRESSE and TABAC by the
  // month's statement.
  expect(await movementsOf(first)).toEqual(["GARAGE"]);
});

test("one of two alike payments that an export told at noon counts once, though the other one was approved", async () => {
  await statement("03-05 PARKING", "03-05 PRESSE");
  // Two parkings on one day with the same sum, of which the export knew one. Doubles must be
  // counted, not just recognised: one is dropped and the other is a payment of its own.
  const day = await statement("03-05 PARKING", "03-05 PARKING", "03-05 PRESSE", "03-05 TABAC");
  await answer(day, "duplicate_movements", "drop");
  expect(await movementsOf(day)).toEqual(["PARKING", "TABAC"]);
  await explain(day);
  // The statement is read again once its own parking is approved. That parking mustn't now be
  // matched with the export's and drop out.
  await desk.correct(day, {});
  expect(await movementsOf(day)).toEqual(["PARKING", "TABAC"]);
  expect(await codesOf(day)).toEqual([]);
});

test("two alike payments of a day that were approved with one export each are both known to the third", async () => {
  // The first export tells one parking. The second tells two and keeps one, so afterwards the pair
  // is spread over two statements.
  const [parking, press] = ["09-15 PARKING = 4.5", "09-15 PRESSE = 3"];
  await explain(await statement(parking, press));
  const day = [parking, parking, press, "09-16 TABAC = 10"];
  const second = await statement(...day);
  await answer(second, "duplicate_movements", "drop");
  await explain(second);
  const third = await statement(...day, "09-17 CAFE = 2");
  await answer(third, "duplicate_movements", "drop");
  // Both parkings are known, one from each export, so the third statement may keep neither.
  // Comparing it with a single earlier statement would leave one too many.
  expect(await movementsOf(third)).toEqual(["CAFE"]);
});

test("a statement that is put right after its double was approved asks about it", async () => {
  const told = ["04-05 GARAGE", "04-12 PRESSE"];
  const misread = await statement("01-05 GARAGE", "01-12 PRESSE");
  const double = await statement(...told);
  await explain(double);
  // The correction moves the misread statement from January to the very days of the approved one.
  // All its movements are then doubles, so the question is about the statement as a whole and not
  // about single movements.
  await desk.correct(misread, { operations: operations(told) });
  expect(await codesOf(misread)).toEqual(["bank_statement_duplicate"]);
  await answer(misread, "bank_statement_duplicate", "reject");
  expect(await desk.stageOf(misread)).toBe("rejected");
  expect(await codesOf(double)).toEqual([]);
});

test("of two statements each asks about what was booked from the other one", async () => {
  const told = ["06-05 GARAGE", "06-12 PRESSE"];
  const misread = await statement("01-06 GARAGE", "01-13 PRESSE");
  const double = await statement(...told);
  // Only GARAGE is booked from this statement. PRESSE remains open, and this difference decides
  // which side keeps what.
  await explain(double, "GARAGE");
  await desk.correct(misread, { operations: operations(told) });
  for (const one of [misread, double]) {
    expect(await codesOf(one)).toEqual(["duplicate_movements"]);
    await answer(one, "duplicate_movements", "drop");
  }
  // Each statement gives up what the other one holds for good: the booked GARAGE stays where it
  // was booked, and PRESSE stays on the corrected statement. Neither is lost, and neither counts
  // twice.
  expect([await movementsOf(misread), await movementsOf(double)]).toEqual([["PRESSE"], ["GARAGE"]]);
});

test("beside an export of these days a month's statement loses nothing, whatever was told otherwise there", async () => {
  await statement("10-02 CB GARAGE", "10-06 CB PRESSE", "10-09 CB HOTEL = 59", "10-14 CB TABAC");
  // Within the days of the export, four lines find their like although only GARAGE agrees in full:
  // PRESSE and TABAC are a day later here, and HOTEL is 50 against 59. BAR has no counterpart, and
  // the last line falls after the export ends.
  const month = await statement(
    "10-02 CB GARAGE",
    "10-05 CB BAR",
    "10-07 CARTE PRESSE",
    "10-09 CB HOTEL",
    "10-15 CB TABAC",
    "10-30 CB A",
  );
  expect(await codesOf(month)).toEqual(["duplicate_movements"]);
  await answer(month, "duplicate_movements", "drop");
  expect(await movementsOf(month)).toEqual(["CB BAR", "CB A"]);
  // Nothing stands on both: it may be that of a card.
  const card = await statement("10-03 CB GARE", "10-10 CB GARE");
  // The days lie within those of the export but no movement agrees, so keeping them is proposed
  // first.
  expect((await desk.questionsOf(card))[0]?.resolution_schema?.choices?.[0]?.value).toBe("keep");
});

test("a statement that was booked, then taken back and read again can still be put aside", async () => {
  const told = ["11-02 CB GARAGE", "11-30 CB TABAC"];
  await statement(...told);
  const double = await statement(...told);
  // Two questions have to be answered: first whether the statement as a whole is a double, then
  // whether its movements are.
  await answer(double, "bank_statement_duplicate", "keep");
  await answer(double, "duplicate_movements", "keep");
  const [booked] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM bank_transaction WHERE document_id = $1 ORDER BY extract_index",
    [double],
  );
  // Only the first movement, CB GARAGE, is booked; the other one has no entry.
  const params = { txn_id: booked?.id, category: "services_bancaires", justification: "Carte" };
  await desk.done("reconciliation_action", "MATCH_DIRECT", params);
  await desk.approve(double);
  const reversal = { document_id: double, date_piece: `${desk.year}-12-02` };
  await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", reversal);
  await desk.approveAll();
  // The statement is read again with exactly what was read before, so that any difference in the
  // outcome comes from its history and not from its data.
  const [file] = await desk.books.rows<{ extract_json: object }>(
    `SELECT extract_json FROM source_file JOIN document ON source_file_id = source_file.id
     WHERE document.id = $1`,
    [double],
  );
  const reading = { document_id: double, nature: "RELEVE_BANCAIRE", ...file };
  await desk.done("document_action", "ANNOTATE", reading, "LLM");
  await answer(double, "bank_statement_duplicate", "reject");
  expect(await desk.stageOf(double)).toBe("rejected");
  // The statement is rejected, yet the movement that had been booked stays on it. The one without
  // an entry is gone.
  expect(await movementsOf(double)).toEqual(["CB GARAGE"]);
});

test("a till's own closing takes the place of its photograph, which tells no VAT, with its payment", async () => {
  const { txn_id } = await desk.movement("07", 1116);
  // `montants` is given last and replaces the closing's usual sum. The photograph shows 1116
  // without VAT, the till's own paper 930 before tax, which makes the same 1116 at 20 percent.
  const sold = (montants: object) => ({
    ...closing("07-19", "Z 200"),
    sales_source: "till",
    montants,
  });
  const photo = await desk.bring("FACTURE_CLIENT", sold({ ttc: 1116, has_taxes: false }));
  const lignes = [{ type: "TXN", txn_id, amount: 1116 }];
  // The payment is tied to the photograph before the better paper arrives, so it has to change
  // hands later.
  await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: photo, lignes });
  const own = await desk.bring("FACTURE_CLIENT", sold(taxed(930)));
  // The paper that came last is the one to keep here, since it tells the VAT. The first choice is
  // therefore to replace the other, not to reject this one.
  expect((await desk.questionsOf(own))[0]?.resolution_schema?.choices?.[0]?.value).toBe("replace");
  await answer(own, "duplicate_suspect", "replace");
  expect(await desk.stageOf(photo)).toBe("rejected");
  // Only the approval is left to give. The closing asks for no payment, as the movement matched
  // with the photograph has come over to it.
  expect(await codesOf(own)).toEqual(["accounting_validation_pending"]);
});
