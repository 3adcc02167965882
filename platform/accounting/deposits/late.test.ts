/*
 * Runs deposits, invoices and credit notes through bookkeeping where the deposit question comes
 * late: after the invoice was approved, after another paper took the deposit off, or after the
 * deposit was reversed or corrected. A test brings papers in a chosen order, since what is
 * approved at that moment decides who gets asked, then answers by RESOLVE_BLOCKING and compares
 * the balances. All tests share one desk, and those that compare whole balances count on books
 * holding nothing from the tests before. Amounts are given without VAT and carry 20 %, so 825 is
 * 990 to pay.
 */
import { expect, test } from "vitest";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";
import { taxed } from "../testing/monthly-papers";

const desk = await openFreshBookkeeping();

/**
 * Both sides use the same two names and only swap sender and receiver, so that a deposit and its
 * invoice meet at one third party. The number has to differ between two papers of one kind, and
 * `more` is spread last so that it can replace any field, even the date.
 */
const bring = (
  kind: string,
  side: string,
  day: string,
  ht: number,
  number = 1,
  more: object = {},
) => {
  const [us, other] = [{ nom: "Atelier Lumen" }, { nom: "Chantier du Port" }];
  return desk.bring(`${kind}_${side}`, {
    numero_facture: `${kind}-${number}`,
    date_facture: `${desk.year}-${day}`,
    montants: taxed(ht),
    accounting_category: side === "CLIENT" ? "prestation_services" : "sous_traitance",
    ...(side === "CLIENT" ? { sender: us, receiver: other } : { sender: other, receiver: us }),
    ...more,
  });
};

/**
 * The sign of the amount tells the direction on the bank account, above zero for money that comes
 * in. The group takes it without a sign, as its role already says that it is a payment.
 */
async function pay(month: string, document_id: string, amount: number) {
  const { txn_id } = await desk.movement(month, amount);
  const items = [{ role: "PAYMENT", amount_eur: Math.abs(amount), document_id }];
  const group = { txn_id, items, justification: "Relevé" };
  await desk.done("reconciliation_action", "CREATE_GROUP", group);
}

// Both ways end in the same sale of 2750. With "deduct" the invoice shows 3300 and 990 comes off;
// with "deducted" it shows only 2310 (1925 and VAT), and the 990 of the deposit are added to what
// was sold.
test.each([
  ["CLIENT", "deduct", 2750, "USER"],
  ["CLIENT", "deduct", 2750, "LLM"],
  // Its total was read after deduction.
  ["CLIENT", "deducted", 1925, "USER"],
  ["FOURNISSEUR", "deduct", 2750, "USER"],
] as const)(
  "a deposit comes off its invoice that was approved before it came: %s, %s",
  async (side, how, ht, actor) => {
    const sign = side === "CLIENT" ? 1 : -1;
    const invoice = await bring("FACTURE", side, "06-10", ht);
    await pay("07", invoice, sign * 2310);
    // Has to come before the deposit: only an invoice with an approved entry that isn't reversed
    // makes the deposit ask. Otherwise the invoice itself would be the one to ask.
    await desk.approveAll();
    const deposit = await bring("ACOMPTE", side, "05-10", 825);
    const [asked] = await desk.questionsOf(deposit);
    expect(asked?.description).toContain("Cet acompte est-il déduit de la facture FACTURE-1");
    await desk.done(
      "document_action",
      "RESOLVE_BLOCKING",
      { document_id: deposit, code: asked?.code, resolution: { action: `${how} ${invoice}` } },
      actor,
    );
    // The rest of the bill: 2310 + 990 = 3300, which is why nothing is owed at the end.
    await pay("08", deposit, sign * 990);
    await desk.approveAll();

    expect(await desk.balances()).toEqual(
      side === "CLIENT"
        ? { 512: 3300, 706: -2750, 44571: -550 }
        : { 512: -3300, 611: 2750, 44566: 550 },
    );
    // Balances alone wouldn't show a payment left on the wrong paper, such as one owing 990 and
    // the other paid 990 too much.
    expect(await desk.books.rows("SELECT * FROM v_owed")).toEqual([]);
    // Whoever takes the invoice back later means all of it.
    const taken = { document_id: invoice, date_piece: `${desk.year}-12-31` };
    await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", taken);
    expect(await desk.stageOf(invoice)).toBe("reversed");
  },
);

test.each(["CLIENT", "FOURNISSEUR"])(
  "deposits that an approved invoice takes off by its own paper ask nothing, and one more does: %s",
  async (side) => {
    const less = {
      montant_ht: -700,
      taux_tva: "20.00",
      accounting_category: "acompte_fournisseur",
    };
    const lignes_economiques = [{ montant_ht: 3000, taux_tva: "20.00" }, less];
    const invoice = await bring("FACTURE", side, "06-10", 3000, 1, { lignes_economiques });
    await desk.skipPayment(invoice);
    await desk.approveAll();
    // Gives the first question as the deposit comes in, read before its payment is skipped and
    // everything approved. The approval matters for the next deposit, which is weighed against
    // those already there.
    const asked = async (id: string) => {
      const [first] = await desk.questionsOf(id);
      await desk.skipPayment(id);
      await desk.approveAll();
      return first?.code;
    };
    // The 700 on the invoice match no single deposit, so they are used up by age: 200 leaves 500,
    // and the second deposit takes just these. Neither has anything left to ask about but its
    // payment.
    expect(await asked(await bring("ACOMPTE", side, "04-10", 200))).toBe("no_match");
    expect(await asked(await bring("ACOMPTE", side, "05-10", 500, 2))).toBe("no_match");
    expect(await desk.balances()).toMatchObject(side === "CLIENT" ? { 706: -3000 } : { 611: 3000 });
    // Dated after the other two, so the 700 are gone when its turn comes and its whole 500 stay
    // open.
    const [more] = await desk.questionsOf(await bring("ACOMPTE", side, "05-12", 500, 3));
    expect(more?.code).toBe("advance_to_deduct");
  },
);

test("a late deposit is asked about while the cash that paid its invoice waits for approval", async () => {
  const invoice = await bring("FACTURE", "CLIENT", "06-10", 1000);
  await desk.skipPayment(invoice);
  await desk.approve(invoice);
  // What the invoice leaves after the deposit: 1200 − 240 = 960. This entry isn't approved when
  // the deposit comes, and the approved one of the invoice has to be enough for the question.
  const lignes = [{ type: "CASH", amount: 960, date: `${desk.year}-06-20` }];
  await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: invoice, lignes });
  const deposit = await bring("ACOMPTE", "CLIENT", "05-10", 200);
  await desk.done("document_action", "RESOLVE_BLOCKING", {
    document_id: deposit,
    code: "advance_to_deduct",
    resolution: { action: `deduct ${invoice}` },
  });
  await pay("05", deposit, 240);
  await desk.approveAll();
  expect(await desk.balances()).toEqual({ 512: 240, 530: 960, 706: -1000, 44571: -200 });
});

test("a deposit of September is no odd balance once January's invoice takes it off", async () => {
  const [period] = await desk.books.rows<{ period_id: string }>(
    "SELECT id AS period_id FROM period WHERE type = 'EXERCICE' AND start_date = $1",
    [`${desk.year}-01-01`],
  );
  // Searches the whole status of the year for the account of client deposits, wherever it is
  // reported.
  const odd = async () =>
    JSON.stringify(await desk.books.done("workflow_status", period)).includes("4191");
  await pay("09", await bring("ACOMPTE", "CLIENT", "09-10", 500), 600);
  await desk.approveAll();
  expect(await odd()).toBe(true);
  // Replaces the 12-31 given to `bring`, so that the invoice falls on the first day after the year
  // in which the deposit was booked.
  const date_facture = `${Number(desk.year) + 1}-01-01`;
  const invoice = await bring("FACTURE", "CLIENT", "12-31", 2000, 1, { date_facture });
  await desk.done("document_action", "RESOLVE_BLOCKING", {
    document_id: invoice,
    code: "advance_to_deduct",
    resolution: { action: "deduct" },
  });
  // Nothing approves the invoice here: its answer is enough to clear the deposit from the status.
  expect(await odd()).toBe(false);
});

test("an invoice without the late deposit stays as it was approved", async () => {
  const invoice = await bring("FACTURE", "CLIENT", "06-10", 2750);
  await desk.skipPayment(invoice);
  await desk.approve(invoice);
  const deposit = await bring("ACOMPTE", "CLIENT", "05-10", 825);
  const code = "advance_to_deduct";
  const resolution = { action: "keep" };
  await desk.done("document_action", "RESOLVE_BLOCKING", {
    document_id: deposit,
    code,
    resolution,
  });
  // "keep" must not reverse the invoice, as a "deduct" would, and the deposit goes on as a paper
  // of its own.
  expect([await desk.stageOf(invoice), await desk.stageOf(deposit)]).toEqual(["done", "qualified"]);
});

test("an earlier deposit that stays open isn't asked about again with a late one", async () => {
  const resolve = (document_id: string, action: string) =>
    desk.done("document_action", "RESOLVE_BLOCKING", {
      document_id,
      code: "advance_to_deduct",
      resolution: { action },
    });
  await bring("ACOMPTE", "CLIENT", "04-10", 500);
  const invoice = await bring("FACTURE", "CLIENT", "06-10", 2750);
  // Closes the matter of the first deposit. The late answer books the invoice anew, and that must
  // not open this question again.
  await resolve(invoice, "keep");
  await desk.approveAll();
  const late = await bring("ACOMPTE", "CLIENT", "05-10", 825, 2);
  await resolve(late, `deduct ${invoice}`);
  const asked = (await desk.questionsOf(invoice)).map(({ code }) => code);
  expect(asked).not.toContain("advance_to_deduct");
  await desk.approveAll();
  // What is left of deposits is the one that the invoice doesn't take off.
  expect(await desk.balances()).toMatchObject({ 4191: -500, 706: -2750 });
});

test("a deposit that one invoice takes off isn't asked about again once another one is approved", async () => {
  const deposit = await bring("ACOMPTE", "CLIENT", "05-10", 825);
  const other = await bring("FACTURE", "CLIENT", "06-10", 2750);
  const own = await bring("FACTURE", "CLIENT", "07-10", 3000, 2);
  // A bare "deduct" names no deposit, so it stands for all that the question was about, here the
  // only one.
  await desk.done("document_action", "RESOLVE_BLOCKING", {
    document_id: own,
    code: "advance_to_deduct",
    resolution: { action: "deduct" },
  });
  await desk.skipPayment(other);
  await desk.approve(other);
  // The whole deposit in cash, 825 with its VAT. Settling it gives it another occasion to ask, now
  // that the other invoice is approved and could be offered.
  const cash = { doc_id: deposit, amount_settled: 990 };
  await desk.done("reconciliation_action", "MATCH_530_CASH_PAYMENT", cash);
  const asked = (await desk.questionsOf(deposit)).map(({ code }) => code);
  expect(asked).not.toContain("advance_to_deduct");
});

// The balances are the same whether the deposit is gone or corrected. Without it the invoice bills
// all 6000; with 1100 instead of 1000, the deposit bills 1320 and the invoice 4680, again 6000,
// and nothing stays on the account of deposits.
test.each([
  ["CLIENT", "taken back", ["reverse", "answer"], { 411: 6000, 706: -5000, 4458: -1000 }],
  ["FOURNISSEUR", "taken back", ["reverse", "answer"], { 401: -6000, 611: 5000, 4458: 1000 }],
  ["CLIENT", "put right", ["reverse", "correct", "answer"], { 411: 6000, 706: -5000, 4458: -1000 }],
  [
    "CLIENT",
    "put right after the answer",
    ["reverse", "answer", "correct", "answer"],
    { 411: 6000, 706: -5000, 4458: -1000 },
  ],
] as const)(
  "an approved invoice asks about its deposit once that is %2$s: %1$s",
  async (side, _, steps, expected) => {
    const settled = async (id: string) => {
      await desk.skipPayment(id);
      await desk.approve(id);
      return id;
    };
    // Approved before the invoice comes, so here it is the invoice that asks, and its answer holds
    // the deposit that later changes.
    const deposit = await settled(await bring("ACOMPTE", side, "05-10", 1000));
    const invoice = await bring("FACTURE", side, "06-10", 5000);
    const resolve = (code: string, action: string) =>
      desk.done("document_action", "RESOLVE_BLOCKING", {
        document_id: invoice,
        code,
        resolution: { action },
      });
    await resolve("advance_to_deduct", "deduct");
    await settled(invoice);
    const take = {
      reverse: () =>
        desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", {
          document_id: deposit,
          date_piece: `${desk.year}-12-31`,
        }),
      correct: async () => {
        await desk.correct(deposit, { montants: taxed(1100) });
        await desk.approveAll();
      },
      answer: async () => {
        await resolve("deposit_changed", "again");
        await desk.approveAll();
      },
    };
    // One after the other, as each step needs what the last one left: "again" answers a question
    // that only a changed deposit raises.
    for (const step of steps) await take[step]();
    expect(await desk.balances()).toEqual(expected);
    expect(await desk.questionsOf(invoice)).toEqual([]);
  },
);

const resolve = (document_id: string, code: string, action: string) =>
  desk.done("document_action", "RESOLVE_BLOCKING", { document_id, code, resolution: { action } });

test.each([
  ["FOURNISSEUR", "keep", { 611: 3000, 44566: 600, 512: -3600 }],
  ["CLIENT", "keep", { 706: -3000, 44571: -600, 512: 3600 }],
  // Somebody took the deposit off first: the invoice asks once the credit note is there.
  ["FOURNISSEUR", "deduct", { 611: 3000, 44566: 600, 512: -3600 }],
] as const)(
  "a credit note gives a deposit back, and the invoice bills all: %s, %s",
  async (side, how, expected) => {
    // Above zero for money that a client pays, below for what goes to a supplier.
    const sign = side === "CLIENT" ? 1 : -1;
    const deposit = await bring("ACOMPTE", side, "05-10", 1000);
    await pay("05", deposit, sign * 1200);
    const invoice = await bring("FACTURE", side, "06-10", 3000);
    await resolve(invoice, "advance_to_deduct", how);
    await desk.skipPayment(invoice);
    await desk.approveAll();
    const note = await bring("AVOIR", side, "06-11", 1000);
    const [asked] = await desk.questionsOf(note);
    // Amounts are printed with other kinds of spaces, which are made plain before comparing.
    expect(asked?.description.replace(/\s/g, " ")).toBe(
      "Cet avoir reprend-il l’acompte de 1 200,00 € ?",
    );
    await resolve(note, "deposit_credited", deposit);
    await desk.approveAll();
    // Here the invoice was booked without the 1000 that the note now gives back, so it has to be
    // booked again to bill all 3000. After "keep" it already does.
    if (how === "deduct") await resolve(invoice, "deposit_changed", "again");
    // One movement settles both papers: 3600 of the invoice less 1200 of the note. With the 1200
    // paid in May, the bank comes to 3600.
    const { txn_id } = await desk.movement("07", sign * 2400);
    const items = [
      { role: "PAYMENT", amount_eur: 3600, document_id: invoice },
      { role: "CREDIT_NOTE", amount_eur: 1200, document_id: note },
    ];
    await desk.done("reconciliation_action", "CREATE_GROUP", {
      txn_id,
      items,
      justification: "Relevé",
    });
    await desk.approveAll();
    expect(await desk.balances()).toEqual(expected);
    expect(await desk.books.rows("SELECT * FROM v_owed")).toEqual([]);
  },
);

test("a credit note that says itself that it gives a deposit back goes where that one stands", async () => {
  const accounting_category = "immo_corporelle_materiel";
  const deposit = await bring("ACOMPTE", "FOURNISSEUR", "05-10", 1000, 1, { accounting_category });
  const note = await bring("AVOIR", "FOURNISSEUR", "06-11", 1000, 1, {
    accounting_category: "acompte_fournisseur",
  });
  expect((await desk.entriesOf(deposit))[0]?.lines).toContain("238 1000");
  // The note's own category speaks only of a supplier's deposit; the account has to follow the
  // deposit it gives back, or 1000 would stay on 238.
  expect((await desk.entriesOf(note))[0]?.lines).toContain("238 -1000");
  const invoice = await bring("FACTURE", "FOURNISSEUR", "06-10", 3000, 1, { accounting_category });
  const asked = (await desk.questionsOf(invoice)).map(({ code }) => code);
  // The −1000 of the note equal the deposit and close it, so the invoice has none left to take
  // off.
  expect(asked).toEqual(["immobilisation_pending"]);
});

test("a deposit can be read again while its invoice waits", async () => {
  const invoice = await bring("FACTURE", "CLIENT", "06-10", 2750);
  const deposit = await bring("ACOMPTE", "CLIENT", "05-10", 825);
  // The type stays the same, so only the reading is done anew, and the invoice must neither lose
  // its question nor get it twice.
  const [type, reannotate] = ["ACOMPTE_CLIENT", true];
  await desk.books.done("entity_action", {
    entity: "document",
    action: "RECLASSIFY_DOCUMENT",
    params: { document_id: deposit, segments: [{ type, reannotate }] },
  });
  expect((await desk.questionsOf(invoice)).map(({ code }) => code)).toEqual(["advance_to_deduct"]);
});

test("an approved credit note asks about a deposit that comes later, and once more when that is gone", async () => {
  const note = await bring("AVOIR", "FOURNISSEUR", "06-11", 1000);
  await desk.skipPayment(note);
  await desk.approve(note);
  const deposit = await bring("ACOMPTE", "FOURNISSEUR", "05-10", 1000);
  await resolve(note, "deposit_credited", deposit);
  await desk.skipPayment(deposit);
  await desk.approveAll();
  // Deposit and note cancel out on every account, 1200 against 1200 with the supplier.
  expect(await desk.balances()).toEqual({});
  const taken = { document_id: deposit, date_piece: `${desk.year}-12-31` };
  await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", taken);
  // With the deposit reversed the note has nothing to give back, so it asks again, and "keep"
  // makes it an ordinary credit on the expense: 1000 and 200 of VAT.
  await resolve(note, "deposit_credited", "keep");
  await desk.approveAll();
  expect(await desk.balances()).toEqual({ 401: 1200, 611: -1000, 4458: -200 });
});
