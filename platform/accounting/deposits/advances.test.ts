/*
 * Checks that a deposit comes off its final invoice once and is taxed once, for sales and
 * purchases alike. The tests bring deposits and invoices, answer the `advance_to_deduct` or
 * `deposit_included` question, and then compare entry lines, account balances or what is still
 * open. One set of books serves the whole run and isn't emptied in between. So tests that read
 * balances compare them before and after, and parties get names of their own to keep one test's
 * deposits from being offered to another's invoices.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";
import { taxed } from "../testing/monthly-papers";

/**
 * Opened once before the first test; later tests find the entries of the earlier ones still in it.
 */
let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
});
afterAll(() => desk.books.close());

/**
 * The books' own company: sender of what is sold, receiver of what is bought. Swapping the two is
 * what turns a piece from one side to the other.
 */
const us = { nom: "Atelier Lumen" };
/** What the approved entries hold by account. */
const balances = async () =>
  new Map(
    (
      await desk.books.rows<{ account: string; amount: number }>(
        `SELECT account_code AS account, sum(debit - credit) AS amount
         FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
         WHERE decision = 'APPROVED' GROUP BY account_code`,
      )
    ).map(({ account, amount }) => [account, amount] as const),
  );

/**
 * Debits are positive and credits negative: 4000 sold brings 800 of VAT and 4800 into the bank,
 * whether paid at once or in two parts.
 */
const sold = { 44571: -800, 512: 4800 };

// A deposit of 1200 and a rest of 3600 have to book the same as one sale of 4000 net. With
// "deducted" the invoice shows 3000 net, yet the sale is still 4000, since the deposit's 1000 is
// added back.
test.each([
  [1, "CLIENT", "vente_marchandises", 4000, "deduct", { ...sold, 707: -4000 }],
  [3, "CLIENT", "prestation_services", 4000, "deduct", { ...sold, 706: -4000 }],
  // Its total was read after deduction.
  [5, "CLIENT", "travaux", 3000, "deducted", { ...sold, 704: -4000 }],
  [7, "FOURNISSEUR", "achat_marchandises", 4000, "deduct", { 44566: 800, 512: -4800, 607: 4000 }],
])("a deposit is taxed once (%i: %s, %s)", async (month, side, category, ht, action, expected) => {
  const before = await balances();
  // Rows start at odd months and use the next one too, so their movements don't meet: 1 and 2, 3
  // and 4, up to 8. The leading zero works for one digit only.
  const [first, second] = [`0${month}`, `0${month + 1}`];
  const other = { nom: `Chantier ${category}` };
  const piece = (numero_facture: string, day: string, montants: object) => ({
    numero_facture,
    date_facture: `${desk.year}-${day}`,
    montants,
    ...(side === "CLIENT" ? { sender: us, receiver: other } : { sender: other, receiver: us }),
    accounting_category: category,
  });
  const pay = async (day: string, amount: number, parts: Record<string, string>) => {
    // Money from a customer comes in and money to a supplier goes out. The amounts of the group's
    // items stay positive on both sides.
    const { txn_id } = await desk.movement(day, side === "CLIENT" ? amount : -amount);
    // The second payment names both papers: 3600 for the invoice as payment and the deposit's 1200
    // as advance, though only 3600 moves.
    const items = Object.entries(parts).map(([role, document_id]) => ({
      role,
      document_id,
      amount_eur: role === "ADVANCE" ? 1200 : amount,
    }));
    const group = { txn_id, justification: "Relevé", items };
    await desk.done("reconciliation_action", "CREATE_GROUP", group);
    await desk.approveAll();
  };
  const deposit = await desk.bring(`ACOMPTE_${side}`, piece("AC-1", `${first}-10`, taxed(1000)));
  await pay(first, 1200, { PAYMENT: deposit });

  const invoice = await desk.bring(`FACTURE_${side}`, piece("F-2", `${second}-10`, taxed(ht)));
  const [asked] = await desk.questionsOf(invoice);
  // French amounts are formatted with no-break spaces. `\s` matches these as well, so the text can
  // be compared with plain ones.
  expect(asked?.description.replace(/\s/g, " ")).toBe(
    "Un acompte de 1 200,00 € est-il déduit de cette facture ?",
  );
  const answer = { document_id: invoice, code: "advance_to_deduct", resolution: { action } };
  await desk.done("document_action", "RESOLVE_BLOCKING", answer);
  // Who pays the rest names the deposit too.
  await pay(second, 3600, { PAYMENT: invoice, ADVANCE: deposit });

  // Accounts that end where they began are dropped, and the rest must equal `expected` exactly. An
  // amount left on an account for advances or customers would therefore show up as an extra entry.
  const change = [...(await balances())].flatMap(([account, amount]) => {
    const moved = amount - (before.get(account) ?? 0);
    return moved === 0 ? [] : [[account, moved]];
  });
  expect(Object.fromEntries(change)).toEqual(expected);
  const open = await desk.books.rows(
    "SELECT open_balance_eur AS open FROM v_open_doc_balance WHERE id = ANY ($1)",
    [[deposit, invoice]],
  );
  // Neither paper may stay open: the deposit is used up and the invoice fully paid.
  expect(open).toEqual([{ open: 0 }, { open: 0 }]);
});

// 800 is invoiced after 1000 was paid ahead, so 200 net goes back, or 240 with VAT. What remains
// is a sale of 800 with 160 of VAT.
test("what a deposit was higher than its final invoice goes back, with its VAT", async () => {
  const before = await balances();
  const piece = (nature: string, ht: number, more: object = {}) =>
    desk.bring(nature, {
      numero_facture: `${ht}`,
      date_facture: `${desk.year}-11-02`,
      montants: taxed(ht),
      sender: us,
      receiver: { nom: "Chantier réduit" },
      accounting_category: "prestation_services",
      ...more,
    });
  const pay = async (month: string, amount: number, document_id: string) => {
    const { txn_id } = await desk.movement(month, amount);
    // The movement is negative when money goes back, while the item takes its size without the
    // sign.
    const items = [{ role: "PAYMENT", amount_eur: Math.abs(amount), document_id }];
    const group = { txn_id, items, justification: "Relevé" };
    await desk.done("reconciliation_action", "CREATE_GROUP", group);
  };
  await pay("11", 1200, await piece("ACOMPTE_CLIENT", 1000));
  const line = (montant_ht: number, accounting_category: string) => ({
    montant_ht,
    accounting_category,
    taux_tva: "20.00",
  });
  // The deposit stands on the invoice as a negative line. Its category is `acompte_fournisseur`
  // here too, although the invoice goes to a customer.
  const invoice = await piece("FACTURE_CLIENT", 800, {
    lignes_economiques: [line(800, "prestation_services"), line(-1000, "acompte_fournisseur")],
  });
  // Read once before the refund and once after it, to see the debt of 240 appear and then vanish
  // from the view.
  const owed = () =>
    desk.books.rows("SELECT amount, open_balance AS open FROM v_owed WHERE id = $1", [invoice]);
  expect(await owed()).toEqual([{ amount: 240, open: 240 }]);
  await pay("12", -240, invoice);
  expect(await owed()).toEqual([]);
  await desk.approveAll();
  const after = await balances();
  // The first three accounts held the deposit or the claim on the way and have to come back to
  // where they were. An account without entries counts as 0.
  const change = ["411", "4191", "4458", "44571", "706"].map(
    (account) => (after.get(account) ?? 0) - (before.get(account) ?? 0),
  );
  expect(change).toEqual([0, 0, 0, -160, -800]);
});

// The deposit line is 1800 net, 1980 with 10 % VAT. If the total of 4620 is from before the
// deduction, 4620 − 1980 = 2640 is owed for 4200 sold. If it is from after it, 4620 is still owed
// and 4200 + 1800 = 6000 was sold.
test.each([
  ["before", 2640, 4200],
  ["after", 4620, 6000],
])(
  "a deposit that stands alone beside the totals came off them or not: %s",
  async (action, owed, sold) => {
    const taux_tva = "10.00";
    const invoice = await desk.bring("FACTURE_CLIENT", {
      numero_facture: `Reste ${action}`,
      date_facture: `${desk.year}-12-02`,
      montants: { ttc: 4620, has_taxes: true, detail_ht: [{ montant_ht: 4200, taux_tva }] },
      sender: us,
      receiver: { nom: `Escalier ${action}` },
      accounting_category: "travaux",
      lignes_economiques: [
        { montant_ht: -1800, taux_tva, accounting_category: "acompte_fournisseur" },
      ],
    });
    const [asked] = await desk.questionsOf(invoice);
    expect(asked?.description.replace(/\s/g, " ")).toBe(
      "L’acompte de 1 980,00 € est-il déjà déduit du total de 4 620,00 € ?",
    );
    const answer = { document_id: invoice, code: "deposit_included", resolution: { action } };
    await desk.done("document_action", "RESOLVE_BLOCKING", answer);
    await desk.skipPayment(invoice);
    const [entry] = await desk.entriesOf(invoice);
    // Other lines of the entry aren't compared; the customer's debit and the sale's credit are
    // enough to tell the two readings apart.
    expect(entry?.lines).toEqual(expect.arrayContaining([`411 ${owed}`, `704 ${-sold}`]));
  },
);

// The order matters: the bill is paid first, and the deposit becomes known afterwards.
test("all that was moved for a bill is owed back once a deposit turns out to have paid it", async () => {
  const piece = (nature: string) =>
    desk.bring(nature, {
      numero_facture: nature,
      date_facture: `${desk.year}-11-03`,
      montants: { ttc: 100, has_taxes: false },
      sender: { nom: "Atelier du Bois" },
      receiver: us,
      accounting_category: "achat_marchandises",
    });
  const bill = await piece("FACTURE_FOURNISSEUR");
  const { txn_id } = await desk.movement("11", -130);
  // 130 left the bank, but 100 of it is linked to the bill.
  const items = [{ role: "PAYMENT", amount_eur: 100, document_id: bill }];
  const justification = "Relevé";
  await desk.done("reconciliation_action", "CREATE_GROUP", { txn_id, items, justification });
  await piece("ACOMPTE_FOURNISSEUR");
  const resolution = { action: "deduct" };
  const answer = { document_id: bill, code: "advance_to_deduct", resolution };
  await desk.done("document_action", "RESOLVE_BLOCKING", answer);
  // The deposit covers the whole bill of 100, so nothing of the transfer was due. The view has to
  // give back the full 130, not just the 100 that was linked.
  expect(
    await desk.books.rows("SELECT left_to_pay FROM v_open_doc_balance WHERE id = $1", [bill]),
  ).toEqual([{ left_to_pay: -130 }]);
});

// A bill of 4000 before deduction and one of 3000 after it describe the same purchase, and both
// have to end in the same entry.
test.each([
  ["deduct", 4000],
  ["deducted", 3000],
])("a deposit in dollars comes off a bill in dollars (%s)", async (action, ht) => {
  const other = { nom: `Studio ${action}`, country_code: "US" };
  const piece = (numero_facture: string, day: string, amount: number) => ({
    numero_facture,
    date_facture: `${desk.year}-${day}`,
    devise: "USD",
    booking_rate: 0.8,
    sender: other,
    receiver: us,
    accounting_category: "achat_marchandises",
    reverse_charge: true,
    montants: {
      ttc: amount,
      has_taxes: true,
      detail_ht: [{ montant_ht: amount, taux_tva: "0.00" }],
    },
  });
  const deposit = await desk.bring("ACOMPTE_FOURNISSEUR", piece("AC-9", "09-10", 1000));
  await desk.skipPayment(deposit);
  await desk.approve(deposit);
  const invoice = await desk.bring("FACTURE_FOURNISSEUR", piece("F-9", "10-10", ht));
  const answer = { document_id: invoice, code: "advance_to_deduct", resolution: { action } };
  await desk.done("document_action", "RESOLVE_BLOCKING", answer);
  const [entry] = await desk.entriesOf(invoice);
  // At a rate of 0.8, the purchase of 4000 dollars is 3200, the deposit of 1000 is 800, and 2400
  // is left to pay. Further lines, such as those of the reverse charge, aren't compared.
  expect(entry?.lines).toEqual(expect.arrayContaining(["607 3200", "4091 -800", "401 -2400"]));
});

test("a deposit comes off one invoice, whichever comes first, and off the next one when that is gone", async () => {
  const piece = (nature: string, day: string, ht: number, accounting_category?: string) =>
    desk.bring(nature, {
      numero_facture: day,
      date_facture: `${desk.year}-${day}`,
      montants: taxed(ht),
      sender: us,
      receiver: { nom: "Musée" },
      accounting_category,
    });
  // Lists the invoices that wait for an answer about a deposit. Sorting by date keeps the order
  // fixed, so the mistaken invoice of 10-01 comes before the right one of 10-02.
  const asked = async () =>
    (
      await desk.books.rows<{ id: string }>(
        `SELECT id FROM document WHERE blocking_reasons @> '[{"code": "advance_to_deduct"}]'
         ORDER BY doc_date`,
      )
    ).map(({ id }) => id);
  // Brought without a category, which is why no invoice is asked about yet.
  const deposit = await piece("ACOMPTE_CLIENT", "09-01", 1000);
  const mistaken = await piece("FACTURE_CLIENT", "10-01", 4000, "vente_marchandises");
  const right = await piece("FACTURE_CLIENT", "10-02", 4100, "vente_marchandises");
  expect(await asked()).toEqual([]);
  // Only now the books know what was paid ahead.
  await desk.correct(deposit, { accounting_category: "vente_marchandises" });
  expect(await asked()).toEqual([mistaken, right]);
  const resolution = { action: "deduct" };
  const answer = { document_id: mistaken, code: "advance_to_deduct", resolution };
  await desk.done("document_action", "RESOLVE_BLOCKING", answer);
  // One answer settles it for both: once the deposit is taken by the first invoice, the second has
  // nothing to be asked about.
  expect(await asked()).toEqual([]);
  // Removing the invoice frees its deposit, so the question comes back on the one that remains.
  const removal = { entity: "document", action: "DELETE", params: { id: mistaken } };
  await desk.books.done("entity_action", removal);
  expect(await asked()).toEqual([right]);
});

/**
 * `action` is "deduct" or "deducted", or the id of one deposit when there are several to choose
 * from.
 */
const answer = (document_id: string, action: string) =>
  desk.done("document_action", "RESOLVE_BLOCKING", {
    document_id,
    code: "advance_to_deduct",
    resolution: { action },
  });
/**
 * Gives undefined when this question isn't asked, even if the paper has others. Spaces are evened
 * out for comparison.
 */
const questionOf = async (id: string) => {
  const asked = (await desk.questionsOf(id)).find(({ code }) => code === "advance_to_deduct");
  return asked?.description.replace(/\s/g, " ");
};

/** Brings pieces of one third party, on days of the year. */
const partner = (side: "CLIENT" | "FOURNISSEUR", nom: string) => {
  const parties =
    side === "CLIENT" ? { sender: us, receiver: { nom } } : { sender: { nom }, receiver: us };
  // `more` comes last and can replace any of the fields, the parties included. Numbers are made of
  // name, kind and day, so a later paper can quote them.
  return (kind: string, day: string, ht: number, more: object = {}) =>
    desk.bring(`${kind}_${side}`, {
      numero_facture: `${nom} ${kind}-${day}`,
      date_facture: `${desk.year}-${day}`,
      montants: taxed(ht),
      accounting_category: side === "CLIENT" ? "prestation_services" : "sous_traitance",
      ...parties,
      ...more,
    });
};

// Two deposits are open, 1000 and 500 net, and the first invoice picks the second of them by its
// id. The next invoice must then be offered the other one, 1200 with VAT. Whether the papers were
// approved in between must make no difference.
test.each([
  ["CLIENT", false],
  ["CLIENT", true],
  ["FOURNISSEUR", false],
  ["FOURNISSEUR", true],
] as const)(
  "of two deposits each comes off the invoice of its own project: %s, approved %s",
  async (side, isApproved) => {
    const bring = partner(side, `Deux chantiers ${isApproved}`);
    const settled = async (id: string) => {
      await desk.skipPayment(id);
      if (isApproved) await desk.approve(id);
      return id;
    };
    await settled(await bring("ACOMPTE", "01-10", 1000));
    const bathroom = await settled(await bring("ACOMPTE", "02-10", 500));
    const first = await bring("FACTURE", "03-10", 4000);
    await answer(first, bathroom);
    await settled(first);
    const second = await bring("FACTURE", "04-10", 6000);
    expect(await questionOf(second)).toBe(
      "Un acompte de 1 200,00 € est-il déduit de cette facture ?",
    );
    await answer(second, "deduct");
    const ahead = side === "CLIENT" ? "4191 1000" : "4091 -1000";
    // The deposit is cleared net of VAT, from the account for advances received (4191) or paid
    // (4091), hence the opposite signs.
    expect((await desk.entriesOf(second))[0]?.lines).toContain(ahead);
  },
);

test("a paper that takes a deposit off names it by its number, or by its sum", async () => {
  const bring = partner("FOURNISSEUR", "Escaliers Roy");
  for (const [day, ht] of [
    ["01-10", 1000],
    ["02-10", 500],
    ["03-10", 800],
  ] as const) {
    await desk.skipPayment(await bring("ACOMPTE", day, ht));
  }
  const less = (day: string, description: string, ht: number) =>
    bring("FACTURE", day, 4000, {
      lignes_economiques: [
        { montant_ht: 4000, taux_tva: "20.00" },
        {
          description,
          montant_ht: -ht,
          taux_tva: "20.00",
          accounting_category: "acompte_fournisseur",
        },
      ],
    });
  // The number in the text decides here, since 100 matches none of the sums. `partner` built it
  // from name, kind and day.
  await less("04-10", "Acompte Escaliers Roy ACOMPTE-03-10, en partie", 100);
  // This line gives no number, but its 500 is the sum of the second deposit.
  await less("05-10", "Acompte versé", 500);
  // That leaves the first deposit, 1000 net, as the one asked about. The third isn't offered,
  // though just 100 of its 800 was taken.
  expect(await questionOf(await bring("FACTURE", "06-10", 4000))).toBe(
    "Un acompte de 1 200,00 € est-il déduit de cette facture ?",
  );
});

test.each([
  ["CLIENT", 1],
  ["FOURNISSEUR", -1],
] as const)(
  "a total that was paid as it stands has its deposit off already: %s",
  async (side, sign) => {
    const bring = partner(side, `Payé d’avance ${side}`);
    await desk.skipPayment(await bring("ACOMPTE", "08-10", 3000));
    const invoice = await bring("FACTURE", "09-10", 7010);
    // The first choice of the first question is what the books propose.
    const proposed = async () => {
      const [asked] = await desk.questionsOf(invoice);
      return asked?.resolution_schema?.choices?.[0]?.value;
    };
    expect(await proposed()).toBe("deduct");
    // 7010 net is 8412 with VAT. A movement of exactly that sum shows that the total was paid as
    // printed, so the proposal turns round before the two are even linked.
    const { txn_id } = await desk.movement("09", 8412 * sign);
    expect(await proposed()).toBe("deducted");
    const items = [{ role: "PAYMENT", amount_eur: 8412, document_id: invoice }];
    const group = { txn_id, items, justification: "Relevé" };
    await desk.done("reconciliation_action", "CREATE_GROUP", group);
    // Linking the payment must not turn the proposal back.
    expect(await proposed()).toBe("deducted");
  },
);

test("a till's closings take no deposit off, also where a list of payments was read as one", async () => {
  const bring = partner("CLIENT", "Clients de passage");
  await desk.skipPayment(await bring("ACOMPTE", "10-10", 500));
  // A missing question counts as passed. It is replaced by an empty text because `toContain` needs
  // a string to look into.
  expect((await questionOf(await bring("FACTURE", "11-10", 4000))) ?? "").not.toContain("acompte");
});

// The expected lines can be added up. For the rooms, 570 less the deposit of 110 leaves 460 owed,
// and VAT of 50 less 10 leaves 40. For the invoice without VAT, 1200 is read as 1000 and 200, so
// 1080 is owed and 180 of VAT is left.
test.each([
  [
    "rooms with a tourist tax",
    {
      ttc: 570,
      has_taxes: true,
      detail_ht: [{ montant_ht: 500, taux_tva: "10.00" }],
      montant_non_taxable: 20,
    },
    taxed(100, 10),
    { untaxed_takings: "tourist_tax" },
    ["706 -500", "447 -20", "4191 100", "4458 -40", "411 460"],
  ],
  [
    "an invoice without VAT",
    { ttc: 1200, has_taxes: false },
    taxed(100),
    { untaxed_sale: "included_20" },
    ["706 -1000", "4191 100", "4458 -180", "411 1080"],
  ],
])(
  "a deposit comes off once, whichever question is answered first: %s",
  async (guest, montants, paid, told, expected) => {
    const answers = Object.entries({ advance_to_deduct: "deduct", ...told });
    // `toReversed` returns a copy, so both orders come from the same untouched list.
    for (const order of [answers, answers.toReversed()]) {
      // The customer's name carries the first question's code. Each order thus has a customer of
      // its own, and the first round's deposit can't be offered in the second.
      const piece = (numero_facture: string, amounts: object) => ({
        numero_facture,
        date_facture: `${desk.year}-09-10`,
        montants: amounts,
        sender: us,
        receiver: { nom: `${guest}, ${order[0]?.[0]}` },
        accounting_category: "prestation_services",
      });
      const deposit = await desk.bring("ACOMPTE_CLIENT", piece(`AC ${order}`, paid));
      await desk.skipPayment(deposit);
      await desk.approve(deposit);
      const document_id = await desk.bring("FACTURE_CLIENT", piece(`F ${order}`, montants));
      for (const [code, action] of order) {
        const answer = { document_id, code, resolution: { action } };
        await desk.done("document_action", "RESOLVE_BLOCKING", answer);
      }
      // The whole entry is compared, in its order, so a deposit taken off twice would show as a
      // wrong or an additional line.
      expect((await desk.entriesOf(document_id))[0]?.lines).toEqual(expected);
    }
  },
);
