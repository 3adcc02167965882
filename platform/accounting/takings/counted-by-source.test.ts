/*
 * Runs invoices and till closings through one bookkeeping and checks that a sale found in both is
 * counted once. Papers are told in a chosen order, the questions they raise are answered by code,
 * and what is left gets approved. The outcome is read from account balances, document stages, VAT
 * returns or the questions themselves. All tests share one desk, so each restarts it before
 * telling anything; without that, answers given earlier would settle later questions.
 */
import { expect, test } from "vitest";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";
import { taxed } from "../testing/monthly-papers";
import { correlationOf, undo } from "../testing/recorder";
import { openMovements, statement, type Telling } from "../testing/tellings";
import { deposit, sale, takings } from "../testing/usual-papers";

const service = { accounting_category: "prestation_services", settlement_channel: "bank" };

/**
 * Takes the amount with 20 % tax and hands on the net one: 1200 gives 1000, the figure that the
 * income checks add up.
 */
const closing = (day: string, gross: number) => takings(`Z ${day}`, day, gross / 1.2, service);

/**
 * What is passed in more is spread last, so it can replace the date or the category as well as add
 * a due date, a receiver or lines.
 */
const invoice = (numero_facture: string, gross: number, description: string, more: object = {}) =>
  sale({
    ...service,
    numero_facture,
    date_facture: "03-12",
    montants: taxed(gross / 1.2),
    description,
    ...more,
  });

/**
 * The three differ in what they tell of their payment: the first names the card, the second has a
 * due date and so counts beside the till, the third says nothing and has to be asked about. Net
 * they are 100, 200 and 300.
 */
const byCard = invoice("F-1", 120, "Réparation, payée par carte");
const later = invoice("F-2", 240, "Réparation", { date_echeance: "04-11" });
const untold = invoice("F-3", 360, "Réparation");

const desk = await openFreshBookkeeping();

interface Asked {
  readonly id: string;
  readonly code: string;
}

/**
 * Answers the oldest open question of the two codes and looks again, because one answer may settle
 * others or raise a new one. The codes come back in the order they were met, so tests can check
 * that nothing was asked twice. Other codes, such as takings_awaited, are left alone. An answer
 * that leaves its question open would keep the loop running.
 */
async function answerAll(answers: Readonly<Record<string, string>>): Promise<readonly string[]> {
  const asked: string[] = [];
  for (;;) {
    const [one] = await desk.books.rows<Asked>(
      `SELECT id, question->>'code' AS code FROM document, jsonb_array_elements(blocking_reasons) AS question
       WHERE question->>'code' IN ('invoices_counted', 'sold_at_till') ORDER BY created_at LIMIT 1`,
    );
    if (!one) return asked;
    asked.push(one.code);
    const resolution = { action: answers[one.code] };
    await desk.done("document_action", "RESOLVE_BLOCKING", {
      document_id: one.id,
      code: one.code,
      resolution,
    });
  }
}

/**
 * Sales are credits and stand as negative balances, hence the sign. An account without entries is
 * read as zero.
 */
const sold = async () => -((await desk.balances("^706"))["706"] ?? 0);

/**
 * Takes whichever source comes first, so it suits tests that tell of a single till.
 */
const source = async () => {
  const [found] = await desk.books.rows<{ id: string }>("SELECT id FROM sales_source");
  return found?.id;
};
/**
 * Changes the word on the till itself, without any paper asking. With since, what was said before
 * stays valid for earlier days.
 */
const tell = async (answer: string, since?: string) =>
  desk.books.done("entity_action", {
    entity: "sales_source",
    action: "PATCH",
    params: { id: await source(), patch: { answer: { about: "invoices", answer, since } } },
  });

// Net, the closing is 1000 and the invoices are 100, 200 and 300. With "all" the closing holds
// them: 1000. With "paid" the one due later is added, while the untold one is asked about and
// rejected: 1000 + 200. With "none" everything adds up to 1600.
test.each([
  ["all", 1000, ["invoices_counted"]],
  ["paid", 1200, ["invoices_counted", "sold_at_till"]],
  ["none", 1600, ["invoices_counted"]],
])(
  "a till that counts invoices (%s) is asked about once, in either order",
  async (which, income, questions) => {
    const papers = [byCard, later, untold, closing("03-14", 1200)];
    for (const told of [papers, papers.toReversed()]) {
      // Approving after each paper means that the answer meets invoices already in the books,
      // which it then has to take back.
      for (const isApproved of [false, true]) {
        await desk.restart();
        const asked: string[] = [];
        for (const paper of told) {
          await paper.tell(desk);
          asked.push(...(await answerAll({ invoices_counted: which, sold_at_till: "reject" })));
          if (isApproved) await desk.approveAll();
        }
        await desk.approveAll();
        expect({ isApproved, asked, income: await sold() }).toEqual({
          isApproved,
          asked: questions,
          income,
        });
      }
    }
  },
);

test("beside a till, its card terminal and a shop on the net, invoices ask about the till, which settles the rest", async () => {
  const told = (sales_source: string) =>
    takings(`Relevé ${sales_source}`, "03-31", 500, { ...service, sales_source });
  await desk.restart();
  for (const paper of [told("cards"), told("shop"), closing("03-31", 1500), byCard, later]) {
    await paper.tell(desk);
  }
  // Once the till counts all invoices, that outranks the open questions about the card terminal
  // and the shop, so neither is asked.
  expect(await answerAll({ invoices_counted: "all" })).toEqual(["invoices_counted"]);
  // Now the invoices come first. Under "paid" their own texts decide, one by its card and one by
  // its due date, so sold_at_till doesn't come up.
  await desk.restart();
  for (const paper of [byCard, later, closing("03-31", 1500), told("cards")])
    await paper.tell(desk);
  // Whether the till has what the terminal tells is asked of that one's paper.
  expect(await answerAll({ invoices_counted: "paid" })).toEqual(["invoices_counted"]);
});

test("an invoice that is taken back for the till says nothing of how the next one is paid", async () => {
  await desk.restart();
  for (const paper of [closing("03-14", 1200), byCard]) await paper.tell(desk);
  await answerAll({ invoices_counted: "paid" });
  const next = { date_facture: "04-09" };
  const document_id = await invoice("F-4", 120, "Réparation, payée par carte", next).tell(desk);
  const code = "takings_awaited";
  // April has no closing yet, so the invoice would wait; skipping that lets it be approved before
  // its closing arrives.
  await desk.done("document_action", "SKIP_BLOCKING", { document_id, code });
  await desk.approveAll();
  await closing("04-14", 600).tell(desk);
  expect(await answerAll({ sold_at_till: "reject" })).toEqual(["sold_at_till"]);
  // Dated 03-12, this one looks up to 31 days ahead for an earlier answer and so finds the invoice
  // of 04-09. That one named the card itself, so its answer is no habit to follow and the question
  // is asked.
  await untold.tell(desk);
  expect(await answerAll({ sold_at_till: "keep" })).toEqual(["sold_at_till"]);
});

test("what guests paid at the desk says nothing of firms, whose invoices ask by themselves once", async () => {
  await desk.restart();
  const told = (numero_facture: string, nom: string) =>
    invoice(numero_facture, 120, "Séjour", { receiver: { nom } }).tell(desk);
  await closing("03-14", 1200).tell(desk);
  await told("F-1", "Jean Dupont");
  const asked = ["invoices_counted", "sold_at_till"];
  expect(await answerAll({ invoices_counted: "paid", sold_at_till: "reject" })).toEqual(asked);
  // The second guest follows the answer given for the first one and is set aside without a
  // question. The firm after him isn't measured by guests and asks for itself.
  await told("F-2", "Lina Roux");
  await told("F-3", "Concept Lila SARL");
  expect(await answerAll({ sold_at_till: "keep" })).toEqual(["sold_at_till"]);
  // The same customer's last invoice was kept, which settles this one. Had another firm's been
  // kept, it would still be asked about.
  await told("F-4", "Concept Lila SARL");
  expect(await answerAll({ sold_at_till: "keep" })).toEqual([]);
  expect(await desk.books.rows("SELECT FROM document WHERE stage = 'rejected'")).toHaveLength(2);
});

test("the next month's invoices wait for the till, and count again when it was another program", async () => {
  await desk.restart();
  const bring = async (...papers: readonly Telling[]) => {
    for (const paper of papers) await paper.tell(desk);
    return answerAll({ invoices_counted: "all" });
  };
  await bring(byCard, closing("03-14", 1200));
  const next = await desk.bring("FACTURE_CLIENT", {
    ...service,
    numero_facture: "F-4",
    date_facture: `${desk.year}-04-09`,
    montants: taxed(100),
    description: "Réparation",
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: "Librairie du Port" },
  });
  // Reads all codes of the document, since answerAll would pass over takings_awaited.
  const codes = async () =>
    (
      await desk.books.rows<{ codes: unknown }>(
        "SELECT jsonb_path_query_array(blocking_reasons, '$[*].code') AS codes FROM document WHERE id = $1",
        [next],
      )
    )[0]?.codes;
  expect(await codes()).toEqual(["takings_awaited"]);
  expect(await bring(closing("04-14", 600))).toEqual([]);
  expect(await desk.stageOf(next)).toBe("rejected");
  // From April on the till holds no invoices, so the rejected one returns. March keeps its old
  // answer: 1000 with the card invoice inside, then 500 for the April closing and 100 for the
  // invoice.
  await tell("none", `${desk.year}-04-01`);
  await desk.approveAll();
  expect(await sold()).toBe(1000 + 500 + 100);
});

test("an answer that took back approved sales isn't undone: the former one brings them back", async () => {
  await desk.restart();
  for (const paper of [byCard, closing("03-14", 1200)]) await paper.tell(desk);
  await answerAll({ invoices_counted: "none" });
  await desk.approveAll();
  const said = await tell("all");
  // Read without approving anything: the new answer takes the approved 100 out at once. On the way
  // back the sale has to be approved again.
  expect(await sold()).toBe(1000);
  expect(await undo(desk.books, correlationOf(said))).toMatchObject({
    suggested_alternative: expect.stringContaining("Redonnez l’ancienne réponse"),
  });
  await tell("none");
  await desk.approveAll();
  expect(await sold()).toBe(1100);
});

test("an invoice is in the closing of its week, which may come after the answer", async () => {
  await desk.restart();
  for (const paper of [closing("03-07", 600), later]) await paper.tell(desk);
  await answerAll({ invoices_counted: "all" });
  const aside = () =>
    desk.books.rows(
      "SELECT metadata->>'rejection_reason' AS reason FROM document WHERE stage = 'rejected'",
    );
  expect(await aside()).toEqual([{ reason: "Compris dans «\u00a0Z 03-07\u00a0»" }]);
  // The invoice of 03-12 was first put into the closing of 03-07, the only one there. The closing
  // of 03-21 is told before that of 03-14, so the check shows that the day decides and not the
  // order of arrival.
  for (const day of ["03-21", "03-14"]) await closing(day, 600).tell(desk);
  expect(await aside()).toEqual([{ reason: "Compris dans «\u00a0Z 03-14\u00a0»" }]);
});

/**
 * Hands back the result as it is, errors included, because an open question is expected to hold
 * the return up. The id is selected as period_id so that the row can be spread into the call.
 */
async function prepare() {
  const [period] = await desk.books.rows<{ period_id: string }>(
    "SELECT id AS period_id FROM period WHERE type = 'TVA' AND start_date = $1",
    [`${desk.year}-03-01`],
  );
  return desk.call("fiscal_action", "PREPARE", { ...period, form_code: "CA3" });
}

test("the month's return waits for the answer, also where its invoices were approved", async () => {
  await desk.restart();
  for (const paper of [byCard, closing("03-14", 1200)]) {
    await paper.tell(desk);
    await desk.approveAll();
  }
  expect(await prepare()).toMatchObject({ status: "ERROR" });
  await answerAll({ invoices_counted: "all" });
  await desk.approveAll();
  expect(await prepare()).toMatchObject({ status: "OK" });
});

/**
 * Needs the questions answered and the papers approved first, or there is no declaration to
 * submit.
 */
const file = async () => {
  const { declaration_id } = await prepare();
  await desk.done("fiscal_action", "SUBMIT", { declaration_id });
};

test("who learns that a filed return counted sales twice is told to correct it", async () => {
  await desk.restart();
  const goods = { accounting_category: "vente_marchandises" };
  // Its category differs from that of the closing, so finding the sale in both can't depend on
  // equal categories.
  const tyres = invoice("F-6", 120, "Pneus, payés par carte", goods);
  for (const paper of [tyres, closing("03-14", 1200)]) await paper.tell(desk);
  await answerAll({ invoices_counted: "none" });
  await desk.approveAll();
  await file();
  const { to_check } = await tell("all");
  expect(to_check).toEqual([expect.stringContaining("la déclaration déposée est à corriger")]);
  await desk.approveAll();
  const returns = await desk.books.rows("SELECT state FROM fiscal_declaration");
  expect(returns).toEqual([{ state: "NEEDS_REVISION" }]);
});

test("invoices stay as they were filed: a closing that comes later counts what they lack", async () => {
  await desk.restart();
  for (const paper of [byCard, later]) await paper.tell(desk);
  await desk.approveAll();
  await file();
  // The filed invoices keep their 300 net. The three closings come to 516 with tax, of which the
  // invoices' 360 is already declared: 156 is left, or 130 net. The last one told has an earlier
  // day, which may shift the shares between closings but not their sum.
  for (const paper of [closing("03-14", 360), closing("03-21", 96)]) {
    await paper.tell(desk);
    await answerAll({ invoices_counted: "all" });
  }
  await closing("03-13", 60).tell(desk);
  await desk.approveAll();
  expect(await sold()).toBe(300 + 130);
});

test("so does one of which its owner says only now that it was paid at the desk", async () => {
  await desk.restart();
  const invoiced = await untold.tell(desk);
  await desk.approveAll();
  await file();
  await closing("03-14", 480).tell(desk);
  const asked = ["invoices_counted", "sold_at_till"];
  expect(await answerAll({ invoices_counted: "paid", sold_at_till: "reject" })).toEqual(asked);
  await desk.approveAll();
  // The invoice stays approved although it was paid at the desk, as its month is filed. The
  // closing gives way instead: 400 net less the 300 declared leaves 100.
  expect([await desk.stageOf(invoiced), await sold()]).toEqual(["done", 300 + 100]);
});

test("a customer's transfer pays his invoice again, once the till was said not to count it", async () => {
  await desk.restart();
  await closing("03-14", 1200).tell(desk);
  const invoiced = await later.tell(desk);
  await answerAll({ invoices_counted: "paid" });
  const paid = await statement(["03-28", "VIR LIBRAIRIE DU PORT", 240]).tell(desk);
  for (const txn_id of await openMovements(desk, paid)) {
    await desk.done("reconciliation_action", "RECONCILE_DOC", {
      doc_id: invoiced,
      lignes: [{ type: "TXN", txn_id, amount: 240 }],
    });
  }
  await desk.approveAll();
  const vat = async () => (await desk.balances("^445"))["44571"];
  expect(await vat()).toBe(-240);
  // The closing carries 200 of VAT and the invoice 40. While the till counts all invoices those 40
  // are inside the 200; back at "paid" they stand beside it again.
  for (const [which, due] of [
    ["all", -200],
    ["paid", -240],
  ] as const) {
    await tell(which);
    await desk.approveAll();
    expect({ which, vat: await vat() }).toEqual({ which, vat: due });
  }
});

// The closing is 1200 with tax. Cards for all of it leave no room for a transfer, so the invoice
// of 200 net counts by itself and the customer's later one of 100 follows: 1300. Cards for 960
// leave 240 owed, just what he transfers, so income stays 1000.
test.each([
  ["all of the closing: his invoices aren't in there", 1200, 1300],
  ["less: he bought on account, and owes the rest", 960, 1000],
])("a customer transfers his invoice where cards paid %s", async (_, paid_by_card, income) => {
  await desk.restart();
  await takings("Z 03-14", "03-14", 1000, { ...service, paid_by_card }).tell(desk);
  const invoiced = await later.tell(desk);
  const next = { date_facture: "03-20", date_echeance: "04-19" };
  const notPaidYet = await invoice("F-7", 120, "Réparation", next).tell(desk);
  await answerAll({ invoices_counted: "all" });
  await statement(["03-28", "VIR LIBRAIRIE DU PORT", 240]).tell(desk);
  const { movements } = await desk.call("reconciliation_action", "LIST_OPEN_MOVEMENTS", {});
  const [{ txn_id, likely }] = movements as unknown as readonly [
    { readonly txn_id: string; readonly likely: readonly { readonly items: readonly object[] }[] },
  ];
  const items = likely[0]?.items;
  const told = { txn_id, items, justification: "Relevé" };
  const { group_id, to_check } = await desk.done("reconciliation_action", "CREATE_GROUP", told);
  const isApart = income > 1000;
  expect(to_check).toEqual(
    isApart ? [expect.stringContaining("Caisse et encaissements")] : undefined,
  );
  // Chosen by mistake, it goes back into the till.
  await desk.done("reconciliation_action", "CANCEL_GROUP", { group_id, reason: "Erreur" });
  for (const id of [invoiced, notPaidYet]) expect(await desk.stageOf(id)).toBe("rejected");
  // The same movement and items are used again, which works because cancelling opened them up.
  await desk.done("reconciliation_action", "CREATE_GROUP", told);
  await desk.approveAll();
  expect(await sold()).toBe(income);
});

test("an invoice whose rest was paid at the till stays for the deposit that it takes off", async () => {
  await desk.restart();
  const line = (accounting_category: string, montant_ht: number) => ({
    accounting_category,
    montant_ht,
    taux_tva: "20.00",
  });
  // 500 less the deposit of 150 is 350 net, or the 420 paid by card. That rest is in the till's
  // 1000, while the 150 taken off isn't, so sales end at 1150 and nothing is left on 4191.
  const lignes_economiques = [line("prestation_services", 500), line("acompte_fournisseur", -150)];
  const stay = invoice("F-5", 420, "Séjour, solde payé par carte", { lignes_economiques });
  for (const paper of [
    deposit({ ...service, numero_facture: "A-1", date_facture: "02-12", montants: taxed(150) }),
    closing("03-14", 1200),
    stay,
  ]) {
    await paper.tell(desk);
    await answerAll({ invoices_counted: "all" });
  }
  await desk.approveAll();
  expect(await desk.balances("^(4191|706)")).toEqual({ "706": -1150 });
});

// With tax the closing is 1200. Payments of 1100 and 100 cover it, so an invoice due later can't
// be inside and "paid" is offered first. With 900 and 100, 200 may still be owed, and "all" comes
// first.
test.each([
  ["all of it was paid by card and in cash", { paid_by_card: 1100, paid_in_cash: 100 }, "paid"],
  ["a part of it may be owed", { paid_by_card: 900, paid_in_cash: 100 }, "all"],
])(
  "an invoice that is paid later isn't offered as one of a closing where %s",
  async (_, means, first) => {
    await desk.restart();
    const channel = { settlement_channel: "company_cash_530" };
    const till = takings("Z 03-14", "03-14", 1000, { ...service, ...channel, ...means });
    const id = await till.tell(desk);
    await later.tell(desk);
    const [asked] = await desk.questionsOf(id);
    expect(asked).toMatchObject({ code: "invoices_counted" });
    expect(asked?.resolution_schema?.choices?.[0]?.value).toBe(first);
  },
);
