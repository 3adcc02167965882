/*
 * Runs the choice of a deductible rate through the whole bookkeeping: a bill is brought in, a rule
 * is chosen by answering its question or by SET_RATE, and the resulting journal lines or open
 * questions are compared. Most cases ask how far a choice reaches, to the supplier's other bills
 * or to this one alone; the last ones follow the accounts and the deposits. All tests share one
 * desk, so what one has remembered is still there for the next, and each needs supplier names of
 * its own.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";

let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
});
afterAll(() => desk.books.close());

// The second bill is never answered itself. Its 100 splits into 30 for the rent and 70 for account
// 455 only because the answer to the first one was remembered.
test("a rate remembered for a supplier holds for its other open bills, also under a new name", async () => {
  const home = { rent_details: { local_type: "domicile" }, sender: { nom: "Jeanne Roux" } };
  const untaxed = { montants: { ttc: 100, has_taxes: false } };
  const first = await desk.invoice({ ...home, ...untaxed, numero_facture: "JR-1" });
  const second = await desk.invoice({ ...home, ...untaxed, numero_facture: "JR-2" });
  await desk.done("document_action", "RESOLVE_BLOCKING", {
    document_id: first,
    code: "qualification_pending",
    resolution: { rule_key: "bureau_domicile", rate: 30, memo: true },
  });
  const booked = async () => (await desk.entriesOf(second)).map(({ lines }) => lines);
  expect(await booked()).toEqual([["6132 30", "455 70", "401 -100"]]);

  // The query filters on nothing, so this test counts on no other rate having been remembered on
  // the desk before it.
  const [pattern] = await desk.books.rows<{ id: string; party: string }>(
    `SELECT pattern_id AS id, party.id AS party FROM qualification_pattern
     JOIN third_party party ON party.name = supplier`,
  );
  await desk.done("qualification_action", "UPDATE_PATTERN", { pattern_id: pattern?.id, rate: 40 });
  const params = { id: pattern?.party, patch: { name: "Jeanne Morel" } };
  const renaming = { entity: "third_party", action: "PATCH", params, context: { reason: "Essai" } };
  // Checked only after both changes: the second bill must show the new 40 %, and the renaming must
  // not have cut it off from its supplier's rate.
  await desk.books.done("entity_action", renaming);
  expect(await booked()).toEqual([["6132 40", "455 60", "401 -100"]]);
});

/**
 * 400 net at 20 % holds 80 of VAT, the amount that the tests below look for on 4458 when the VAT
 * is deducted.
 */
const lease = {
  accounting_category: "credit_bail_vehicule",
  rent_details: undefined,
  montants: { ttc: 480, has_taxes: true, detail_ht: [{ montant_ht: 400, taux_tva: "20.00" }] },
};
const car = (sender: string, more: object = {}) =>
  desk.invoice({ ...lease, sender: { nom: sender }, ...more });
/**
 * With memo set, the choice is also left for this supplier's next bills, which the tests then
 * correct or narrow.
 */
const answer = (document_id: string, rule_key: string) =>
  desk.done("document_action", "RESOLVE_BLOCKING", {
    document_id,
    code: "qualification_pending",
    resolution: { rule_key, rate: 100, memo: true },
  });
/**
 * An empty result says that no VAT was deducted. It doesn't tell whether a remembered rule refused
 * it or the bill still waits for an answer, so some tests look at the questions too.
 */
const vatOf = async (id: string) =>
  (await desk.entriesOf(id)).flatMap(({ lines }) => lines.filter((line) => /^445/.test(line)));
const askedOf = async (id: string) => (await desk.questionsOf(id)).map(({ code }) => code);

// In the first case memo is left out and the correction takes the place of the remembered choice,
// so the next bill deducts 80. In the second it is false: the old choice is forgotten without a
// successor, and the next bill has to ask.
test.each([
  ["the kind of car", { rule_key: "credit_bail_utilitaire", rate: 100 }, ["4458 80"], []],
  [
    "the kind of car, for this bill alone",
    { rule_key: "credit_bail_utilitaire", rate: 100, memo: false },
    [],
    ["qualification_pending"],
  ],
])(
  "what a corrected choice had left for the next bills goes with it: %s",
  async (name, choice, vat, asked) => {
    const bill = await car(`Loueur ${name}`);
    await answer(bill, "credit_bail_tourisme");
    await desk.done("qualification_action", "SET_RATE", { doc_id: bill, ...choice });
    expect(await vatOf(bill)).toEqual(["4458 80"]);
    const next = await car(`Loueur ${name}`);
    expect(await vatOf(next)).toEqual(vat);
    // An empty list of expected questions matches anything here, so only the second case really
    // tests this.
    expect(await askedOf(next)).toEqual(expect.arrayContaining(asked));
  },
);

test("a choice for one bill leaves what another one left for the next", async () => {
  await answer(await car("Loueur Est"), "credit_bail_tourisme");
  // This bill got its rule from the first one and left nothing itself. Correcting it without a
  // memo must therefore not touch what the first one left: the third bill still deducts nothing.
  const special = {
    doc_id: await car("Loueur Est"),
    rule_key: "credit_bail_utilitaire",
    rate: 100,
  };
  await desk.done("qualification_action", "SET_RATE", special);
  expect(await vatOf(special.doc_id)).toEqual(["4458 80"]);
  expect(await vatOf(await car("Loueur Est"))).toEqual([]);
});

test("what was chosen for a misread bill counts neither for what it is, nor for whom it named", async () => {
  const bill = await car("Loueur Sud");
  await answer(bill, "credit_bail_tourisme");
  // The remembered choice moves along with the corrected sender: the name misread at first is
  // asked about again, the right one no longer is.
  await desk.correct(bill, { sender: { nom: "Loueur Nord" } });
  expect(await askedOf(await car("Loueur Sud"))).toContain("qualification_pending");
  expect(await askedOf(await car("Loueur Nord"))).not.toContain("qualification_pending");

  const repair = await car("Loueur Ouest");
  await answer(repair, "credit_bail_tourisme");
  // A new category withdraws the choice as well. The repair now deducts its 80, and the next lease
  // from the same supplier is asked about.
  await desk.correct(repair, { accounting_category: "entretien_reparation" });
  expect(await vatOf(repair)).toEqual(["4458 80"]);
  expect(await askedOf(await car("Loueur Ouest"))).toContain("qualification_pending");
});

// The whole 120 lands on the account of the rule's kind, with no VAT line beside it. The rate
// doesn't choose the account: at 0 the fine still goes to 6582.
test.each([
  ["depense_personnelle", 100, ["455 120", "401 -120"]],
  ["debours", 100, ["467 120", "401 -120"]],
  ["amende", 0, ["6582 120", "401 -120"]],
])(
  "a rule for one kind of expense makes the bill one of that kind: %s",
  async (rule_key, rate, lines) => {
    const doc_id = await desk.invoice({ accounting_category: "fournitures_consommables" });
    await desk.done("qualification_action", "SET_RATE", { doc_id, rule_key, rate });
    expect((await desk.entriesOf(doc_id)).map((entry) => entry.lines)).toEqual([lines]);
  },
);

test("a deposit comes off once, whatever kind of expense its bill is told to be", async () => {
  const bill = (numero_facture: string, montant_ht: number) => ({
    numero_facture,
    sender: { nom: "Chantier" },
    accounting_category: "achat_marchandises",
    montants: {
      ttc: montant_ht * 1.2,
      has_taxes: true,
      detail_ht: [{ montant_ht, taux_tva: "20.00" }],
    },
    date_facture: `${desk.year}-10-10`,
    receiver: { nom: "Atelier Lumen" },
  });
  // The deposit is booked before its bill arrives, and the bill's question about it is then
  // answered with a deduction: 4800 less 1200 leaves 3600 owed.
  const deposit = await desk.bring("ACOMPTE_FOURNISSEUR", bill("AC-1", 1000));
  await desk.skipPayment(deposit);
  await desk.approve(deposit);
  const doc_id = await desk.invoice(bill("F-1", 4000));
  await desk.done("document_action", "RESOLVE_BLOCKING", {
    document_id: doc_id,
    code: "advance_to_deduct",
    resolution: { action: "deduct" },
  });
  const owed = async () =>
    (await desk.entriesOf(doc_id)).flatMap(({ lines }) =>
      lines.filter((line) => /^401/.test(line)),
    );
  expect(await owed()).toEqual(["401 -3600"]);
  // The new kind is written into the bill's data. Were the deducted deposit written there with it,
  // it would come off again and leave 2400.
  await desk.done("qualification_action", "SET_RATE", { doc_id, rule_key: "debours", rate: 100 });
  expect(await owed()).toEqual(["401 -3600"]);
  // Passed on with its VAT, of which the deposit had told a part.
  expect((await desk.entriesOf(doc_id))[0]?.lines).toEqual([
    ...["467 4800", "4091 -1000", "4458 -200", "401 -3600"],
  ]);
});

test("an invoice that its deposit paid in full is booked without a debt", async () => {
  const sale = (nature: string, numero_facture: string) =>
    desk.bring(nature, {
      numero_facture,
      date_facture: `${desk.year}-11-10`,
      accounting_category: "prestation_services",
      montants: {
        ttc: 1080,
        has_taxes: true,
        detail_ht: [{ montant_ht: 900, taux_tva: "20.00" }],
      },
      sender: { nom: "Atelier Lumen" },
      receiver: { nom: "Villa Ker" },
    });
  await sale("ACOMPTE_CLIENT", "AV-1");
  const document_id = await sale("FACTURE_CLIENT", "V-1");
  const resolution = { action: "deduct" };
  const told = { document_id, code: "advance_to_deduct", resolution };
  await desk.done("document_action", "RESOLVE_BLOCKING", told);
  // The deposit covers all 1080, VAT of 180 included. Neither a customer's debt nor a VAT line is
  // left, just the sale of 900 against the deposit's 900.
  expect((await desk.entriesOf(document_id))[0]?.lines).toEqual(["706 -900", "4191 900"]);
});
