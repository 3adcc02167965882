/*
 * Drives a bookkeeping through its own actions and checks what it then tells its owner: the titles
 * of the action plan, whether a period can close, which deadlines stand and which figures the
 * start shows. All tests go through the one desk opened below. A test brings papers, bank
 * movements or answers, has the entries approved where they must count, then reads the state
 * afresh from workflow_status or by SQL. The order of steps is mostly the subject itself: the same
 * payment, answer or bill means something else before a filing, a closing or an undo than after
 * it. Expected amounts follow from the numbers written in each test, and several dates are
 * reckoned from today so that the outcome doesn't hang on the day of the run.
 */
import { expect, test } from "vitest";
import { FISCAL_DEADLINES_SQL } from "../../../renderer/foundation/database/fiscal-deadlines-sql";
import type { FiscalDeadline } from "../../../renderer/foundation/fiscal-deadline";
import { companyFiguresSql } from "../../../renderer/session/start/figures-sql";
import { entryAmount } from "../core/entry-amount";
import { addDays, todayIso } from "../records/days";
import type { WorkflowPresentation } from "../records/workflow";
import { monthlyRegime } from "../testing/books";
import { takeOver } from "../testing/former-books";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";
import { taxed } from "../testing/monthly-papers";
import { bringBalances } from "../testing/newcomer";
import { correlationOf, undo } from "../testing/recorder";

const desk = await openFreshBookkeeping();

/** Titles of all actions with their periods, of the whole company or of one period. */
async function plan(period_id?: string): Promise<string[]> {
  const scope = period_id ? { period_id } : { scope: "global" };
  const { presentation } = await desk.books.done("workflow_status", scope);
  // The summary isn't a list of actions, so it is taken out first. Whatever keys remain must hold
  // arrays, because each of them is mapped below.
  const { diagnostics_summary: _, ...buckets } = (presentation as WorkflowPresentation).action_plan;
  // Each line reads "label | title", such as "TVA T1 … | Corriger …". Tests rely on that separator
  // to tell the period from the title and to match a period by its beginning.
  return Object.values(buckets).flatMap((actions) =>
    actions.map(({ title, business_scope: { label } }) => [label, title].join(" | ")),
  );
}

/**
 * Gives undefined when the answer carries no period_status. That is why the tests compare with
 * true or false exactly instead of checking for a falsy value.
 */
async function isClosable(period_id: string) {
  const { presentation } = await desk.books.done("workflow_status", { period_id });
  return (presentation as WorkflowPresentation).period_status?.closable;
}

async function periodOf(label: string): Promise<string> {
  // A label that no period bears doesn't fail here, so a misspelt one shows up later, in whatever
  // the caller does with the result. If several periods had the same label, the first row would
  // win, in no stated order.
  const [period] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE metadata->>'label' = $1",
    [label],
  );
  return period?.id ?? "";
}

/**
 * Takes a return through its whole way: the preparation yields the declaration_id that the
 * submission needs, and what then waits for approval is approved. With regenerate set, the same
 * return can be filed a second time, as the first test does after its correction.
 */
async function file(label: string, form_code: string) {
  const params = { period_id: await periodOf(label), form_code, regenerate: true };
  const { declaration_id } = await desk.done("fiscal_action", "PREPARE", params);
  await desk.done("fiscal_action", "SUBMIT", { declaration_id });
  await desk.approveAll();
}

/**
 * Signed amounts: above zero is a debit, below zero a credit. The lines of an entry have to sum to
 * zero to balance, as in 500 + 100 - 600.
 */
type Lines = readonly (readonly [account: string, amount: number])[];

/**
 * Creates the entry but approves nothing, so it is still waiting when this resolves. The day also
 * serves as wording and justification, since no test looks at those.
 */
const propose = (day: string, ...lignes: Lines) =>
  desk.done("od_manual_action", "CREATE", {
    type_od: "autre",
    date_piece: day,
    libelle: day,
    justification: day,
    lignes: lignes.map(([compte, amount]) => ({
      compte,
      ...(amount > 0 ? { debit: amount } : { credit: -amount }),
    })),
  });

/**
 * The approval names no entry, so it isn't limited to the one just written. Where a proposal has
 * to stay pending, use propose alone, as the test of the corporate tax does.
 */
const write = async (day: string, ...lignes: Lines) => {
  await propose(day, ...lignes);
  await desk.approveAll();
};

/**
 * Narrows the plan to corrections and reopenings, so that exact comparisons don't break on the
 * many other things a plan may ask.
 */
const toCorrect = (titles: readonly string[]) =>
  titles.filter((title) => /Corriger|Rouvrir/.test(title));

test("a filed return that the books no longer say is in the plan until it is corrected", async () => {
  const { year } = desk;
  const quarterly = { ...monthlyRegime, regime_tva: "TRIMESTRIEL" };
  // The quarterly regime has to be set before the period is looked up, since the label "TVA T1"
  // belongs to a quarter.
  await desk.books.done("init_fiscal_config", quarterly);
  const quarter = `TVA T1 ${year}`;
  const period_id = await periodOf(quarter);
  await file(quarter, "CA3");
  expect(toCorrect(await plan())).toEqual([]);

  // Dated within the quarter that was just filed, this purchase adds 100 of deductible VAT on
  // 44566 that the submitted CA3 doesn't contain. That difference is what calls for a correction.
  await write(`${year}-02-10`, ["607", 500], ["44566", 100], ["401", -600]);
  const correction = `${quarter} | Corriger la déclaration de TVA (CA3)`;
  expect(toCorrect(await plan())).toEqual([correction]);
  expect(await isClosable(period_id)).toBe(false);

  // The closing goes through although the quarter was just told as not closable. The need to
  // correct isn't lost by it: it turns into the proposal to reopen, and the correction itself
  // comes back after REOPEN.
  await desk.done("period_action", "CLOSE", { period_id });
  expect(toCorrect(await plan())).toEqual([`${quarter} | Rouvrir «\u00a0${quarter}\u00a0»\u00a0?`]);
  await desk.done("period_action", "REOPEN", { period_id, reason: "Facture tardive" });
  expect(toCorrect(await plan(period_id))).toEqual([correction]);
  expect(await isClosable(period_id)).toBe(false);
  const prepared = { period_id, form_code: "CA3", regenerate: true };
  // A new preparation changes the request from correcting to filing. Undoing that preparation must
  // bring the correction back, otherwise a return begun and dropped would hide that the filed one
  // is outdated.
  const begun = await desk.done("fiscal_action", "PREPARE", prepared);
  expect(await plan(period_id)).toContain(`${quarter} | Déposer la déclaration de TVA (CA3)`);
  expect(await undo(desk.books, correlationOf(begun))).toMatchObject({ status: "OK" });
  expect(toCorrect(await plan(period_id))).toEqual([correction]);
  // The second filing takes the late purchase in, so books and return agree again and the plan
  // falls silent.
  await file(quarter, "CA3");
  expect(toCorrect(await plan())).toEqual([]);

  // Nothing changed in between: nothing is to correct, before its closing or after.
  await desk.done("period_action", "CLOSE", { period_id });
  await desk.done("period_action", "REOPEN", { period_id, reason: "Pour voir" });
  expect(toCorrect(await plan())).toEqual([]);
  expect(await isClosable(period_id)).toBe(true);
  await desk.done("period_action", "CLOSE", { period_id });
  expect(toCorrect(await plan())).toEqual([]);
});

test("one annual return is due, and the bank's own balance is compared with the books", async () => {
  const { year } = desk;
  const label = `Exercice ${year}`;
  const period_id = await periodOf(label);
  // The regime of the annual return is answered twice on purpose. A return was already prepared
  // under the first answer, and after the second one the plan may name just the simplified return,
  // not both.
  const choose = (regime_fiscal: string) =>
    desk.done("fiscal_action", "CONFIRM_LIASSE_REGIME", { period_id, regime_fiscal });
  await choose("RN");
  await desk.done("fiscal_action", "PREPARE", { period_id, form_code: "LIASSE_RN" });
  await choose("RSI");
  expect((await plan()).filter((title) => title.includes("liasse"))).toEqual([
    `${label} | Préparer la liasse fiscale simplifiée`,
  ]);

  // The direction follows from the sign, while the amount keeps its sign as well: -95 goes out as
  // a DEBIT of -95. Without a poste the line names no part of the account.
  const balance = (day: string, montant: number, poste?: string) => ({
    type: "SOLDE",
    date_operation: `${year}-${day}`,
    libelle: "Solde",
    montant,
    poste,
    sens: montant < 0 ? "DEBIT" : "CREDIT",
  });
  const iban = "FR7630006000011234567890189";
  // At the end of December the two parts of the account add up: 300 - 95 = 205. Nothing was booked
  // for this account, so the books stand at 0, and both numbers must appear in the message
  // expected below.
  await desk.bring("RELEVE_BANCAIRE", {
    iban,
    operations: [
      ...[balance("12-01", 300), balance("12-31", 300, "PRINCIPAL")],
      ...[balance("12-01", -95, "Carte"), balance("12-31", -95, "Carte")],
    ],
  });
  const { presentation } = await desk.books.done("workflow_status", { period_id });
  // The whole answer is searched as text, so the test holds wherever in the presentation the
  // remark is placed.
  expect(JSON.stringify(presentation)).toContain(
    `la banque indique 205,00\u00a0€ au 31/12/${year}, les comptes 0,00\u00a0€`,
  );
});

test("months without movement, for which the bank sends nothing, aren't asked for", async () => {
  const { year } = desk;
  // Builds a statement that is consistent in itself: opening balance, one credit in mid-month,
  // closing balance of opening plus amount. It ends on the 28th, a day that every month has,
  // unless another end is given.
  const statement = (month: string, opening: number, amount: number, end = `${month}-28`) => {
    const line = (type: string, day: string, libelle: string, montant: number) => ({
      type,
      date_operation: `${year}-${day}`,
      libelle,
      montant,
      sens: "CREDIT",
    });
    return desk.bring("RELEVE_BANCAIRE", {
      iban: "FR7630006000011234567890189",
      operations: [
        line("SOLDE", `${month}-01`, "Ancien solde", opening),
        line("MOUVEMENT", `${month}-15`, `Virement ${month}`, amount),
        line("SOLDE", end, "Nouveau solde", opening + amount),
      ],
    });
  };
  // January closes at 350.30 and April opens there, so February and March had no movement. April
  // closes at 360.30 but July opens at 900, so May and June are missing. July closes at 910, where
  // October opens, which clears August and September. The last statement runs to 31 December and
  // covers the rest. That leaves 2 months to ask for.
  await statement("01", 300.1, 50.2);
  await statement("04", 350.3, 10);
  await statement("07", 900, 10);
  // Its quiet months stand on the last one too.
  await statement("10", 910, 10, "12-31");
  const { presentation } = await desk.books.done("workflow_status", {
    period_id: await periodOf(`Exercice ${year}`),
  });
  // In the first months of a year its returns are still to come.
  const { quick_actions, soon, later } = (presentation as WorkflowPresentation).action_plan;
  // The request may stand in any of these three lists, depending on how near its deadline is on
  // the day of the run, so they are searched together.
  const actions = [...quick_actions, ...soon, ...later];
  // Something happened in May or June: the balance isn't the same.
  expect(actions.find(({ family }) => family === "bank.import_statements")?.summary).toBe(
    "2 relevés mensuels manquent.",
  );
});

test("an export of half a month doesn't tell that month, until its other half comes", async () => {
  const month = `${desk.year}-12`;
  // The number of the day is date, wording and amount at once. It is put into the date without
  // padding, so it needs two digits. A day given twice yields two equal movements, which is how
  // the export below has two on some days.
  const half = (...days: readonly number[]) =>
    desk.bring("RELEVE_BANCAIRE", {
      iban: "FR7630006000011234567890189",
      operations: days.map((day) => ({
        type: "MOUVEMENT",
        date_operation: `${month}-${day}`,
        libelle: `CB ${day}`,
        sens: "DEBIT",
        montant: day,
      })),
    });
  // Picks the span of days out of the request, from "du 1…" up to the closing quote. It is
  // undefined when no such span is asked for.
  const asked = async () => {
    const period_id = await periodOf(`TVA décembre ${desk.year}`);
    const { presentation } = await desk.books.done("workflow_status", { period_id });
    return JSON.stringify(presentation).match(/: (du 1[^"]*)"/)?.[1];
  };
  // Movements from the 10th to the 15th settle the first half, though nothing is dated before the
  // 10th: what remains is the 16th to the 31st. The next three movements settle that half as well,
  // though the last of them falls on the 28th.
  await half(10, 10, 11, 11, 12, 12, 13, 14, 15);
  expect(await asked()).toBe(`du 16 au 31 décembre ${desk.year}`);
  await half(17, 22, 28);
  expect(await asked()).toBeUndefined();
});

// Both accounts get the same label, and their last four digits are what can tell them apart. Each
// also gets one movement in January, so that later statements are missing for both.
test("accounts that the owner calls the same are told apart where their statements are asked for", async () => {
  const context = { reason: "Deux banques" };
  for (const iban of ["FR7630006000011234567890189", "FR7630004000031234567890143"]) {
    const params = { label: "Compte courant", iban };
    const account = { entity: "bank_account", action: "CREATE", params, context };
    await desk.books.done("entity_action", account);
    const fee = { type: "MOUVEMENT", date_operation: `${desk.year}-01-15`, libelle: "Frais" };
    await desk.bring("RELEVE_BANCAIRE", {
      iban,
      operations: [{ ...fee, montant: 5, sens: "DEBIT" }],
    });
  }
  const { presentation } = await desk.books.done("workflow_status", {
    period_id: await periodOf(`Exercice ${desk.year}`),
  });
  // Takes the name up to the " : " that follows it and leaves that separator out. Compared as
  // sets, the names may occur several times and in any order. Without a match the set is empty and
  // the comparison fails.
  const asked = JSON.stringify(presentation).match(/Compte courant[^":]*(?= : )/g);
  expect(new Set(asked)).toEqual(new Set(["Compte courant 0189", "Compte courant 0143"]));
});

test("a payment told after its month was closed asks for that month, with its VAT", async () => {
  const { year } = desk;
  const month = `TVA mars ${year}`;
  const service = await desk.invoice();
  await desk.approve(service);
  // March has to be closed before the payment is brought. The test is about a payment that arrives
  // afterwards and can't enter the closed month by itself.
  await desk.done("period_action", "CLOSE", { period_id: await periodOf(month) });
  const paid = await desk.movement("03", -120);
  const lignes = [{ type: "TXN", txn_id: paid.txn_id, amount: 120 }];
  await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: service, lignes });
  // The pattern also lets through requests about movements or payments. The exact comparison
  // thereby shows that the reopening stands alone and the same payment isn't asked about twice.
  const held = async () =>
    (await plan()).filter((title) => /Rouvrir|mouvements|paiements/.test(title));
  // The 120 paid are 100 plus 20 of VAT, and the title names those 20 as the reason to reopen.
  expect(await held()).toEqual([
    `${month} | Rouvrir ${month}\u00a0: 20,00\u00a0€ de TVA sont à déduire`,
  ]);
  // Reopening is enough to empty the list: with the month open again, nothing more is asked about
  // this payment.
  await desk.done("period_action", "REOPEN", { period_id: await periodOf(month), reason: "TVA" });
  expect(await held()).toEqual([]);
});

test("a bill that comes after its payment's month was filed is to be matched before the next return", async () => {
  const { txn_id } = await desk.movement("01", -120, undefined, undefined, "VIR SCI DES QUAIS");
  // Account 471 holds amounts that wait for an explanation. Parking the payment there lets January
  // be filed while its bill is still missing, and the plan goes on asking for that bill.
  const wait = { txn_id, resolution_action: "POST_TO_471" };
  await desk.done("bank_action", "RESOLVE_SUPPORTING_DOCUMENTS", { items: [wait] });
  await desk.approveAll();
  const month = `TVA janvier ${desk.year}`;
  await file(month, "CA3");
  const late = "Rapprocher les pièces arrivées après leur paiement";
  expect(await plan()).toContain(`${month} | Retrouver les justificatifs manquants`);
  // The bill is dated in January but arrives after that month's return was filed. From here on it
  // is no longer missing: it is there and unmatched, so another action takes over.
  await desk.invoice({ numero_facture: "L-1", date_facture: `${desk.year}-01-05` });
  const { presentation } = await desk.books.done("workflow_status", { scope: "global" });
  const projection = (presentation as WorkflowPresentation).plan_projection;
  // January is already filed, so the match has to be made before the February return, which is due
  // in March. That is why the deadline lies in March and the action blocks.
  expect(projection?.next.find(({ title }) => title === late)).toMatchObject({
    blocking: true,
    deadline: expect.stringContaining(`${desk.year}-03-`),
  });
});

test("what a builder keeps as a guarantee isn't late within its year, nor lost", async () => {
  // 200 days back is long enough for an ordinary bill to be overdue and still within the year
  // during which a guarantee may be held back.
  const day = addDays(todayIso(), -200);
  // Books a building invoice with one partial payment, then tells two things about the rest:
  // whether it is called late, and whether it is called lost. Each invoice number appears in the
  // texts searched for, so the second call isn't misled by the first invoice.
  const told = async (numero_facture: string, amount_eur: number) => {
    const document_id = await desk.bring("FACTURE_CLIENT", {
      numero_facture,
      date_facture: day,
      accounting_category: "travaux",
      sender: { nom: "Atelier Lumen" },
      receiver: { nom: "Bâti Sud" },
      montants: taxed(1000),
    });
    // The first argument is a month elsewhere. Here it is the invoice number, and the day is
    // passed explicitly instead.
    const { txn_id } = await desk.movement(numero_facture, amount_eur, undefined, day);
    const items = [{ role: "PAYMENT", document_id, amount_eur }];
    const group = { txn_id, items, justification: "Relevé" };
    await desk.done("reconciliation_action", "CREATE_GROUP", group);
    await desk.approveAll();
    const { presentation } = await desk.books.done("workflow_status", { scope: "global" });
    // This name hides the helper plan within the function. It is the serialised action plan,
    // searched as plain text.
    const plan = JSON.stringify((presentation as WorkflowPresentation).action_plan);
    return [
      `Règlement en retard sur Bâti Sud ${numero_facture}`,
      `perdue Bâti Sud ${numero_facture}`,
    ].map((text) => plan.includes(text));
  };
  // With 20 % VAT the invoice comes to 1200. Receiving 1140 leaves 60, which is 5 %, the customary
  // ceiling of such a guarantee, so it is neither late nor lost. Receiving 1100 leaves 100, more
  // than a guarantee explains, and both remarks appear.
  expect(await told("G-1", 1140)).toEqual([false, false]);
  expect(await told("G-2", 1100)).toEqual([true, true]);
});

test("who has to pay is in the plan until nothing is owed, however the debt ends", async () => {
  const watch = async () => {
    const { presentation } = await desk.books.done("workflow_status", { scope: "global" });
    return (presentation as WorkflowPresentation).action_plan.watch;
  };
  const watched = async () => (await watch()).map(({ title }) => title);
  // Collects the example lines beneath every cause of every watched action. A cause may come
  // without examples, hence the empty default.
  const unpaid = async () =>
    (await watch()).flatMap(({ caused_by }) =>
      caused_by.flatMap(({ examples = [] }) => examples.map(({ text }) => text)),
    );
  // Invoice and credit note share the same positive amounts, 1000 plus 20 % = 1200. What makes the
  // second a credit note is its nature, from which is_avoir is derived.
  const sold = (nature: string, numero_facture: string, date: string) =>
    desk.bring(nature, {
      numero_facture,
      date_facture: `${desk.year}-${date}`,
      accounting_category: "vente_marchandises",
      is_avoir: nature.startsWith("AVOIR"),
      sender: { nom: "Atelier Lumen" },
      receiver: { nom: "Hôtel Bellevue" },
      montants: {
        ttc: 1200,
        has_taxes: true,
        detail_ht: [{ montant_ht: 1000, taux_tva: "20.00" }],
      },
    });
  await desk.approve(await sold("FACTURE_CLIENT", "V-1", "04-02"));
  expect(await unpaid()).toEqual([
    "Règlement en retard sur Hôtel Bellevue V-1 1\u202f200,00\u00a0€",
  ]);
  // A credit note of the same 1200 ends the debt without any payment, and the reminder goes away
  // just as if the customer had paid.
  await desk.approve(await sold("AVOIR_CLIENT", "A-1", "06-02"));
  expect(await unpaid()).toEqual([]);

  const rent = await desk.invoice({ numero_facture: "L-3" });
  await desk.approve(rent);
  // One bill of 120 is paid in March and again in April. Both payments are tied to the same
  // document, so 240 - 120 = 120 was paid too much.
  for (const month of ["03", "04"]) {
    const { txn_id } = await desk.movement(month, -120);
    const items = [{ role: "PAYMENT", document_id: rent, amount_eur: 120 }];
    await desk.done("reconciliation_action", "CREATE_GROUP", {
      txn_id,
      items,
      justification: "L-3",
    });
  }
  await desk.approveAll();
  expect(await unpaid()).toEqual(["Payé en trop sur SCI des Quais L-3 120,00\u00a0€"]);

  // Whoever takes back what was paid waits for a refund, not for a payment.
  await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", {
    document_id: rent,
    date_piece: `${desk.year}-06-30`,
  });
  expect(await watched()).toEqual(["Suivre ce qui a été payé en trop"]);

  const ticket = await desk.bring("FRAIS", {
    date_frais: `${desk.year}-05-15`,
    emetteur: "Gare de Nantes",
    settlement_channel: "bank",
    accounting_category: "deplacements",
    montants: { ttc: 30, has_taxes: false },
  });
  const { txn_id } = await desk.movement("05", -30);
  const lignes = [{ type: "TXN", txn_id, amount: 30 }];
  await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: ticket, lignes });
  await desk.approveAll();
  // The ticket was paid in full with 30. Once its entries are reversed nothing was owed any more,
  // so the whole 30 turns into money to get back.
  await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", {
    document_id: ticket,
    date_piece: `${desk.year}-06-30`,
  });
  // Looks for one entry among others, because the refund awaited for the rent may still be listed
  // beside it.
  expect(await unpaid()).toContainEqual(expect.stringMatching(/en trop sur Gare.* 30,00/));
});

/** What is asked of that year, but for returns that are still to come early in the next one. */
async function askedOfYear() {
  // Whether a return is still to come is decided by the database's current date, which keeps the
  // tests using this helper independent of the month they run in. The exercise itself is left out
  // of this exemption, so questions about the whole year stay visible.
  const ahead = await desk.books.rows<{ label: string }>(
    `SELECT metadata->>'label' AS label FROM period JOIN fiscal_obligation ON period_id = period.id
     WHERE type <> 'EXERCICE' AND fiscal_obligation.due_date >= current_date`,
  );
  const isAhead = (title: string) => ahead.some(({ label }) => title.startsWith(`${label} |`));
  return (await plan()).filter((title) => title.includes(desk.year) && !isAhead(title));
}

test("nothing is demanded for a year that somebody else kept", async () => {
  // The books of the company begin in the year after the desk's year, so that the desk's year is
  // the one somebody else kept.
  const begin = Number(desk.year) + 1;
  await desk.books.done("init_company", {
    siren: monthlyRegime.siren,
    name: "Atelier Lumen",
    date_creation: "2015-01-01",
    adresse: "3 quai des Verriers",
    forme_juridique: "SARL",
  });
  const start = (await plan()).filter((title) => title.includes("soldes de départ"));
  expect(start).toEqual([`Exercice ${begin} | Saisir les soldes de départ`]);
  // The one debit of 9500 equals the credits of 500 + 1000 + 8000. The 8000 on account 120 are the
  // result of the year before, which is why the plan asks at the end of this test to allocate it.
  const opening = await desk.bring("OPENING_BALANCES", {
    date_piece: `${begin}-01-01`,
    lignes: [
      { compte: "512", debit: 9500 },
      { compte: "44551", credit: 500 },
      { compte: "101", credit: 1000 },
      { compte: "120", credit: 8000 },
    ],
  });
  // It is listed by all that it holds, not by its VAT.
  const amounts = `SELECT ${entryAmount("header")} AS amount FROM journal_entry_header header`;
  // Had the VAT line decided, the amount would be the 500 on 44551. The exact comparison also
  // shows that the opening is the sole entry at this point.
  expect(await desk.books.rows(amounts)).toEqual([{ amount: 9500 }]);
  await desk.approve(opening);
  expect(await askedOfYear()).toEqual([
    `Exercice ${desk.year} | ${desk.year}\u00a0: tenu ailleurs\u00a0?`,
  ]);
  // It stands in that year's own books.
  const late = await desk.invoice();
  expect((await desk.questionsOf(late))[0]?.description).toContain("est tenu ailleurs");
  // With the year marked as kept elsewhere, the late bill leaves no entries here and the plan
  // drops everything about that year. What stays is work of the new year that rests on its result.
  await desk.done("period_action", "SET_MANAGED_EXTERNALLY", {
    period_id: await periodOf(`Exercice ${desk.year}`),
    value: true,
  });
  expect(await desk.entriesOf(late)).toEqual([]);
  const after = await plan();
  expect(after.filter((title) => title.includes(desk.year))).toEqual([]);
  expect(after).toContain(`Exercice ${begin} | Affecter le résultat de l’exercice précédent`);
});

test("returns that were due before the company came stay due, also in the next year, until one answer settles them", async () => {
  // Counts what the plan asks for November alone, standing in for all monthly returns that fell
  // due before the company was created.
  const monthly = async () =>
    (await plan()).filter((title) => title.startsWith(`TVA novembre ${desk.year}`)).length;
  /** Of that year: what the start counts as due, and what its chart shows. */
  const due = async (before?: string) => {
    const [figures] = await desk.books.rows<{ next_due_date: string }>(companyFiguresSql());
    const deadlines = await desk.books.rows<{ period_end: string; due_date: string }>(
      FISCAL_DEADLINES_SQL,
    );
    const shown = deadlines.filter(({ due_date }) => !before || due_date < before);
    // Comparing with true turns a missing date into false, so an absent due date counts as not of
    // that year.
    const isOf = (day?: string) => day?.startsWith(desk.year) === true;
    return [isOf(figures?.next_due_date), shown.some((one) => isOf(one.period_end))];
  };
  const elsewhere = `Exercice ${desk.year} | ${desk.year}\u00a0: tenu ailleurs\u00a0?`;
  expect(await plan()).toContain(elsewhere);
  // Nobody is late with what somebody else may have filed.
  expect(await due(todayIso())).toEqual([false, false]);
  // A misread year tells nothing, once it was taken back and put right.
  const misread = await desk.invoice();
  await desk.skipPayment(misread);
  await desk.approve(misread);
  // An approved piece dated in that year shows that the books are kept here, so the question
  // whether they were kept elsewhere goes away.
  expect(await plan()).not.toContain(elsewhere);
  // The reversal bears today's date and the piece is then corrected to today as well. Nothing of
  // that year remains in effect, and the question returns.
  const reversal = { document_id: misread, date_piece: todayIso() };
  await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", reversal);
  await desk.correct(misread, { date_facture: todayIso() });
  expect(await plan()).toContain(elsewhere);
  // Created on 25 December, the company now came within that year. The question changes from who
  // kept the year to who filed its returns, those that were due before that day.
  await desk.books.prepare("UPDATE company SET created_at = $1", [`${desk.year}-12-25`]);
  const asked = await plan();
  expect(asked).not.toContain(elsewhere);
  const earlier = `Exercice ${desk.year} | Déclarations ${desk.year}\u00a0: faites ailleurs\u00a0?`;
  expect(asked).toContain(earlier);
  const { presentation } = await desk.books.done("workflow_status", { scope: "global" });
  const [first] = (presentation as WorkflowPresentation).plan_projection?.next ?? [];
  expect(first?.subject_key).toMatch(/^period.close_previous/);
  expect(await monthly()).toBeGreaterThan(0);
  // Until its owner has answered, the start calls none of them late.
  expect(await due()).toEqual([false, true]);
  const asks = async () =>
    (await desk.books.rows<FiscalDeadline>(FISCAL_DEADLINES_SQL)).filter(
      ({ status }) => status === "ASKED",
    ).length;
  expect(await asks()).toBeGreaterThan(10);
  // True means that the returns were done elsewhere, false that they are still to be done here.
  // The period is looked up at each call instead of being kept from an earlier one.
  const answer = (value: boolean) =>
    periodOf(`Exercice ${desk.year}`).then((period_id) =>
      desk.done("period_action", "SET_KEPT_ELSEWHERE", { period_id, value }),
    );
  const told = await answer(true);
  expect(await plan()).not.toContain(earlier);
  expect(await monthly()).toBe(0);
  expect(await asks()).toBe(0);
  // December alone was still to come.
  expect(await due()).toEqual([false, true]);
  // Undoing the answer opens the question again. March is then given away on its own, to show that
  // the following answer for the whole year leaves it as it was told.
  await undo(desk.books, correlationOf(told));
  const march = await periodOf(`TVA mars ${desk.year}`);
  await desk.done("period_action", "SET_MANAGED_EXTERNALLY", { period_id: march, value: true });
  await answer(false);
  // What was told of a month before isn't what was asked.
  const kept = "SELECT id FROM period WHERE managed_externally";
  expect(await desk.books.rows(kept)).toEqual([{ id: march }]);
  expect(await plan()).not.toContain(earlier);
  expect(await monthly()).toBeGreaterThan(0);
  // Now that the owner has said these returns are his to do, the start counts them as due too. The
  // answer can be turned round and back, and the figures follow each time.
  expect(await due()).toEqual([true, true]);
  await answer(true);
  expect(await due()).toEqual([false, true]);
  await answer(false);
  expect(await due()).toEqual([true, true]);
  // The answer outlives the returns that it was about.
  for (const other of [{ regime_tva: "TRIMESTRIEL" }, { closing_month: 6, closing_day: 30 }]) {
    await desk.books.done("init_fiscal_config", { ...monthlyRegime, ...other });
    await desk.books.done("init_fiscal_config", monthlyRegime);
  }
  expect(await plan()).not.toContain(earlier);
  // In the settings, one click takes back what one answer gave away.
  await answer(true);
  const november = await periodOf(`TVA novembre ${desk.year}`);
  const taken = { period_id: november, value: false };
  // The 10 are the months January to October, before November. The call reports them although it
  // doesn't ask to change them.
  expect(await desk.done("period_action", "SET_MANAGED_EXTERNALLY", taken)).toHaveProperty(
    "earlier",
    10,
  );
});

test("somebody else did it until a month: the next return is that of the month after", async () => {
  await desk.books.prepare("UPDATE company SET created_at = $1", [`${desk.year}-12-25`]);
  // Finds the one action that asks about work done elsewhere, or undefined once it is settled. Its
  // months field, when present, offers the months up to which somebody else may have done the
  // work.
  const question = async () => {
    const { presentation } = await desk.books.done("workflow_status", { scope: "global" });
    const { quick_actions, soon } = (presentation as WorkflowPresentation).action_plan;
    return [...quick_actions, ...soon].find(({ title }) => title.includes("ailleurs"));
  };
  // Opens the CA3 form without naming a period and reads the first VAT period in the answer, which
  // shows the return that comes next.
  const next = async () => {
    const { presentation } = await desk.books.done("view", {
      name: "formulaire",
      params: { form_code: "CA3" },
    });
    return JSON.stringify(presentation).match(/TVA [^"\\]*/)?.[0];
  };
  // The choices start with the latest month and go back, so December stands before November.
  expect((await question())?.months?.slice(0, 2)).toEqual([`${desk.year}-12`, `${desk.year}-11`]);
  const year = { period_id: await periodOf(`Exercice ${desk.year}`), value: true };
  // Until October means October included. November's VAT and the fourth instalment of the tax on
  // profits stay here, and the next CA3 is therefore November's.
  const told = await desk.done("period_action", "SET_KEPT_ELSEWHERE", {
    ...year,
    until: `${desk.year}-10`,
  });
  expect(told.kept_here).toEqual(
    expect.arrayContaining([`TVA novembre ${desk.year}`, `Acompte IS T4 ${desk.year}`]),
  );
  expect(told.kept_elsewhere).toContain(`TVA octobre ${desk.year}`);
  expect(await question()).toBeUndefined();
  expect(await next()).toBe(`TVA novembre ${desk.year}`);
  await undo(desk.books, correlationOf(told));
  // Until December leaves nothing of the year, so the exercise itself goes elsewhere and no
  // kept_here list is given. The earlier answer had to be undone first for this one to start from
  // the same state.
  const whole = await desk.done("period_action", "SET_KEPT_ELSEWHERE", {
    ...year,
    until: `${desk.year}-12`,
  });
  expect(whole.kept_elsewhere).toContain(`Exercice ${desk.year}`);
  expect(whole.kept_here).toBeUndefined();
  await undo(desk.books, correlationOf(whole));

  // Balances of that day say so themselves.
  await bringBalances(desk, "11-01", { 512: 100, 101: -100 });
  expect(await question()).not.toHaveProperty("months");
  const { kept_here, kept_elsewhere } = await desk.done(
    "period_action",
    "SET_KEPT_ELSEWHERE",
    year,
  );
  expect(kept_here).toBeUndefined();
  expect(kept_elsewhere).not.toContain(`TVA novembre ${desk.year}`);
  expect(await next()).toBe(`TVA novembre ${desk.year}`);
});

test("months that somebody else kept are asked for where VAT is declared once a year, and its instalment isn't", async () => {
  await desk.books.done("init_fiscal_config", { ...monthlyRegime, regime_tva: "SIMPLIFIE" });
  // Reads both sides of one answer together: how many months are missing in the books, and how the
  // instalment due in July stands. Under this regime the VAT return is yearly, so the months
  // matter for the books and not for monthly returns.
  const state = async () => {
    const [found] = await desk.books.rows<{ months: number; instalment: string }>(
      `SELECT (SELECT count(*)::integer FROM missing_months()) AS months, status AS instalment
       FROM fiscal_obligation WHERE form_code = '3514' AND due_date BETWEEN $1 AND $2`,
      [`${desk.year}-07-01`, `${desk.year}-07-31`],
    );
    return found;
  };
  const period_id = await periodOf(`Exercice ${desk.year}`);
  const tell = (answer: object) =>
    desk.done("period_action", "SET_KEPT_ELSEWHERE", { period_id, ...answer });
  // Who paid it before he came here pays it once: until he says who kept that year, nobody is late.
  const before = await state();
  expect(before).toEqual({ months: 0, instalment: "EXEMPT" });
  // Saying that the year was kept here makes the July instalment late at once. Undoing it must
  // give back exactly the state before, not merely something similar.
  const here = await tell({ value: false });
  expect(await state()).toEqual({ months: 0, instalment: "LATE" });
  await undo(desk.books, correlationOf(here));
  expect(await state()).toEqual(before);
  const told = await tell({ value: true, until: `${desk.year}-09` });
  // January to September make the 9 months whose books are now wanted. The July instalment falls
  // within the part done elsewhere, so it stays exempt.
  expect(await state()).toEqual({ months: 9, instalment: "EXEMPT" });
  await undo(desk.books, correlationOf(told));
  expect(await state()).toEqual(before);
});

test("a year that was asked about as a whole may have been kept elsewhere in its beginning alone", async () => {
  // The exercise is found by the database's own test for an unclaimed year, not by its label, so
  // what is answered below is the very year that the question is about.
  const [asked] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'EXERCICE' AND is_unclaimed(period)",
  );
  const told = await desk.done("period_action", "SET_KEPT_ELSEWHERE", {
    period_id: asked?.id,
    value: true,
    until: `${desk.year}-10`,
  });
  expect(told.kept_elsewhere).toEqual(
    expect.arrayContaining([`TVA octobre ${desk.year}`, `Acompte IS T3 ${desk.year}`]),
  );
  // Work done elsewhere until October leaves November and December to prepare. Of the instalments
  // the first three must be gone, while the fourth may still appear and is left out of the pattern
  // on purpose.
  const left = (await plan()).filter((title) => title.includes(desk.year));
  expect(left).toEqual(
    expect.arrayContaining([
      expect.stringMatching(/^TVA novembre .* \| Préparer/),
      expect.stringMatching(/^TVA décembre .* \| Préparer/),
    ]),
  );
  expect(left.join()).not.toMatch(/ailleurs|TVA octobre|IS T[123]/);
});

test("whoever said which returns are left to the work here isn't asked for them, nor loses them by another answer", async () => {
  await desk.books.prepare("UPDATE company SET created_at = $1", [`${desk.year}-12-25`]);
  // Cuts the period label off and keeps the titles that speak of work done elsewhere. An empty
  // list means that nothing is asked.
  const asked = async () =>
    (await plan()).flatMap((title) => title.match(/(?<= \| ).* ailleurs\u00a0.*/)?.[0] ?? []);
  const all = [`Déclarations ${desk.year}\u00a0: faites ailleurs\u00a0?`];
  expect(await asked()).toEqual(all);
  // Answers for one return and, through with_earlier, for those of its kind before it: September
  // takes January to August along.
  const say = async (label: string, value: boolean) => {
    const params = {
      period_id: await periodOf(`${label} ${desk.year}`),
      value,
      with_earlier: true,
    };
    return desk.done("period_action", "SET_MANAGED_EXTERNALLY", params);
  };
  // Lists what is marked as kept elsewhere, latest first, with the year cut from the labels so
  // that they can be compared with short names.
  const elsewhere = async () => {
    const rows = await desk.books.rows<{ label: string }>(
      "SELECT metadata->>'label' AS label FROM period WHERE managed_externally ORDER BY end_date DESC",
    );
    return rows.map(({ label }) => label.replace(` ${desk.year}`, ""));
  };
  const line = await say("TVA septembre", true);
  // The instalments of the tax on profits are still open.
  expect(await asked()).toEqual([
    `Déjà fait ailleurs\u00a0: Acompte IS T4 ${desk.year} et avant\u00a0?`,
  ]);
  // Nor for the year before that one.
  const former = Number(desk.year) - 1;
  await desk.books.prepare(
    "INSERT INTO period (type, start_date, end_date) VALUES ('EXERCICE', $1, $2)",
    [`${former}-01-01`, `${former}-12-31`],
  );
  const year = { period_id: await periodOf(`Exercice ${desk.year}`), value: true };
  // An answer for the whole year comes after a narrower one. Giving September away had left
  // October and November to the work here, and that must outlast the broader answer.
  await desk.done("period_action", "SET_KEPT_ELSEWHERE", year);
  expect(await elsewhere()).toEqual(expect.not.arrayContaining(["TVA octobre", "TVA novembre"]));
  expect(await asked()).toEqual([]);
  // Taken back in the settings, it was told as well.
  await say("Acompte IS T1", false);
  expect(await asked()).toEqual([]);
  // Without the answer about VAT its question comes back, while the one about the instalments
  // stays settled. It stops at November, because December's return wasn't due yet when the company
  // was created on the 25th.
  await undo(desk.books, correlationOf(line));
  expect(await asked()).toEqual([
    `Déjà fait ailleurs\u00a0: TVA novembre ${desk.year} et avant\u00a0?`,
  ]);
  // From the first one on, also when other returns take its place.
  await say("TVA janvier", false);
  expect(await asked()).toEqual([]);
  await desk.books.done("init_fiscal_config", { ...monthlyRegime, regime_tva: "TRIMESTRIEL" });
  expect(await asked()).toEqual([]);
});

test("a piece with two payments to choose from is one piece that isn't settled", async () => {
  await desk.invoice({ date_facture: `${desk.year}-03-12` });
  // Two payments of the same 120 both fit the invoice, so neither can be taken for certain. The
  // piece still counts once: the summary must say 1, not one for each candidate.
  for (const day of ["18", "20"]) {
    await desk.movement("03", -120, undefined, `${desk.year}-03-${day}`);
  }
  const { presentation } = await desk.books.done("workflow_status", { scope: "global" });
  const { watch } = (presentation as WorkflowPresentation).action_plan;
  expect(watch).toEqual([
    expect.objectContaining({ summary: "1 pièce n’est pas entièrement réglée." }),
  ]);
});

test("the VAT to come is told from the first paper of its month on", async () => {
  // The year is first claimed as kept here, so that its January return belongs to this company's
  // own VAT.
  await desk.done("period_action", "SET_KEPT_ELSEWHERE", {
    period_id: await periodOf(`Exercice ${desk.year}`),
    value: false,
  });
  const vat = async () => {
    const [figures] = await desk.books.rows<{ tva_payable: number | null }>(companyFiguresSql());
    return figures?.tva_payable;
  };
  // Null says that there is nothing to tell yet, which isn't the same as owing 0. The first
  // approved invoice turns it into a number, whose value isn't the point here.
  expect(await vat()).toBeNull();
  await desk.approve(await desk.invoice({ date_facture: `${desk.year}-01-12` }));
  expect(await vat()).toEqual(expect.any(Number));
});

test("the start tells of the last year until this one has begun, and of the year that one works on", async () => {
  const { year } = desk;
  // Without a period the start chooses the year by itself. With one it tells of the year that this
  // period lies in.
  const figures = async (periodId?: string) => {
    const [told] = await desk.books.rows<{ year: string; expenses: number }>(
      companyFiguresSql(periodId),
    );
    return [told?.year, told?.expenses];
  };
  await write(`${year}-06-10`, ["6063", 100], ["401", -100]);
  // What this year begins with takes back an accrual of the last one.
  await desk.done("od_manual_action", "CREATE", {
    type_od: "charge_a_payer",
    date_piece: `${year}-12-31`,
    libelle: "Électricité",
    justification: "Facture attendue",
    needs_reversal: true,
    lignes: [
      { compte: "6061", debit: 50 },
      { compte: "408", credit: 50 },
    ],
  });
  await desk.approveAll();
  // 100 of supplies plus the accrual of 50 make 150. The accrual's reversal already falls in the
  // new year, yet that alone doesn't count as the new year having begun.
  expect(await figures()).toEqual([year, 150]);
  await write(todayIso(), ["6063", 70], ["401", -70]);
  // Today's 70 begins the new year, and the reversed accrual takes 50 off: 70 - 50 = 20.
  expect(await figures()).toEqual([todayIso().slice(0, 4), 20]);
  expect(await figures(await periodOf(`TVA juin ${year}`))).toEqual([year, 150]);
});

test("a return that was still to come when the company was made is due, whoever kept that year", async () => {
  // The due date is moved to nine days from now, so December's return is still to come on whatever
  // day the test runs.
  const due = addDays(todayIso(), 9);
  await desk.books.prepare(
    `UPDATE fiscal_obligation SET due_date = $1 FROM period
     WHERE period.id = period_id AND type = 'TVA' AND end_date = $2`,
    [due, `${desk.year}-12-31`],
  );
  const { presentation } = await desk.books.done("workflow_status", { scope: "global" });
  const { action_plan, plan_projection } = presentation as WorkflowPresentation;
  // The question stands first among what is soon and takes over the deadline of the December
  // return, since that return can't wait for the answer beyond that day.
  const [question] = action_plan.soon;
  expect(question).toMatchObject({
    title: `${desk.year}\u00a0: tenu ailleurs\u00a0?`,
    due_date: due,
    summary: expect.stringContaining(`TVA décembre ${desk.year} est à déclarer le`),
  });
  expect(plan_projection?.next).toContainEqual(
    expect.objectContaining({ subject_key: question?.subject_key, blocking: true, deadline: due }),
  );
  expect(await desk.books.rows(FISCAL_DEADLINES_SQL)).toContainEqual(
    expect.objectContaining({ period_end: `${desk.year}-12-31`, due_date: due }),
  );
  // Who declares no VAT has its annual return alone.
  const annual = addDays(todayIso(), 5);
  await desk.books.prepare(
    `UPDATE fiscal_obligation SET due_date = $1 FROM period
     WHERE period.id = period_id AND type = 'EXERCICE' AND end_date = $2`,
    [annual, `${desk.year}-12-31`],
  );
  // Five days from now comes before the nine of the VAT return, so the annual return is the next
  // due date.
  const [figures] = await desk.books.rows(companyFiguresSql());
  expect(figures).toMatchObject({ next_due_date: annual });
});

test("with a month that was declared elsewhere go those before it in its exercise, and come back", async () => {
  // Uses the year after the desk's year and gives back how many earlier months were changed along
  // with the one named.
  const say = async (month: string, value: boolean) => {
    const period_id = await periodOf(`TVA ${month} ${Number(desk.year) + 1}`);
    const params = { period_id, value, with_earlier: true };
    return (await desk.done("period_action", "SET_MANAGED_EXTERNALLY", params)).earlier;
  };
  expect(await say("mars", true)).toBe(2);
  // November takes April to October along, which makes 7: January to March already were elsewhere
  // and don't count again. Taking November back returns the same 7, so those three keep their
  // earlier answer.
  expect(await say("novembre", true)).toBe(7);
  expect(await say("novembre", false)).toBe(7);
  const kept =
    "SELECT metadata->>'label' AS label FROM period WHERE managed_externally ORDER BY end_date";
  expect(await desk.books.rows(kept)).toEqual(
    ["janvier", "février", "mars"].map((name) => ({
      label: `TVA ${name} ${Number(desk.year) + 1}`,
    })),
  );
});

test("when somebody else finishes today’s exercise, nobody is late with the one before", async () => {
  // More than one exercise may end today or later, and each of them is given away. What remains
  // asked concerns the year before alone, as one question and not as overdue returns.
  const periods = await desk.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'EXERCICE' AND end_date >= current_date",
  );
  for (const { id: period_id } of periods) {
    await desk.done("period_action", "SET_MANAGED_EXTERNALLY", { period_id, value: true });
  }
  const asked = `Exercice ${desk.year} | ${desk.year}\u00a0: tenu ailleurs\u00a0?`;
  expect(await askedOfYear()).toEqual([asked]);
});

test("losses of the years before the books are told with the tax that they lower", async () => {
  const { year } = desk;
  // Account 119 carries losses of earlier years. 4100 + 3900 - 8000 sums to zero, so the opening
  // balances.
  await bringBalances(desk, "01-01", { 512: 4100, 119: 3900, 101: -8000 });
  await write(`${year}-05-10`, ["512", 10_000], ["706", -10_000]);
  const { presentation } = await desk.books.done("workflow_status", { scope: "global" });
  const { quick_actions, blocked } = (presentation as WorkflowPresentation).action_plan;
  // The tax may be ready to compute or still blocked by other work, so both lists are searched for
  // it.
  const tax = [...quick_actions, ...blocked].find(({ family }) => family.endsWith("compute_tax"));
  const [losses] = tax?.deductions ?? [];
  expect(losses).toMatchObject({ name: "former_losses", amount: 3900 });
  const period_id = await periodOf(`Exercice ${year}`);
  const params = { period_id, former_losses: losses?.amount };
  const { amount } = await desk.done("od_manual_action", "BOOK_CORPORATE_TAX", params);
  // The profit of 10 000 less the former losses of 3900 leaves 6100, and 15 % of that is 915.
  expect(amount).toBe(915);
});

test("notices for staff that a former version booked as taxes are named beside the payslips", async () => {
  const notice = (type_impot: string, montant_a_payer: number) =>
    desk.bring("AVIS_FISCAL", {
      type_impot,
      date_emission: `${desk.year}-03-20`,
      montant_a_payer,
    });
  const former = await notice("Taxe", 460);
  // A genuine tax of 20 stands beside the notice of 460. If it were counted too, the message would
  // say 480 instead of the 460 expected below.
  await notice("Taxe de balayage", 20);
  await desk.bring("BULLETIN_PAIE", {
    periode: `${desk.year}-03-31`,
    employe: "Léo Roux",
    salaire_brut: 2000,
    cotisations_patronales: 800,
    prelevement_source: 0,
    net_a_payer: 1560,
  });
  await desk.approveAll();
  // The paper's type is changed in the store after its entry was approved. The entry thus stays
  // where a tax goes, on 6358, while the paper now reads as a contribution for staff.
  await desk.books.prepare(
    `UPDATE source_file SET extract_json = extract_json || '{"type_impot": "Prévoyance"}'
     WHERE id = (SELECT source_file_id FROM document WHERE id = $1)`,
    [former],
  );
  const named = async () =>
    JSON.stringify(await desk.books.done("workflow_status", { scope: "global" })).match(
      /6358 : 460,00.€ de cotisations/,
    );
  expect(await named()).not.toBeNull();
  // Reversing the entry and treating the paper again, with no field altered, books it by its
  // present type. The remark then has nothing left to name.
  await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", { document_id: former });
  await desk.correct(former, {});
  await desk.approveAll();
  expect(await named()).toBeNull();
});

test("a deposit of December waits for its work; one that a later invoice left out is odd", async () => {
  const bill = (nature: string, day: string, nom: string) =>
    desk.bring(nature, {
      numero_facture: `${nature} ${nom}`,
      date_facture: `${desk.year}-${day}`,
      accounting_category: "prestation_services",
      montants: taxed(500),
      sender: { nom: "Atelier Lumen" },
      receiver: { nom },
    });
  const isOdd = async () =>
    (await plan()).some((title) => title.endsWith("Vérifier les soldes inhabituels"));
  await bill("ACOMPTE_CLIENT", "12-20", "École du Port");
  await desk.approveAll();
  expect(await isOdd()).toBe(false);
  // This invoice is for the same customer and the same amount and doesn't mention the deposit. The
  // deposit was unremarkable while the work was outstanding; left open beside its invoice it
  // becomes an odd balance.
  await bill("FACTURE_CLIENT", "12-28", "École du Port");
  await desk.approveAll();
  expect(await isOdd()).toBe(true);
});

test("tax that was computed is corrected when the profit changes", async () => {
  const { year } = desk;
  const period_id = await periodOf(`Exercice ${year}`);
  // Reduces the plan to the verb of the tax action: Calculer before any tax is booked, Corriger
  // when the booked tax no longer fits, nothing when it does.
  const offered = async () =>
    (await plan(period_id)).flatMap((title) => /\w+ l’impôt sur les sociétés/.exec(title) ?? []);
  // Books the tax without giving an amount, approves it and sums account 695 over all its entries.
  // The sum is the net tax, so the expected values are totals and not the size of a single
  // correction.
  const book = async () => {
    await desk.done("od_manual_action", "BOOK_CORPORATE_TAX", { period_id });
    await desk.approveAll();
    const [told] = await desk.books.rows<{ tax: number }>(
      "SELECT sum(debit - credit)::float AS tax FROM journal_entry_line WHERE account_code = '695'",
    );
    return told?.tax;
  };
  await write(`${year}-05-10`, ["512", 10_000], ["706", -10_000]);
  expect(await offered()).toEqual(["Calculer l’impôt sur les sociétés"]);
  // Computed without it, the tax would be wrong once it is approved.
  await propose(`${year}-05-11`, ["602", 100], ["512", -100]);
  // Uses call and reads the message, because a refusal is expected here: a cost that awaits
  // approval would change the profit the tax is based on.
  const early = await desk.call("od_manual_action", "BOOK_CORPORATE_TAX", { period_id });
  expect(early.message).toContain("attend votre validation");
  await desk.approveAll();
  // 10 000 of sales less 100 of costs leave 9900, and 15 % of that is 1485.
  expect(await book()).toBe(1485);
  expect(await offered()).toEqual([]);

  // What is told for the return alone changes the tax too, and so does taking it back.
  for (const [amount, tax] of [
    [1000, 1635],
    [null, 1485],
  ] as const) {
    const inputs = [{ cell_ref: "318", amount }];
    await desk.done("fiscal_action", "UPSERT_INPUTS", { period_id, form_code: "2033B", inputs });
    expect(await offered()).toEqual(["Corriger l’impôt sur les sociétés"]);
    expect(await book()).toBe(tax);
    expect(await offered()).toEqual([]);
  }

  // Who books another tax by hand knows why, whatever else he told for the return.
  const inputs = [{ cell_ref: "982", amount: 0 }];
  await desk.done("fiscal_action", "UPSERT_INPUTS", { period_id, form_code: "2033D", inputs });
  await write(`${year}-05-12`, ["695", 15], ["444", -15]);
  expect(await offered()).toEqual([]);
  // Takes the hand-made 15 off again, so that the next sum on 695 starts from 1485.
  await write(`${year}-05-12`, ["444", 15], ["695", -15]);

  // A fine lowers the profit, not its tax: the question is answered all the same.
  await write(`${year}-05-12`, ["6582", 90], ["512", -90]);
  // The fine lowers the profit by 90 but isn't deductible, so the taxable base stays at 9900 and
  // the tax at 1485.
  expect(await book()).toBe(1485);
  expect(await offered()).toEqual([]);

  // Costs of 20 000 turn the year into a loss. The tax already booked has to come down to 0, and
  // the closing is refused until that is done.
  await write(`${year}-05-13`, ["602", 20_000], ["512", -20_000]);
  expect(await offered()).toEqual(["Corriger l’impôt sur les sociétés"]);
  const closing = await desk.call("period_action", "CLOSE", { period_id });
  expect(closing.message).toContain("Corriger l’impôt sur les sociétés d’abord");
  expect(await book()).toBe(0);
  expect(await offered()).toEqual([]);
  // Nothing that is left makes the accounts wrong; what goes with the closing isn't told as still to do.
  await write(`${year}-05-13`, ["471", 5], ["512", -5]);
  // The 5 on the waiting account doesn't stop the closing. It is reported as something the year
  // was closed without, apart from the annual return, which is told as still to do.
  const { to_check } = await desk.done("period_action", "CLOSE", { period_id });
  expect(to_check).toContainEqual(
    expect.stringMatching(/^Reste à faire.*Préparer la liasse fiscale/),
  );
  expect(to_check).toContainEqual(
    expect.stringMatching(/^Clôturé sans.: Vérifier les soldes inhabituels\./),
  );
});

test("an answer that takes the reduced rate away has the tax corrected before the year closes", async () => {
  const { year } = desk;
  const period_id = await periodOf(`Exercice ${year}`);
  await write(`${year}-05-10`, ["512", 10_000], ["706", -10_000]);
  await desk.done("od_manual_action", "BOOK_CORPORATE_TAX", { period_id });
  await desk.approveAll();
  // All three returns are prepared while the tax is still at the reduced rate. They therefore hold
  // the old amount when the answer changes, which is what the later remark and the request to
  // prepare again rest on.
  const returns = [
    { period_id, form_code: "2065" },
    { period_id, form_code: "LIASSE_RSI" },
    { period_id: await periodOf(`Solde IS ${year}`), form_code: "2572" },
  ];
  for (const one of returns) await desk.done("fiscal_action", "PREPARE", one);
  const title = "Corriger l’impôt sur les sociétés";
  const offered = async () => (await plan(period_id)).some((one) => one.includes(title));
  expect(await offered()).toBe(false);

  // An amount of 0 here answers no to the reduced rate. The tax on 10 000 goes from 1500 at 15 %
  // to 2500 at 25 %.
  const inputs = [{ cell_ref: "taux_reduit", amount: 0 }];
  await desk.done("fiscal_action", "UPSERT_INPUTS", { period_id, form_code: "2065", inputs });
  expect(await offered()).toBe(true);
  const closing = await desk.call("period_action", "CLOSE", { period_id });
  expect(closing.message).toContain(`${title} d’abord`);
  const { to_check } = await desk.remarksOf("LIASSE_RSI");
  expect(String(to_check)).toMatch(/impôt calculé est de 2.500.€/);
  const corrected = await desk.done("od_manual_action", "BOOK_CORPORATE_TAX", { period_id });
  // The amount is the whole tax now due, not the 1000 that it rose by.
  expect(corrected.amount).toBe(2500);
  await desk.approveAll();
  expect(await offered()).toBe(false);
  expect(await plan(period_id)).toContain(
    `Exercice ${year} | Préparer à nouveau la liasse fiscale simplifiée`,
  );
});

test("what the closing waits for is told to the agent by its title, also from another period", async () => {
  // A sale of 100 with 20 of VAT gives March something to declare, so the closing of the year has
  // to wait for a return that belongs to another period.
  await write(`${desk.year}-03-10`, ["411", 120], ["707", -100], ["44571", -20]);
  const period_id = await periodOf(`Exercice ${desk.year}`);
  const { presentation } = await desk.books.done(
    "workflow_status",
    { period_id },
    { actor: "LLM" },
  );
  const told = JSON.stringify(presentation);
  // The list of what comes first must name the VAT period in brackets after the title. The check
  // below makes sure that no internal action key reaches the agent in its place.
  expect(told).toMatch(/"after":\[[^\]]*\(TVA /);
  expect(told).not.toMatch(/action_[0-9a-f]{24}/);
});

test("who paid a debt of former books twice is named, though their year was kept elsewhere", async () => {
  const former = { period_id: await periodOf(`Exercice ${desk.year}`), value: true };
  await desk.done("period_action", "SET_KEPT_ELSEWHERE", former);
  // Brings the former books with one open claim of 1200 on a customer. The year is already marked
  // as kept elsewhere, and the claim must still be followed.
  await takeOver(desk, [["1201 VE", "411 Mairie 1200", "707 -1200"]]);
  const day = `${Number(desk.year) + 1}-01-01`;
  const paid = { type: "MOUVEMENT", date_operation: day, sens: "CREDIT", montant: 1200 };
  // Two receipts of the same day and amount, which differ in their wording alone.
  const operations = ["VIR MAIRIE", "VIR MAIRIE BIS"].map((libelle) => ({ ...paid, libelle }));
  await desk.bring("RELEVE_BANCAIRE", { iban: "FR7630006000011234567890189", operations });
  // The tables are joined without a condition, so each transaction is paired with the one imported
  // file of former books. Two receipts give two rows.
  const payments = await desk.books.rows<{ txn_id: string; document_id: string }>(
    "SELECT txn.id AS txn_id, file.id AS document_id FROM bank_transaction txn, document file WHERE nature LIKE 'FEC_%'",
  );
  // Each receipt is set in full against the same document: 2400 came in for 1200 owed, and the
  // plan must tell of the surplus.
  for (const { txn_id, document_id } of payments) {
    const items = [{ role: "PAYMENT", document_id, amount_eur: 1200 }];
    const group = { txn_id, items, justification: "Relevé" };
    await desk.done("reconciliation_action", "CREATE_GROUP", group);
  }
  expect((await plan()).join()).toContain("Suivre ce qui a été payé en trop");
});
