/*
 * Words the questions about VAT and deductibility that the books can't settle alone, with the
 * answers that may be given. One function turns an undecided qualification into a choice of rule
 * and rate; the other takes an invoice across a border through a chain of early returns, where the
 * first case that fits decides. Both give back a list with at most one question, empty when there
 * is nothing to ask, and change nothing themselves. The values "usual" and "exempt" keep their
 * meaning whatever the label beside them says.
 */
import { advanceCategory, disbursedCategory } from "../pieces/amount-lines";
import { choices, type Raised, raise } from "../pieces/blocking";
import type { Facts } from "../pieces/facts";
import { inPercent } from "../pieces/qualification";
import { add, formatAmount, share } from "../records/money";
import type { Qualification } from "../records/qualification";
import { chargesFrenchVat, countryOf, isInUnion } from "../records/third-parties";
import { kindsByVat } from "./qualify";

/**
 * Keyed by the category of the expense, unlike kindsByVat, which goes by the rule. A category that
 * is missing here, such as the purchase or lease of a vehicle, falls back to the plain choice
 * between car and van.
 */
const kindsAsked: Readonly<Record<string, string>> = {
  deplacements: "un billet, une course ou un hôtel, ou plutôt un péage ou un parking",
  entretien_reparation: "pour une voiture de tourisme ou un utilitaire",
};

/** Asks for the rate of a purchase that no rule settles. */
export function deductibilityQuestions(qualification: Qualification | undefined): Raised[] {
  if (!qualification?.needs_qualification) return [];
  // The rate is null for a bracket rule or when no rule fits. A rate of 0 is a real proposal,
  // hence the comparison with null below.
  const { suggested_rule_key, suggested_rate: kept, default_memo } = qualification;
  // In percent, as an answer tells it.
  const suggested_rate = kept === null ? null : inPercent(kept);
  // Three cases, three wordings: a rule whose kind decides on the VAT, another rule whose rate is
  // open, and no rule at all. A null key is looked up as an empty string, which finds no kind.
  return [
    raise(
      "qualification_pending",
      kindsByVat[suggested_rule_key ?? ""]
        ? `Est-ce ${kindsAsked[qualification.category ?? ""] ?? "une voiture de tourisme ou un utilitaire"}\u00a0? La TVA récupérée en dépend.`
        : suggested_rule_key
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

/** Taxed where they are used, whoever pays for them. */
const usedOnTheSpot: ReadonlySet<string> = new Set([
  "carburant_vehicule",
  "deplacements",
  "hebergement",
  "receptions",
  "restaurant_affaires",
]);

/**
 * Across a border VAT is owed by the seller, by the buyer or by nobody: the country proposes which, and
 * somebody confirms.
 */
export function vatQuestions(
  facts: Facts,
  chargesVat: boolean,
  standardVat: number | undefined,
  isImport = false,
): Raised[] {
  if (facts.kind !== "invoice" || (facts.side === "sale" && !chargesVat)) return [];
  // Who pays it back owes that VAT himself.
  if (facts.lines.every(({ category }) => category === disbursedCategory)) return [];
  const other = facts.side === "sale" ? facts.receiver : facts.sender;
  if (!other || countryOf(other) === "FR") return [];
  const charged = facts.lines.some(({ vat }) => vat !== 0);
  // VAT on a sale settles the matter by itself. On a purchase it does so only if the seller
  // charges French VAT; otherwise it goes on to the question about the VAT of his country.
  const told =
    facts.reverseCharge ||
    facts.intraEu ||
    (charged && (facts.side === "sale" || chargesFrenchVat(other))) ||
    facts.fiscalCategories.some(({ type }) => type === "type_operation_tva");
  if (told) return [];
  if (facts.side === "sale") {
    return [
      raise(
        "tva_treatment_undetermined",
        isInUnion(other)
          ? `Votre client ${other.name} doit lui-même la TVA de cette vente dans son pays\u00a0: vous n’en facturez pas. Est-ce exact\u00a0?`
          : `${other.name} est établi hors de l’Union européenne\u00a0: cette vente est sans TVA. Est-ce exact\u00a0?`,
        choices(
          { value: "usual", label: "Oui" },
          { value: "exempt", label: "Non, elle serait exonérée en France aussi" },
        ),
      ),
    ];
  }
  // Sales have returned by now, so this is a purchase with VAT from a seller not known to charge
  // the French one. Instead of a "usual" answer it points to his tax number, which would show that
  // he does.
  if (charged) {
    return [
      raise(
        "tva_treatment_undetermined",
        `${other.name} est établi hors de France. La TVA facturée est-elle celle de son pays\u00a0? Elle n’est alors pas récupérable. Sinon, indiquez son numéro de TVA français.`,
        {
          details: { targets: [["sender", "tax_id"]] },
          ...choices({ value: "exempt", label: "Oui, celle de son pays" }),
        },
      ),
    ];
  }
  // Comes after the check for charged VAT, so a hotel bill that shows foreign VAT gets the
  // question above. Here "exempt" is the yes, the reverse of an ordinary purchase.
  if (usedOnTheSpot.has(facts.category ?? "")) {
    return [
      raise(
        "tva_treatment_undetermined",
        "Cette dépense faite à l’étranger ne porte pas de TVA française. Est-ce exact\u00a0?",
        choices(
          { value: "exempt", label: "Oui" },
          { value: "usual", label: "Non, je dois moi-même sa TVA" },
        ),
      ),
    ];
  }
  if (facts.category === "services_bancaires") {
    // Payments are exempt, commissions on sales aren't: where their buyer owes the VAT, the bill has to say so.
    return [
      raise(
        "tva_treatment_undetermined",
        `${other.name} ne facture pas de TVA. Sa facture dit-elle «\u00a0autoliquidation\u00a0» ou «\u00a0reverse charge\u00a0»\u00a0?`,
        choices(
          { value: "exempt", label: "Non, ces frais sont exonérés" },
          { value: "usual", label: "Oui, je dois moi-même sa TVA" },
        ),
      ),
    ];
  }
  // The deposit of goods from beyond the Union bore none.
  const untaxed = [disbursedCategory, ...(isImport ? [advanceCategory] : [])];
  // Worked out line by line, as rates may differ. A rate of 0 or none falls back to the standard
  // one, or to 20: 300 net gives 60. Disbursed lines are left out, advances only on an import.
  const owed = add(
    ...facts.lines.flatMap(({ net, vatRate, category = "" }) =>
      untaxed.includes(category) ? [] : share(net, vatRate || (standardVat ?? 20)),
    ),
  );
  const subject = facts.category === "abonnement_logiciel" ? "cet abonnement" : "cet achat";
  return [
    raise(
      "tva_treatment_undetermined",
      `Vous devez vous-même la TVA de ${subject} (${formatAmount(owed)})${chargesVat ? " et la déduisez aussitôt" : ", sans pouvoir la déduire"}. Est-ce exact\u00a0?`,
      choices(
        { value: "usual", label: "Oui" },
        { value: "exempt", label: "Non, aucune TVA n’est due en France" },
      ),
    ),
  ];
}
