/*
 * Runs misread papers through five ways of being put right: later, at once, by another reading, by
 * a new paper and after approval. Each way has its own list or single case, and every case passes
 * one misreading with the name of the way to detours.leftBy, which must return an empty list. All
 * cases share the one detours object opened before them and closed after the last.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Detours, inWords, type Misreading, openDetours } from "./testing/detours";
import { taxed } from "./testing/monthly-papers";

let detours: Detours;
beforeAll(async () => {
  detours = await openDetours();
});
afterAll(() => detours.close());

/**
 * Answers the question of a share: share("car", 100) becomes a qualification_pending object with
 * rule_key "car", rate 100 and memo true.
 */
const share = (rule_key: string, rate: number) => ({
  qualification_pending: { rule_key, rate, memo: true },
});

/**
 * The keys of these four answers name what is left open on a paper, the values what is chosen.
 * deduct and deducted share a key, so a row can carry one or the other, not both.
 */
const usual = { tva_treatment_undetermined: "usual" };
const deduct = { advance_to_deduct: "deduct" };
const deducted = { advance_to_deduct: "deducted" };
const reject = { duplicate_suspect: "reject" };

/**
 * A row is the paper's name, the fields that differ from its right reading and, if the paper
 * raises a question, the answer. An empty second element means that nothing was misread and the
 * answer alone is wrong, as for the home office at 100. The name must be one the shared papers
 * know, "rent before the first goods" being a paper of its own beside "rent".
 */
const misreadings: readonly Misreading[] = [
  ["rent", { montants: taxed(5000) }],
  ["rent", { montants: taxed(500, 10) }],
  ["rent", { numero_facture: "G" }],
  ["rent", { date_facture: "07-12" }],
  ["rent", { accounting_category: "honoraires" }],
  ["rent", { sender: { nom: "Grossiste" } }],
  ["rent", { sender: { registration_number: "732829320" } }],
  ["rent before the first goods", { sender: { registration_number: "732829320" } }],
  ["home office", {}, share("bureau_domicile", 100)],
  ["home office", { rent_details: { local_type: "commercial" } }],
  ["car lease", {}, share("credit_bail_tourisme", 100)],
  ["goods", { numero_facture: "F-1" }],
  ["goods", { sender: { registration_number: "552100554" } }],
  ["goods", { sender: { tax_id: "FR39732829320" } }],
  ["goods", { sender: { country_code: "DE" } }, { tva_treatment_undetermined: "exempt" }],
  ["goods", { numero_facture: "F-1", date_facture: "04-12" }, reject],
  ["one of several bills", { montants: taxed(200) }, reject],
  ["advice", { accounting_category: "immo_materiel_informatique", description: "Serveur" }],
  ["computer", { accounting_category: "honoraires" }],
  ["computer", { accounting_category: "immo_bureau", description: "Bureau" }],
  ["computer", { montants: taxed(600) }],
  ["works", { reverse_charge: true }],
  ["works", { sender: { country_code: "DE" } }, usual],
  [
    "goods from Germany",
    { accounting_category: "honoraires" },
    { tva_treatment_undetermined: "usual" },
  ],
  ["sale to Belgium", { accounting_category: "prestation_services" }],
  ["hosting", { devise: "EUR" }, usual],
  ["sale", { montants: taxed(200) }],
  ["sale", { accounting_category: "vente_immobilisation" }],
  ["sale", { receiver: { registration_number: "552100554" } }],
  ["sale to Switzerland", { accounting_category: "prestation_services" }, usual],
  ["sale to Switzerland", { receiver: { country_code: "BE" } }, usual],
  ["sale to Belgium", { receiver: { country_code: "CH" } }, usual],
  ["sale to Belgium", { receiver: { tax_id: "BE0111111111" } }, usual],
  ["deposit", { montants: taxed(1000) }, deduct],
  ["deposit to a supplier", { montants: taxed(1000) }, deduct],
  ["final invoice", { montants: taxed(30_000) }, deducted],
  ["final invoice", { montants: taxed(3000, 10) }, deducted],
  ["final invoice", { accounting_category: "vente_immobilisation" }, deducted],
  ["deposit", { receiver: { nom: "Librairie" } }],
  ["credit note", { montants: taxed(500) }],
  ["ticket", { settlement_channel: "company_cash_530" }],
  ["ticket", { montants: taxed(7, 10) }],
  ["payslip", { net_a_payer: 1400, salaire_brut: 1900 }],
  ["payslip", { employe: "Lea Roux" }],
  ["tax notice", { montant_a_payer: 3150 }],
  ["loan", { echeances: [{ date_echeance: "06-10", montant_total: 10_000 }] }],
  ["loan", { organisme: "Banque du Sport", objet: "Pret" }],
  ["lease", { montant_periode: 8000, frequence: "trimestrielle", objet: "Locaux" }],
  ["lease", { type_engagement: "autre" }],
  ["statement", { banque: "Banque du Sport" }],
  ["statement", { iban: "FR1420041010050500013M02606" }],
  [
    "statement",
    {
      operations: [
        {
          type: "MOUVEMENT",
          date_operation: "03-20",
          libelle: "CB",
          sens: "DEBIT",
          montant: 400,
        },
      ],
    },
  ],
];

/**
 * Puts the wording in front of each misreading for the %s in the titles. The wrapping is needed
 * besides: test.each spreads an array row into arguments, so a bare misreading would reach the
 * test as a name, an object and perhaps an answer instead of as one value. as const keeps the pair
 * a tuple for the types.
 */
const inRows = (ways: readonly Misreading[]) => ways.map((way) => [inWords(way), way] as const);

test.each(inRows(misreadings))("nothing is left of what is put right late: %s", async (_, way) => {
  // Comparing with an empty list, rather than checking a length, makes a failure print the lines
  // that were left.
  expect(await detours.leftBy(way, "later")).toEqual([]);
});

// Here the next paper meets what was remembered.
const remembered: readonly Misreading[] = [
  ["rent before the first goods", { sender: { registration_number: "732829320" } }],
  ["home office", {}, share("bureau_domicile", 100)],
  ["car lease", {}, share("credit_bail_tourisme", 100)],
  ["goods", { sender: { registration_number: "552100554" } }],
  ["deposit", { montants: taxed(1000) }],
];

// Four of these five rows are also put right late above; the deposit differs, as it comes without
// its deduct answer here.
test.each(inRows(remembered))(
  "nothing is left of what is put right at once: %s",
  async (_, way) => {
    expect(await detours.leftBy(way, "at once")).toEqual([]);
  },
);

/**
 * Two rows occur in this list alone: the home office from "Mme Rouy" and the sale with a
 * receiver's tax_id. Both misread who the other party is, and the wrong party must not outlive the
 * deleted paper.
 */
const deleted: readonly Misreading[] = [
  ["rent before the first goods", { sender: { registration_number: "732829320" } }],
  ["home office", { sender: { nom: "Mme Rouy" } }],
  ["sale", { receiver: { tax_id: "FR39732829320" } }],
  ["statement", { banque: "Banque du Sport" }],
];

test.each(inRows(deleted))(
  "nothing is left of what was deleted and brought in anew: %s",
  async (_, way) => {
    // The way's name chooses the path, so the same misreading can be run under several names
    // without any change to its row.
    expect(await detours.leftBy(way, "by a new paper")).toEqual([]);
  },
);

test("nothing is left of a supplier's misread number once his bill is read again", async () => {
  // Only the supplier's registration number is wrong. The same misreading is also put right late,
  // at once and by a new paper, so a failure here alone points to the second reading.
  const wrong = { sender: { registration_number: "732829320" } };
  const left = await detours.leftBy(["rent before the first goods", wrong], "by another reading");
  expect(left).toEqual([]);
});

/**
 * Kept to eight rows across purchases, sales, pay and tickets. All but the deposit repeat a row of
 * the late list word for word; the deposit again has no answer, so a copy taken from there would
 * be a different case.
 */
const approved: readonly Misreading[] = [
  ["rent", { montants: taxed(5000) }],
  ["sale", { accounting_category: "vente_immobilisation" }],
  ["advice", { accounting_category: "immo_materiel_informatique", description: "Serveur" }],
  ["goods", { sender: { registration_number: "552100554" } }],
  ["home office", {}, share("bureau_domicile", 100)],
  ["payslip", { net_a_payer: 1400, salaire_brut: 1900 }],
  ["ticket", { montants: taxed(7, 10) }],
  ["deposit", { montants: taxed(1000) }],
];

test.each(inRows(approved))(
  "nothing is left of what was approved and reversed: %s",
  async (_, way) => {
    // Here the mistake has already reached an approved entry, so an empty list means that the
    // reversal, too, left nothing to be seen.
    expect(await detours.leftBy(way, "once it was approved")).toEqual([]);
  },
);
