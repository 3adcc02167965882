/*
 * Runs papers, bank statements and answers through one bookkeeping desk and compares the balances,
 * questions or entry lines that result, so that a deposit counts once whatever the order in which
 * its bill, its payment and the invoice arrive. The helpers build on each other: begin brings a
 * paper and looks at its first question, bring also answers and pays it, and pay brings a
 * statement whose movement the test attaches later. Signs follow the books: debits are above zero,
 * credits below, and settled accounts are absent from the expected balances.
 */
import { expect, test } from "vitest";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";
import { taxed } from "../testing/monthly-papers";

/**
 * The desk is shared by the tests below, and papers reuse numbers such as F-1. Expected balances
 * hold only what their own test brought, so a test has to start on empty books.
 */
const desk = await openFreshBookkeeping();

/**
 * Amounts are in euros without VAT. The price in ht is the full one, before anything is taken off.
 */
interface Paper {
  readonly kind?: "FACTURE" | "ACOMPTE";
  readonly side?: "CLIENT" | "FOURNISSEUR";
  readonly number: string;
  readonly month: number;
  readonly ht: number;
  /**
   * Given as a positive sum and written on the paper as negative lines. With times it is the total
   * of those lines, not the amount of one.
   */
  readonly less?: readonly [text: string, ht: number];
  /** Deposits that come to it. */
  readonly times?: number;
  readonly category?: string;
}

/** Brings an invoice, and says whether it asks what it takes off. */
async function begin({ kind = "FACTURE", side = "CLIENT", ...paper }: Paper) {
  const { number, month, ht, less, times = 1, category = "travaux" } = paper;
  const [us, other] = [{ nom: "Atelier Lumen" }, { nom: "Chantier du Port" }];
  const id = await desk.bring(`${kind}_${side}`, {
    numero_facture: number,
    date_facture: `${desk.year}-0${month}-25`,
    montants: taxed(ht),
    accounting_category: side === "CLIENT" ? category : "sous_traitance",
    ...(side === "CLIENT" ? { sender: us, receiver: other } : { sender: other, receiver: us }),
    ...(less && {
      lignes_economiques: [
        { montant_ht: ht, taux_tva: "20.00" },
        ...Array.from({ length: times }, () => ({
          description: less[0],
          montant_ht: -less[1] / times,
          taux_tva: "20.00",
          accounting_category: "acompte_fournisseur",
        })),
      ],
    }),
  });
  // Only the first question is looked at. A paper that asks something else first would read as not
  // asked.
  const [asked] = await desk.questionsOf(id);
  return { id, isAsked: asked?.code === "deposit_invoiced" };
}

/** The same for one that is paid to the cent. */
async function bring(paper: Paper): Promise<boolean> {
  const { side, month, ht, less } = paper;
  const { id: document_id, isAsked } = await begin(paper);
  const resolution = { action: "billed" };
  const answer = { document_id, code: "deposit_invoiced", resolution };
  // Has to come before the payment and the approval, so that the invoice is booked with only what
  // is new in it.
  if (isAsked) await desk.done("document_action", "RESOLVE_BLOCKING", answer);
  // Adds 20 % VAT and rounds to the cent: 4000 less 1000 is 3000, times 120 is 360000, over 100 is
  // 3600.
  const paid = Math.round((ht - (less?.[1] ?? 0)) * 120) / 100;
  // Money that leaves for a supplier is a negative movement, while the amount in the group below
  // stays positive on both sides.
  const { txn_id } = await desk.movement(`0${month}`, side === "FOURNISSEUR" ? -paid : paid);
  const items = [{ role: "PAYMENT", amount_eur: paid, document_id }];
  const group = { txn_id, items, justification: "Relevé" };
  await desk.done("reconciliation_action", "CREATE_GROUP", group);
  await desk.approveAll();
  return isAsked;
}

/**
 * The first paper pays 1200 and the final one 3600, together 4800, which is 4000 plus 800 of VAT.
 * Counting the deposit twice would show 5000 on 704.
 */
const sales = { 512: 4800, 704: -4000, 44571: -800 };
const purchases = { 512: -4800, 611: 4000, 44566: 800 };

// A question is due only where an ordinary invoice served as the deposit and the text does not
// name it. With F-1 in the text, or with a paper read as ACOMPTE, the link needs no answer.
test.each([
  ["CLIENT", "FACTURE", "Acompte facture F-1", false, sales],
  ["CLIENT", "FACTURE", "Acompte versé", true, sales],
  ["FOURNISSEUR", "FACTURE", "Acompte versé", true, purchases],
  ["CLIENT", "ACOMPTE", "Acompte versé", false, sales],
] as const)(
  "what a deposit billed counts once, also where it comes last (%s, read as %s, taken off as « %s »)",
  async (side, kind, text, isAsked, expected) => {
    const first: Paper = { kind, side, number: "F-1", month: 3, ht: 1000 };
    const final: Paper = { side, number: "F-2", month: 5, ht: 4000, less: [text, 1000] };
    await bring(first);
    expect(await bring(final)).toBe(isAsked);
    expect(await desk.balances()).toEqual(expected);
    // The same two papers in reverse: the final invoice is approved first, so now it is the
    // deposit's bill that has to find out it was already taken off.
    await desk.restart();
    await bring(final);
    expect(await bring(first)).toBe(isAsked);
    expect(await desk.balances()).toEqual(expected);
  },
);

// The deposit of 390 is 300 at 10 % plus 50 at 20 %, so 330 + 60. Billed at 10 % alone it is
// 354.55, which also comes to 390. The last row has no bill at all.
test.each([
  ["CLIENT", "ACOMPTE", [300, 50], "Acompte F-1"],
  ["CLIENT", "ACOMPTE", [354.55, 0], "Acompte versé"],
  ["FOURNISSEUR", "FACTURE", [300, 50], "Acompte F-1"],
  ["CLIENT", undefined, [], "Acompte versé"],
] as const)(
  "a meal with wine bears its VAT once, of which a deposit was taken off as one price (%s, billed as %s at 10 and 20 %%: %j)",
  async (side, kind, billed, description) => {
    const [us, other] = [{ nom: "Atelier Lumen" }, { nom: "Chantier du Port" }];
    const paper = async (
      nature: string,
      month: number,
      ttc: number,
      nets: readonly number[],
      less = {},
    ) =>
      desk.bring(`${nature}_${side}`, {
        numero_facture: nature === "FACTURE" && month === 5 ? "F-2" : "F-1",
        date_facture: `${desk.year}-0${month}-25`,
        accounting_category: side === "CLIENT" ? "travaux" : "sous_traitance",
        ...(side === "CLIENT" ? { sender: us, receiver: other } : { sender: other, receiver: us }),
        montants: {
          ttc,
          has_taxes: true,
          detail_ht: nets.map((montant_ht, place) => ({
            montant_ht,
            taux_tva: ["10.00", "20.00"][place],
          })),
        },
        ...less,
      });
    const deposit = await pay(3, 390, side);
    const first = kind && (await paper(kind, 3, 390, billed));
    if (first) await deposit(first);
    // The meal is 880 + 240 = 1120 with VAT. The deposit line gives one price and no rate, so its
    // split has to come from elsewhere.
    const final = await paper("FACTURE", 5, 1120, [800, 200], {
      lignes_economiques: [
        { montant_ht: 800, taux_tva: "10.00" },
        { montant_ht: 200, taux_tva: "20.00" },
        { description, montant_ttc: -390, accounting_category: "acompte_fournisseur" },
      ],
    });
    // Without a bill the early payment belongs to the final invoice itself; the 730 that follow
    // complete 1120.
    if (!first) await deposit(final);
    await (await pay(6, 730, side))(final);
    await desk.approveAll();
    expect(await desk.balances()).toEqual(
      side === "CLIENT"
        ? { 512: 1120, 704: -1000, 44571: -120 }
        : { 512: -1120, 611: 1000, 44566: 120 },
    );
  },
);

test("a deposit's bill sells on its own once the invoice that took it off is taken back", async () => {
  const final: Paper = { number: "F-2", month: 5, ht: 4000, less: ["Acompte versé", 1000] };
  const { id: document_id } = await begin(final);
  // Approval without a payment is enough here: a late bill is only matched with an invoice that is
  // already approved.
  await desk.skipPayment(document_id);
  await desk.approveAll();
  const first = await begin({ number: "F-1", month: 3, ht: 1000 });
  expect(first.isAsked).toBe(true);
  await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", { document_id });
  // Once the entries are reversed nothing takes the deposit off any more, so F-1 sells its full
  // 1000. It is unpaid, which leaves its VAT on 4458 and 1200 on 411.
  expect((await desk.entriesOf(first.id))[0]?.lines).toEqual([
    "704 -1000",
    "4458 -200",
    "411 1200",
  ]);
});

// The new parts are 10000, 12000, 10000 and 8000, together 40000. The 22000 that S-3 takes off
// match no single former invoice, but S-2 and S-1 added up from the last one backwards.
test("of cumulated progress invoices each sells what is new in it, however the first was read", async () => {
  const less = (ht: number) => ["Situations précédentes", ht] as const;
  await bring({ kind: "ACOMPTE", number: "S-1", month: 2, ht: 10_000 });
  await bring({ number: "S-2", month: 3, ht: 22_000, less: less(10_000) });
  await bring({ number: "S-3", month: 4, ht: 32_000, less: less(22_000) });
  await bring({ number: "S-4", month: 5, ht: 40_000, less: less(32_000) });
  expect(await desk.balances()).toEqual({ 512: 48_000, 704: -40_000, 44571: -8000 });
});

test("instalments of energy are payments of the yearly bill, which keeps its VAT", async () => {
  const bill = await desk.bring("FACTURE_FOURNISSEUR", {
    numero_facture: "E-1",
    date_facture: `${desk.year}-04-10`,
    montants: taxed(400),
    accounting_category: "energie",
    sender: { nom: "Électricité du Midi" },
    receiver: { nom: "Atelier Lumen" },
    lignes_economiques: [
      { montant_ht: 400, taux_tva: "20.00" },
      { montant_ttc: -360, accounting_category: "acompte_fournisseur" },
    ],
  });
  // The supplier is owed the whole 480, with 80 of VAT. The 360 do not reduce the bill, as they
  // count as payments of it.
  expect((await desk.entriesOf(bill))[0]?.lines).toEqual(["6061 400", "44566 80", "401 -480"]);
});

test("whoever took another invoice for the deposit says so once that comes", async () => {
  await bring({ number: "F-1", month: 3, ht: 1000 });
  await bring({ number: "F-2", month: 5, ht: 4000, less: ["Acompte versé", 1000] });
  const document_id = await desk.bring("ACOMPTE_CLIENT", {
    numero_facture: "A-1",
    date_facture: `${desk.year}-04-02`,
    montants: taxed(1000),
    accounting_category: "travaux",
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: "Chantier du Port" },
  });
  const [asked] = await desk.questionsOf(document_id);
  // The choice is found by how its value begins, since the rest of it is not fixed here.
  const action = asked?.resolution_schema?.choices?.find(({ value }) =>
    value.startsWith("deducted"),
  )?.value;
  const answer = { document_id, code: "advance_to_deduct", resolution: { action } };
  await desk.done("document_action", "RESOLVE_BLOCKING", answer);
  await desk.skipPayment(document_id);
  await desk.approveAll();
  // F-1 turns out to be a sale of its own: 1000 plus the full 4000 of F-2. The 1200 on 411 and 200
  // on 4458 belong to A-1, which is not paid.
  expect(await desk.balances()).toEqual({
    411: 1200,
    512: 4800,
    704: -5000,
    44571: -800,
    4458: -200,
  });
});

/**
 * The deposit is 1440 with VAT and the rest 2800, or 3360 with VAT. Both add up to the 4800 in the
 * balances above.
 */
const quoted = {
  side: "FOURNISSEUR",
  number: "F-2",
  month: 5,
  ht: 4000,
  less: ["Acompte versé à la commande", 1200],
} as const satisfies Paper;

/** A statement with one payment to the supplier, or of the customer. */
async function pay(month: number, montant: number, side: Paper["side"] = "FOURNISSEUR") {
  const statement = await desk.bring("RELEVE_BANCAIRE", {
    iban: "FR7630006000011234567890189",
    operations: [
      {
        type: "MOUVEMENT",
        date_operation: `${desk.year}-0${month}-12`,
        libelle: "VIR CHANTIER DU PORT",
        sens: side === "CLIENT" ? "CREDIT" : "DEBIT",
        montant,
      },
    ],
  });
  const [found] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM bank_transaction WHERE document_id = $1",
    [statement],
  );
  // Attaching is a second step, so a test can let the statement arrive before the invoice exists
  // and link them afterwards.
  return async (document_id: string) => {
    const items = [{ role: "PAYMENT", amount_eur: montant, document_id }];
    const group = { txn_id: found?.id, items, justification: "Relevé" };
    await desk.done("reconciliation_action", "CREATE_GROUP", group);
  };
}

/** What the one open movement is likely for. */
async function proposed() {
  const { movements } = await desk.done("reconciliation_action", "LIST_OPEN_MOVEMENTS", {});
  // Looks at the first open movement alone. The result is undefined if none is open, and empty if
  // one is open but nothing seems to fit it.
  const [open] = movements as { likely: { doubtful?: true; items: { document_id: string }[] }[] }[];
  return open?.likely.map(({ doubtful, items }) => ({
    id: items[0]?.document_id,
    isSure: !doubtful,
  }));
}

const answer = (document_id: string, code: string, action: string) =>
  desk.done("document_action", "RESOLVE_BLOCKING", { document_id, code, resolution: { action } });

test.each([
  ["FOURNISSEUR", "before its invoice"],
  ["FOURNISSEUR", "after its invoice"],
  ["FOURNISSEUR", "after its invoice was approved"],
  ["CLIENT", "before its invoice"],
  ["CLIENT", "after its invoice was approved"],
] as const)(
  "a deposit paid on a quote keeps its VAT (%s), with a statement that comes %s",
  async (side, order) => {
    const early = order === "before its invoice" ? await pay(3, 1440, side) : undefined;
    const { id } = await begin({ ...quoted, side });
    if (order.endsWith("approved")) {
      await desk.skipPayment(id);
      await desk.approveAll();
    }
    const deposit = early ?? (await pay(3, 1440, side));
    // An approved invoice has booked its deposit as if it had a bill. The statement that comes
    // later raises the question, and "again" books the invoice anew with its whole VAT.
    if (order.endsWith("approved")) {
      const [asked] = await desk.questionsOf(id);
      expect(asked?.description).toMatch(/1.440,00.€ .* payé sans facture d’acompte/);
      await answer(id, "deposit_changed", "again");
    }
    expect(await proposed()).toMatchObject([{ id, isSure: true }]);
    await deposit(id);
    await (await pay(6, 3360, side))(id);
    await desk.approveAll();
    expect(await desk.balances()).toEqual(side === "CLIENT" ? sales : purchases);
  },
);

test("of two deposits one was paid by the time the invoice was approved, and the other one is asked about", async () => {
  const first = await pay(3, 720);
  const { id } = await begin({ ...quoted, times: 2 });
  await first(id);
  await desk.approveAll();
  const second = await pay(4, 720);
  const [asked] = await desk.questionsOf(id);
  // The question must name 720, the one deposit still unexplained, and not 1440 for both.
  expect(asked?.description).toMatch(/ 720,00.€ .* payé sans facture d’acompte/);
  await answer(id, "deposit_changed", "again");
  await second(id);
  await (await pay(6, 3360))(id);
  await desk.approveAll();
  expect(await desk.balances()).toEqual(purchases);
});

test.each([
  ["FACTURE", "waits"],
  ["ACOMPTE", "waits"],
  ["FACTURE", "is paid"],
  ["ACOMPTE", "is paid"],
  ["FACTURE", "is approved"],
  ["ACOMPTE", "is approved"],
] as const)(
  "a deposit that seemed to have no bill counts once when that comes (%s) while its invoice %s",
  async (kind, state) => {
    const deposit = await pay(3, 1440);
    const { id } = await begin(quoted);
    if (state === "is paid") await deposit(id);
    if (state === "is approved") {
      await desk.skipPayment(id);
      await desk.approveAll();
    }
    const first = await begin({ kind, side: "FOURNISSEUR", number: "F-1", month: 2, ht: 1200 });
    if (state === "waits") {
      if (kind === "FACTURE") await answer(id, "deposit_invoiced", "billed");
      await deposit(first.id);
    } else {
      // The invoice already bears its full price and VAT here, so the bill is rejected; booked as
      // well, it would add 1200 to the 4000 on 611.
      expect(first.isAsked).toBe(true);
      await answer(first.id, "deposit_invoiced", "reject");
      if (state === "is approved") await deposit(id);
    }
    await (await pay(6, 3360))(id);
    await desk.approveAll();
    expect(await desk.balances()).toEqual(purchases);
  },
);

test("an invoice that is taken back leaves its deposit to the corrected one", async () => {
  const deposit = await pay(3, 1440);
  const { id: document_id } = await begin(quoted);
  await deposit(document_id);
  await (await pay(6, 3360))(document_id);
  await desk.approveAll();
  await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", { document_id });
  // Nothing is attached to F-3 by hand, yet the books must end settled with the two payments
  // already made.
  await begin({ ...quoted, number: "F-3" });
  await desk.approveAll();
  expect(await desk.balances()).toEqual(purchases);
});

test("of two deposits at one price one has its bill, and is taken off once", async () => {
  const ordered = { ...quoted, less: ["Acompte facture F-1", 1200] } as const;
  const first = await begin({
    kind: "ACOMPTE",
    side: "FOURNISSEUR",
    number: "F-1",
    month: 2,
    ht: 1200,
  });
  await (await pay(2, 1440))(first.id);
  const other = await pay(3, 1440);
  await desk.approveAll();
  // F-3, which names no bill, comes first while F-1 is open at the very same price. F-1 must still
  // be left to F-2, whose text names it.
  const invoices = [await begin({ ...quoted, number: "F-3" }), await begin(ordered)];
  await other(invoices[0]?.id ?? "");
  for (const [index, { id }] of invoices.entries()) await (await pay(6 + index, 3360))(id);
  await desk.approveAll();
  expect(await desk.balances()).toEqual({ 512: -9600, 611: 8000, 44566: 1600 });
});

test.each(["before", "after"])(
  "a month's bill that costs as much as the deposit, and comes %s the invoice, counts as well",
  async (order) => {
    const deposit = await pay(3, 1440);
    const month = { side: "FOURNISSEUR", number: "M-2", month: 2, ht: 1200 } as const;
    const first = order === "before" ? await begin(month) : undefined;
    // This second payment has to be there before the invoice: two payments of 1440 against one
    // unpaid bill leave one for the deposit. With a single payment the invoice would ask.
    const monthly = first && (await pay(4, 1440));
    const { id, isAsked } = await begin(quoted);
    expect(isAsked).toBe(false);
    await deposit(id);
    const bill = first ?? (await begin(month));
    await (monthly ?? (await pay(4, 1440)))(bill.id);
    await (await pay(6, 3360))(id);
    await desk.approveAll();
    // The deposit, the month's bill and the rest make 1440 + 1440 + 3360 = 6240, for purchases of
    // 4000 + 1200.
    expect(await desk.balances()).toEqual({ 512: -6240, 611: 5200, 44566: 1040 });
  },
);

test("who ordered twice for one price paid a deposit for each invoice", async () => {
  // Half of 2000 is taken off, so the deposits and the rests are all 1200 with VAT, and the amount
  // alone cannot tell them apart.
  const half = { ...quoted, ht: 2000, less: ["Acompte versé à la commande", 1000] } as const;
  const [first, second] = [await pay(2, 1200), await pay(3, 1200)];
  const one = await begin(half);
  await first(one.id);
  // The second payment is still open, but it must not be proposed as the rest of the first
  // invoice, although the amount would fit.
  expect(await proposed()).toEqual([]);
  // What is left of the first one is paid before the next one is billed.
  const rest = await pay(6, 1200);
  const other = await begin({ ...half, number: "F-3", month: 6 });
  expect(await proposed()).toMatchObject([{ id: other.id, isSure: true }]);
  await second(other.id);
  expect(await proposed()).toMatchObject([{ id: one.id, isSure: true }]);
  await rest(one.id);
  await (await pay(7, 1200))(other.id);
  await desk.approveAll();
  expect(await desk.balances()).toEqual(purchases);
});
