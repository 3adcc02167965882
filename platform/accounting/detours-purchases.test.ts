/*
 * Hands testMisreadings the misread purchase papers, grouped by when or how the mistake is put
 * right. A row names the paper, then the fields that differ and, where needed, an object of
 * answers to what the misread paper leaves open. The small constants above the table are such
 * answers, shared between rows.
 */
import { testMisreadings } from "./testing/misreadings";
import { taxed } from "./testing/monthly-papers";

/**
 * Builds the answer for a share: share("car", 100) gives a qualification_pending object with
 * rule_key "car", rate 100 and memo true. Its rows carry an empty object as second element, so no
 * field is misread there and the answer alone is what goes wrong.
 */
const share = (rule_key: string, rate: number) => ({
  qualification_pending: { rule_key, rate, memo: true },
});
/**
 * Does not fit every row with this key: the goods read as coming from DE are answered "exempt" and
 * spell it out in place.
 */
const usual = { tva_treatment_undetermined: "usual" };
const deduct = { advance_to_deduct: "deduct" };
const reject = { duplicate_suspect: "reject" };

// A row may stand under several keys on purpose, as each key is a path of its own. "rent before
// the first goods" runs under four of them, and the home office share of 100 under three; a row
// changed in one place has to be changed in the others too.
testMisreadings({
  later: [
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
    ["goods from Germany", { accounting_category: "honoraires" }, usual],
    ["hosting", { devise: "EUR" }, usual],
    ["deposit to a supplier", { montants: taxed(1000) }, deduct],
  ],
  // Here the next paper meets what was remembered.
  "at once": [
    ["rent before the first goods", { sender: { registration_number: "732829320" } }],
    ["home office", {}, share("bureau_domicile", 100)],
    ["car lease", {}, share("credit_bail_tourisme", 100)],
    ["goods", { sender: { registration_number: "552100554" } }],
  ],
  "by another reading": [
    ["rent before the first goods", { sender: { registration_number: "732829320" } }],
  ],
  "by a new paper": [
    ["rent before the first goods", { sender: { registration_number: "732829320" } }],
    ["home office", { sender: { nom: "Mme Rouy" } }],
  ],
  "once it was approved": [
    ["rent", { montants: taxed(5000) }],
    ["advice", { accounting_category: "immo_materiel_informatique", description: "Serveur" }],
    ["goods", { sender: { registration_number: "552100554" } }],
    ["home office", {}, share("bureau_domicile", 100)],
  ],
});
