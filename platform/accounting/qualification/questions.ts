import { type Raised, raise } from "../pieces/blocking";
import type { Facts } from "../pieces/facts";
import { chargesFrenchVat, countryOf } from "../pieces/third-parties";
import type { Qualification } from "../records/qualification";

/** Asks for the rate of a purchase that no rule settles. */
export function deductibilityQuestions(qualification: Qualification | undefined): Raised[] {
  if (!qualification?.needs_qualification) return [];
  const { suggested_rule_key, suggested_rate, default_memo } = qualification;
  return [
    raise(
      "qualification_pending",
      suggested_rule_key
        ? "La part professionnelle de cette dépense est à confirmer."
        : "Aucune règle de déductibilité ne convient à cette dépense.",
      {
        details: {
          applicable_rules: qualification.applicable_rules,
          suggested_rule_key,
          suggested_rule_label: qualification.suggested_rule_label,
          suggested_rate,
          supplier: qualification.supplier,
          category: qualification.category,
          default_memo,
          tva_deductible: qualification.tva_deductible,
          reason: qualification.reason,
          deduction_mode: qualification.deduction_mode,
        },
        resolution_schema: {
          variant: "qualification_picker",
          prefill: { rule_key: suggested_rule_key, rate: suggested_rate, memo: default_memo },
        },
      },
    ),
  ];
}

/** Across a border VAT is owed by the seller, by the buyer or by nobody: the piece must tell. */
export function vatQuestions(facts: Facts, chargesVat: boolean): Raised[] {
  if (facts.kind !== "invoice" || (facts.side === "sale" && !chargesVat)) return [];
  const other = facts.side === "sale" ? facts.receiver : facts.sender;
  if (!other || countryOf(other) === "FR") return [];
  const charged = facts.lines.some(({ vat }) => vat !== 0);
  const told =
    facts.reverseCharge ||
    facts.intraEu ||
    (charged && (facts.side === "sale" || chargesFrenchVat(other))) ||
    facts.fiscalCategories.some(({ type }) => type === "type_operation_tva");
  if (told) return [];
  return [
    raise(
      "tva_treatment_undetermined",
      charged
        ? `${other.name} est établi hors de France et facture de la TVA\u00a0: elle n’est récupérable que si son numéro de TVA est français. Précisez ce numéro ou le traitement de la TVA.`
        : `${other.name} est établi hors de France\u00a0: précisez le traitement de la TVA.`,
      {
        details: {
          targets: [
            ["fiscal_categories"],
            ["reverse_charge"],
            ["intra_eu"],
            ...(charged ? [["sender", "tax_id"]] : []),
          ],
        },
        resolution_schema: {
          layout: "fields",
          fields: {
            fiscal_categories: { type: "list", label: "Catégories fiscales", required: true },
          },
        },
      },
    ),
  ];
}
