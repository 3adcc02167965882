/*
 * Builds the JSON schema of the data to extract for each document type, from the small builders of
 * `schema.ts`. Parts that several types share are either spread into them or kept in `definitions`
 * and named by reference, and `documentSchema` then copies the definitions a type reaches into its
 * `$defs`. The result is used twice: `checkAnnotation` converts and refuses values by it, and
 * `getAnnotationSchema` returns it with the descriptions that guide the agent. Everything is built
 * once as the module loads, so a constant must stand above the schemas that use it.
 */
import { accountingCategories } from "../records/accounting-categories";
import { sourceKinds } from "../records/sales-sources";
import { tillNames } from "../records/settling";
import { entryKinds, fiscalCategories } from "./categories";
import {
  currency,
  type DocumentSchema,
  day,
  type FieldSchema,
  flag,
  group,
  list,
  must,
  number,
  oneOf,
  rate,
  reference,
  text,
} from "./schema";

/**
 * No part is wrapped in `must`, so an address of which only the city could be read is accepted.
 */
const address = group({ line1: text, line2: text, postal_code: text, city: text, region: text });

/**
 * Shared by the `SettlementChannel` definition and by the channel of `FRAIS`, which has one more
 * value and adds its sentence after this text. The words before each colon are the codes of the
 * enumeration, so a code that is added or renamed there has to change here too. The text only
 * guides whoever fills in the data; `checkAnnotation` doesn't read it.
 */
const toldChannels =
  "manager_personal_455: cash or a card of the manager's own. company_cash_530: only the till of a company that has one; also for a till closing with cash beside cards or cheques, whose `paid_in_cash` tells the cash. bank: all by card, cheque or transfer, and what an employee paid and gets back. unknown: the paper doesn't tell.";

/**
 * The keys are the names that `reference` takes. It accepts any text, so the compiler won't notice
 * when a key is renamed here and not there; `checkAnnotation` would then find no definition and
 * let the value through as it came. Definitions may refer to each other, as `Party` does to
 * `Address` and `Amounts` to `VatRate`, but never in a circle, since `definitionsIn` follows them
 * without remembering where it has been.
 */
const definitions = {
  Address: address,
  Party: group({
    nom: must(text),
    registration_number: text,
    registration_type: oneOf(["SIREN", "SIRET", "OTHER"]),
    tax_id: text,
    country_code: text,
    address: reference("Address"),
  }),
  VatRate: oneOf(fiscalCategories.taux_tva),
  Amounts: group({
    ttc: must(number),
    has_taxes: must(flag),
    detail_ht: {
      ...list({ montant_ht: must(number), taux_tva: reference("VatRate") }),
      description:
        "A distance sale taxed in its buyer's country (vad_autre_em) has net amounts without rate: its VAT is what `ttc` adds. So has what a bill lists for other countries, as fuel cards do: `tva` holds their VAT too.",
    },
    montant_non_taxable: number,
    tva: {
      ...number,
      description:
        "VAT as printed, all rates together. Tills round it by ticket: it isn't always net times rate.",
    },
  }),
  AccountingCategory: {
    ...oneOf(Object.keys(accountingCategories)),
    description:
      "restaurant_affaires: a meal that the manager had alone. Meals with customers or the team: receptions. The bill of a deposit has the category of what was ordered.",
  },
  SettlementChannel: {
    ...oneOf(["bank", "company_cash_530", "manager_personal_455", "unknown"]),
    description: toldChannels,
  },
} as const satisfies Readonly<Record<string, FieldSchema>>;

/**
 * Takes the same map of fields as `group`, with `must` around the required ones. The definitions
 * go on the root alone, because references are written from there and `checkAnnotation` looks them
 * up there, however deep the field that uses them.
 */
function documentSchema(fields: Parameters<typeof group>[0]): DocumentSchema {
  // The group is finished first so that its references can be searched. An empty map, as for
  // `FEC_IMPORT_MANIFEST`, gives no properties, no required names and no definitions, and then
  // `checkAnnotation` returns the members of any record as they are.
  const own = group(fields);
  return { ...own, $defs: definitionsIn(own) };
}

/** Those that a schema uses, by way of others too: the list of categories alone is long. */
function definitionsIn(schema: FieldSchema): DocumentSchema["$defs"] {
  // `Object.keys` is typed as plain strings; the cast gives the names back their type, so that
  // `definitions` can be indexed with them.
  const names = Object.keys(definitions) as (keyof typeof definitions)[];
  // Searching the JSON text finds a reference at any depth, in groups and in list items alike,
  // without a walk through the schema. The closing quote belongs to the search: without it, a name
  // would also be found in a longer one that begins the same way.
  const used = names.filter((name) => JSON.stringify(schema).includes(`"#/$defs/${name}"`));
  // For `FRAIS`, the text names `Amounts` and `AccountingCategory`. The call for `Amounts` adds
  // `VatRate` and the one for `AccountingCategory` adds nothing, so `$defs` holds these three,
  // without `Party` or `Address`. A name reached by two ways is the same object both times, so the
  // later assignment changes nothing.
  return Object.assign(
    {},
    ...used.map((name) => definitionsIn(definitions[name])),
    Object.fromEntries(used.map((name) => [name, definitions[name]])),
  );
}

/** Details that only some kinds of expense have. */
function detailsOf(
  categories: readonly string[],
  fields: Parameters<typeof group>[0],
): FieldSchema {
  // The condition looks at the document's own `accounting_category` and holds for any of the
  // listed codes. It is a matter of display: `checkAnnotation` doesn't read `visible_when`, so
  // details given under another category are still converted, checked and kept. The codes are
  // typed as plain strings, so a misspelled one would go unnoticed by the compiler.
  return { ...group(fields), visible_when: { field: "accounting_category", values: categories } };
}

/** The law gives its VAT back for one kind of them only. */
const vehicleType = oneOf(["vp", "vu"]);
/**
 * Ends with its own full stop because the description of `repair_details` goes on with another
 * sentence after it.
 */
const kindsOfVehicle =
  "vp is a car for people, vu a van, or any vehicle of a taxi, a carrier of persons or a driving school.";

/**
 * Spread into both `FACTURE` and `FRAIS`, so an expense has the same details whether an invoice or
 * a receipt proves it. One category may open several groups: `receptions` shows `meal_details` and
 * `gift_details`, while `loyer` shows `rent_details` only. Where a description says that a field
 * is needed, it speaks to the agent: nothing here is wrapped in `must`, so `checkAnnotation`
 * doesn't report an absent `vehicle_type` as missing.
 */
const expenseDetails = {
  fuel_details: detailsOf(["carburant_vehicule"], {
    fuel_type: oneOf(["essence", "gazole", "hybride", "electrique", "gpl"]),
    vehicle_type: {
      ...vehicleType,
      description: `Fuel needs it, since its VAT depends on it: ${kindsOfVehicle}`,
    },
    is_company_vehicle: flag,
  }),
  repair_details: detailsOf(["entretien_reparation"], {
    vehicle_type: {
      ...vehicleType,
      description: `Only for the company's own motor vehicles, where the paper tells the kind: ${kindsOfVehicle} Parts and tyres for those of customers are achat_marchandises.`,
    },
  }),
  transport_details: detailsOf(["deplacements"], {
    transport_type: {
      ...oneOf(["train", "avion", "taxi", "vtc", "location"]),
      description:
        "Tickets, rides and cars rented for a trip need it, since their VAT depends on it. A car that the company rents for its daily work is credit_bail_vehicule.",
    },
  }),
  rent_details: detailsOf(["loyer", "charges_locatives"], {
    local_type: oneOf(["domicile", "commercial", "coworking"]),
  }),
  meal_details: detailsOf(["restaurant_affaires", "receptions"], {
    meal_context: oneOf(["seul", "client", "equipe"]),
  }),
  gift_details: detailsOf(["dons", "receptions"], { beneficiary: text, occasion: text }),
};

/**
 * Spread into `FACTURE` and `FRAIS`. The rate multiplies: with 0.91, an amount of 200 USD is 182
 * euros. The schema can only ask for a number above 0, and 1.10 fits that as well as 0.91 does, so
 * the direction rests on the description alone. The field is hidden for EUR, where there is
 * nothing to convert.
 */
const printedCurrency = {
  devise: currency,
  booking_rate: {
    ...rate,
    description:
      "Euros for one unit of the currency: 0.91 when 1 EUR = 1.10 USD. Never the other way round. Where the paper doesn't tell it, the bank's statement usually will.",
    visible_when: { field: "devise", not_values: ["EUR"] },
  },
};

/**
 * Used as `engagement_hint` by `FACTURE` and `FRAIS`, and optional in every part. `frequence` is
 * free text here, though the description lists its words; the `ENGAGEMENT` schema has the same
 * words as a closed list. The two days are checked as days all the same: one that doesn't exist,
 * such as 30 February, is reported as wrong even though the field may be left empty.
 */
const billedTime: FieldSchema = {
  ...group({
    has_engagement: flag,
    type_engagement: text,
    frequence: text,
    date_debut_estimee: day,
    date_fin_estimee: day,
    montant_periode: number,
    reference_contrat: text,
    confidence: number,
  }),
  description:
    "For what is billed for a time, such as insurance, subscriptions and maintenance, and for work of the months before (« mission de décembre »): its first and last day, and mensuelle, trimestrielle, semestrielle, annuelle or ponctuelle. The year's end counts each part in its own year.",
};

/**
 * A list of pairs, each a kind of category and one of its codes. `value` accepts the codes of all
 * kinds together, with repeated ones taken out by the `Set`. Which code goes with which kind
 * stands only under the `x-` key, which `checkAnnotation` doesn't read. The list is written out
 * instead of built with `list` because its items carry that key. VAT rates are among the codes, so
 * a rate given as the number 20 becomes "20.00" here too.
 */
const fiscalFacts: FieldSchema = {
  type: "array",
  items: {
    ...group({
      category_type: oneOf(Object.keys(fiscalCategories)),
      value: oneOf([...new Set(Object.values(fiscalCategories).flat())]),
    }),
    "x-allowed-values-by-category_type": fiscalCategories,
  },
};

/** Only who counts a till knows how all of its customers paid. */
const ofTill = { field: "receiver.nom", pattern: tillNames };

/**
 * Shared by `OD` and `OPENING_BALANCES`, both of which wrap it in `must`, so an empty list counts
 * as missing. Within a line only `compte` is required: a line may have a debit, a credit or
 * neither as far as the schema goes, and whether the lines balance isn't something that it can
 * express.
 */
const entryLines = list({
  compte: must(text),
  libelle: text,
  debit: number,
  credit: number,
  tiers_name: text,
});

/** Order of the fields = order on screen. */
export const documentSchemas = {
  FACTURE: documentSchema({
    description: {
      ...text,
      description:
        "A customer's invoice that says it was paid says so here too, with the day and the service that took the money: « payée par carte le 08/09 (…) ». One that is paid in parts tells each with its day: « 490,00 € le 08/01, 400,00 € le 09/02 ».",
    },
    numero_facture: {
      ...must(text),
      description:
        "A quote, an order, a pro-forma invoice, a reminder and a statement of account are no invoices.",
    },
    date_facture: must(day),
    date_echeance: day,
    is_avoir: {
      ...flag,
      description:
        "A credit note that gives a deposit back, of a purchase or a sale, has the category acompte_fournisseur.",
    },
    sales_source: {
      ...oneOf(Object.keys(sourceKinds)),
      description:
        "What added these sales up. till: a shop's till, or the program of a hotel, practice or garage, by day, week or month. receipts: a list of what was paid, whenever it was sold (« journal des encaissements »). cards: the card terminal or reader at the desk, payments in 3 or 4 parts too. online: a card service on the net. debits: who collects members' debits. shop: the own web shop's report of its orders. platform: a marketplace, deliveries, bookings or appointments.",
      visible_when: ofTill,
    },
    sales_source_name: {
      ...text,
      description:
        "What tells it from others of its kind: the service, the platform, or « Caisse du bar ». The same words each month.",
      visible_when: ofTill,
    },
    sold_from: {
      ...day,
      description: "The first day whose sales it adds up, where it tells that.",
      visible_when: ofTill,
    },
    sold_until: {
      ...day,
      description: "The last one, where it isn't that of its date.",
      visible_when: ofTill,
    },
    settlement_channel: reference("SettlementChannel"),
    paid_in_cash: {
      ...number,
      description: "The cash of a till closing that holds other means of payment too.",
      visible_when: { field: "settlement_channel", values: ["company_cash_530"] },
    },
    paid_by_card: {
      ...number,
      description:
        "What a till closing prints as paid by card, with the instalments that a credit firm pays on (“paiement en 3 fois”), also where these are printed apart. Its payouts are known by it: vouchers and cheques reach the bank on other days.",
      visible_when: ofTill,
    },
    paid_in_vouchers: {
      ...number,
      description:
        "Paid in meal or holiday vouchers, also by their cards, as a till closing prints it. The shop's own gift cards and credit slips are a line below zero.",
      visible_when: ofTill,
    },
    paid_by_cheque: {
      ...number,
      description: "Paid by bank cheques, as a till closing prints it.",
      visible_when: ofTill,
    },
    paid_later: {
      ...number,
      description:
        "Sold on account (« en compte »), as a till closing prints it: customers pay once it is billed. What members' banks are asked for (« prélèvements »), or what insurers pay (« tiers payant »), is none of these.",
      visible_when: ofTill,
    },
    accounting_category: reference("AccountingCategory"),
    expense_category: reference("AccountingCategory"),
    reverse_charge: {
      ...flag,
      description: "The buyer owes the VAT: « autoliquidation », « TVA due par le preneur ».",
    },
    intra_eu: flag,
    ...printedCurrency,
    montants: must(reference("Amounts")),
    sender: must(reference("Party")),
    receiver: must(reference("Party")),
    lignes_economiques: {
      ...list({
        line_id: text,
        description: text,
        quantite: number,
        prix_unitaire: number,
        montant_ht: number,
        taux_tva: reference("VatRate"),
        montant_tva: number,
        montant_ttc: number,
        accounting_category: reference("AccountingCategory"),
      }),
      description:
        "A deposit taken off the invoice, of a purchase or a sale, is a line below zero with the category acompte_fournisseur, beside the lines of what was sold: its price as printed (`montant_ttc` where that holds the VAT), and a rate only where one stands beside it. `montants` keeps the totals printed above it, or the rest where nothing else is printed. Instalments of energy or water that were debited are payments, and a guarantee held back is still owed: they get no line.",
    },
    ...expenseDetails,
    fiscal_categories: fiscalFacts,
    clause_reserve_propriete: flag,
    engagement_hint: billedTime,
    confidence: number,
  }),
  FRAIS: documentSchema({
    date_frais: must(day),
    emetteur: must(text),
    registration_number: {
      ...text,
      description:
        "SIREN or SIRET of the issuer: shops have another name on their invoices than over their door.",
    },
    country_code: text,
    numero_ticket: {
      ...text,
      description: "A receipt that names the invoice which it pays bears that invoice's number.",
    },
    description: text,
    settlement_channel: {
      ...oneOf(["bank", "company_cash_530", "manager_personal_455", "billed_later", "unknown"]),
      description: `${toldChannels} billed_later: a delivery note or a ticket on account, unless it says that it was paid.`,
    },
    accounting_category: reference("AccountingCategory"),
    expense_category: reference("AccountingCategory"),
    ...printedCurrency,
    montants: must(reference("Amounts")),
    ...expenseDetails,
    engagement_hint: billedTime,
    beneficiaire: text,
    invites: text,
    justification: text,
    projet_client: text,
    refacturable: flag,
  }),
  RELEVE_BANCAIRE: documentSchema({
    banque: text,
    iban: text,
    operations: must(
      list({
        type: oneOf(["SOLDE", "MOUVEMENT"]),
        poste: {
          ...text,
          description:
            "Only where one statement holds several accounts or cards, each with its own balances: the name of that part, on all its lines. Never the name of a line such as « Solde initial ».",
        },
        date_operation: must(day),
        libelle: must(text),
        sens: must(oneOf(["DEBIT", "CREDIT"])),
        montant: must(number),
        currency,
        taux_change: rate,
      }),
    ),
  }),
  BULLETIN_PAIE: documentSchema({
    periode: must(day),
    employe: must(text),
    matricule: text,
    employeur: text,
    salaire_brut: must(number),
    cotisations_salariales: number,
    cotisations_patronales: number,
    net_imposable: number,
    prelevement_source: number,
    acomptes_verses: {
      ...number,
      description:
        "Taken off the pay for what was paid before, or is paid to others: an advance, a seizure.",
    },
    pourboires: {
      ...number,
      description:
        "Tips of customers that are paid on with the wages, in `net_a_payer` and not in `salaire_brut`.",
    },
    net_a_payer: must(number),
    heures_travaillees: number,
    taux_horaire: number,
    conges_acquis: number,
    conges_pris: number,
  }),
  AVIS_FISCAL: documentSchema({
    type_impot: must(text),
    organisme_emetteur: text,
    numero_fiscal: text,
    reference_avis: text,
    periode_imposition: text,
    date_emission: must(day),
    date_limite: day,
    montant_a_payer: must(number),
    base_imposable: number,
    taux_applicable: number,
    acomptes_verses: number,
    penalites: number,
  }),
  ENGAGEMENT: documentSchema({
    type_engagement: must(oneOf(["bail", "emprunt", "garantie", "autre"])),
    organisme: must(text),
    objet: must(text),
    reference_contrat: text,
    date_debut: must(day),
    date_fin: day,
    frequence: oneOf(["mensuelle", "trimestrielle", "semestrielle", "annuelle", "ponctuelle"]),
    montant_periode: number,
    montant_initial: number,
    taux_interet: number,
    total_interets: number,
    montant_total_echeances: number,
    nature_bien: text,
    echeances: list({
      numero: number,
      date_echeance: must(day),
      montant_total: must(number),
      montant_capital: number,
      montant_interets: number,
      montant_assurance: number,
      montant_tva: {
        ...number,
        description:
          "VAT that can be deducted, where the list is the invoice of all rents (« échéancier valant facture »): none for a car.",
      },
      capital_restant_du: number,
    }),
  }),
  OD: documentSchema({
    type_od: must(oneOf(entryKinds)),
    date_piece: must(day),
    libelle: must(text),
    justification: text,
    lignes: must(entryLines),
  }),
  OPENING_BALANCES: documentSchema({
    date_piece: must(day),
    exercice: text,
    lignes: must(entryLines),
  }),
  FEC_IMPORT_MANIFEST: documentSchema({}),
  FEC_IMPORT_UPDATE: documentSchema({}),
} as const satisfies Readonly<Record<string, DocumentSchema>>;

/**
 * Follows the keys above, so a schema that is added there widens the type by itself. `satisfies`
 * checks the shape of each schema without losing these exact names, which a plain type annotation
 * would turn into any string.
 */
export type DocumentType = keyof typeof documentSchemas;

/** The six kinds of invoice share one schema; every other nature has its own. */
export function documentType(nature: string): DocumentType | undefined {
  // `AVOIR_CLIENT` and `ACOMPTE_FOURNISSEUR` both become `FACTURE`. Other names stay as they are,
  // `FACTURE` itself included, so the name of a type is accepted as well as a nature. The match
  // covers the whole text and minds the case: `facture_client` isn't recognised.
  const type = /^(FACTURE|AVOIR|ACOMPTE)_(FOURNISSEUR|CLIENT)$/.test(nature) ? "FACTURE" : nature;
  // Only own keys count, so a text such as `toString` gives `undefined` and not a member of the
  // prototype. The cast holds because of this test.
  return Object.hasOwn(documentSchemas, type) ? (type as DocumentType) : undefined;
}
