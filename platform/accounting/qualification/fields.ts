/*
 * Describes the fields on which a condition of a qualification rule can be set, with their labels,
 * possible values and operators. Most are fixed here, while the expense categories are read from
 * the database at each call and put in front of the others.
 */
import type { Reader } from "../core/database";
import type { ConditionField, RuleOperator } from "../records/qualification";

/**
 * `any` takes several values at once, and `is_null` also lets a rule ask for pieces on which the
 * field is missing.
 */
const listOps: RuleOperator[] = ["eq", "any", "is_null"];
/**
 * Amounts are compared by bounds, without an operator for equality.
 */
const numberOps: RuleOperator[] = ["gt", "gte", "lt", "lte"];

/**
 * Turns a record of value and label into options, in the order in which the record is written. The
 * keys are what a rule stores, so renaming one would leave stored conditions without a match,
 * whereas a label can change freely.
 */
function list(field: string, label: string, values: Readonly<Record<string, string>>) {
  const options = Object.entries(values).map(([value, name]) => ({ value, label: name }));
  return { field, label, type: "list", values: options, ops: listOps } as const;
}

/**
 * Shared by fuel and repairs so that both offer the same vehicles. Repairs add `unknown` for a
 * vehicle that is still to be told.
 */
const kindsOfVehicle = { vp: "Véhicule de tourisme", vu: "Véhicule utilitaire" };

/**
 * The dotted names are paths into a piece's details, the plain ones stand at its top. A yes-or-no
 * field needs no list of values, so its `values` stay empty.
 */
const otherFields: readonly ConditionField[] = [
  {
    field: "addressed_to_manager",
    label: "Adressé au dirigeant",
    type: "boolean",
    values: [],
    ops: ["eq"],
  },
  {
    field: "for_let_dwelling",
    label: "Pour un logement loué",
    type: "boolean",
    values: [],
    ops: ["eq"],
  },
  { field: "montants.ttc", label: "Montant TTC", type: "number", values: [], ops: numberOps },
  {
    field: "montants.montant_non_taxable",
    label: "Montant non taxable",
    type: "number",
    values: [],
    ops: [...numberOps, "is_null"],
  },
  list("fuel_details.fuel_type", "Type de carburant", {
    essence: "Essence",
    gazole: "Gazole",
    hybride: "Hybride",
    electrique: "Électrique",
    gpl: "GPL",
  }),
  list("fuel_details.vehicle_type", "Type de véhicule", kindsOfVehicle),
  {
    field: "fuel_details.is_company_vehicle",
    label: "Véhicule de société",
    type: "boolean",
    values: [],
    ops: ["eq", "is_null"],
  },
  list("repaired_vehicle", "Véhicule réparé", { ...kindsOfVehicle, unknown: "À préciser" }),
  list("transport_details.transport_type", "Moyen de transport", {
    train: "Train",
    avion: "Avion",
    taxi: "Taxi",
    vtc: "VTC",
    location: "Location",
  }),
  list("travel_kind", "Objet du déplacement", {
    persons: "Billet, course, hôtel ou voiture louée",
    road: "Péage, parking ou utilitaire",
    unknown: "À préciser",
  }),
  list("rent_details.local_type", "Type de local", {
    domicile: "Domicile",
    commercial: "Local commercial",
    coworking: "Coworking",
  }),
  list("meal_details.meal_context", "Contexte du repas", {
    seul: "Seul",
    client: "Avec un client",
    equipe: "En équipe",
  }),
];

/** In the order in which the settings show them. */
export async function conditionFields(tx: Reader): Promise<ConditionField[]> {
  // Sorting by code after the label keeps categories with equal labels in a steady order.
  const values = await tx.all<{ value: string; label: string }>(
    `SELECT code AS value, label FROM ref_fiscal_category
     WHERE category_type = 'accounting_category' ORDER BY label, code`,
  );
  // Built by hand because the rows already have the shape of options, which `list` would make from
  // a record.
  const category = {
    field: "expense_category",
    label: "Catégorie de frais",
    type: "list",
    values,
    ops: listOps,
  } as const;
  // The category comes first, and the rest follow in the order written above.
  return [category, ...otherFields];
}
