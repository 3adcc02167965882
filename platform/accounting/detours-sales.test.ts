/*
 * Hands testMisreadings the misread sales papers, deposits, final invoices and credit notes among
 * them, grouped by when or how the mistake is put right. A row names the paper, the fields that
 * differ and, for some, the answer to a question the misread paper leaves open.
 */
import { testMisreadings } from "./testing/misreadings";
import { taxed } from "./testing/monthly-papers";

const usual = { tva_treatment_undetermined: "usual" };
const deduct = { advance_to_deduct: "deduct" };
/**
 * Same key as deduct but another answer: the final invoices take this one, the deposit takes
 * "deduct".
 */
const deducted = { advance_to_deduct: "deducted" };

// The deposit of taxed(1000) goes with an answer only under "later"; under "at once" and "once it
// was approved" its row has none.
testMisreadings({
  later: [
    ["sale to Belgium", { accounting_category: "prestation_services" }],
    ["sale", { montants: taxed(200) }],
    ["sale", { accounting_category: "vente_immobilisation" }],
    ["sale", { receiver: { registration_number: "552100554" } }],
    ["sale to Switzerland", { accounting_category: "prestation_services" }, usual],
    ["sale to Switzerland", { receiver: { country_code: "BE" } }, usual],
    ["sale to Belgium", { receiver: { country_code: "CH" } }, usual],
    ["sale to Belgium", { receiver: { tax_id: "BE0111111111" } }, usual],
    ["deposit", { montants: taxed(1000) }, deduct],
    ["final invoice", { montants: taxed(30_000) }, deducted],
    ["final invoice", { montants: taxed(3000, 10) }, deducted],
    ["final invoice", { accounting_category: "vente_immobilisation" }, deducted],
    ["deposit", { receiver: { nom: "Librairie" } }],
    ["credit note", { montants: taxed(500) }],
  ],
  "at once": [["deposit", { montants: taxed(1000) }]],
  "by a new paper": [["sale", { receiver: { tax_id: "FR39732829320" } }]],
  "once it was approved": [
    ["sale", { accounting_category: "vente_immobilisation" }],
    ["deposit", { montants: taxed(1000) }],
  ],
});
