import { plainName, plainWords } from "./names";

/** What banks write of any cheque, transfer or direct debit, and of a wallet that pays many. */
const wordsOfAny = new Set(
  `cheque cheques chq chqs emis emise compense banque bordereau guichet remise remises rem versement encaissement
  paiement paiements vir virement virements sepa recu inst instantane votre faveur web prlv prelevement prelevements
  europeen tip cb carte cartes achat facture releve paypal europe sarl sca cie et en de du le la au no num ref`.split(
    /\s+/,
  ),
);

/**
 * Whether the next such text is about the same, as with fees and rents: "CHEQUE 7781299", "PRLV SEPA" and
 * "PRLV PAYPAL" leave open whom they paid.
 */
export const tellsOfNext = (label: string) =>
  (plainWords(label).match(/[\p{L}\p{N}]+/gu) ?? []).some(
    (word) => word.length > 1 && !/\d/.test(word) && !wordsOfAny.has(word),
  );

/** A deposit of some, or one that was written. */
export const saysCheques = (label: string) => /\b(cheques?|chqs?)\b/.test(plainWords(label));

const says = (text: string, words: RegExp) => words.test(plainWords(text));

/** "REMISE CB 0012", "REMISE DE CHEQUES", "VIR CENTRALE TITRES RESTAURANT": the bank names none of those who paid. */
export const isRemittance = (label: string) =>
  says(
    label,
    /\b(remises?|rem ?(cb|carte|chq)|encaissements? (cb|cartes?)|tpe|(titres?|tickets?|cheques?) (resto?|restaurants?|dejeuner|vacances))\b/,
  );

const vouchers =
  /\b((titres?|tickets?|cheques?|cartes?) (resto?|restaurants?|dejeuner|vacances)|edenred|pluxee|sodexo|swile|bimpli|up ?dejeuner|ancv)\b/;

/** They pay a part of what chemists, opticians and practices sell, beside the patients' own cards and cheques. */
const insurers =
  /\b(cpam\d*|cnam|ameli|msa|caisse primaire|assurance maladie|tiers payant|mutuelles?|sante|mgen|almerys|viamedis)\b/;

/** Card services and platforms that send customers. New ones come up each month: those are known by their bills. */
export const services =
  /\b(payouts?|payments|paiements|sumup|stripe|i?zettle|paypal|payplug|adyen|mollie|worldline|lyra|square(up)?|smile ?(and )?pay|sunday ?app|american express|amex|uber ?eats|deliveroo|just ?eat|too good to go|amazon|cdiscount|ebay|etsy|vinted|leboncoin|fnac|airbnb|booking|abritel|planity|treatwell|shopify)\b/;

export const isOfService = (label: string) => says(label, services);

/** How customers paid at a till. */
export type Means = "card" | "vouchers" | "cheque" | "insurer";

export function meansOf(label: string): Means {
  if (says(label, vouchers)) return "vouchers";
  if (says(label, /\b(cheques?|chqs?)\b/)) return "cheque";
  return says(label, insurers) && !isRemittance(label) ? "insurer" : "card";
}

/** Words in names of many, which banks write of others too: "MUTUELLE DES ARTS RC PRO", "CB DECATHLON LYON". */
export const commonWords: ReadonlySet<string> = new Set(
  `les des aux sur par une the and com pro professionnel professionnels france francais francaise europe
  international paiement paiements payment payments service services solution solutions conseil conseils consulting societe ste entreprise
  entreprises groupe compagnie cie etablissements ets agence cabinet maison fils freres centre boutique
  magasin distribution atelier garage restaurant hotel cafe bar boulangerie pharmacie port gare place rue marche
  station parking taxi transport transports banque caisse assurance assurances mutuelle
  paris marseille lyon toulouse nice nantes montpellier strasbourg bordeaux lille rennes reims toulon grenoble
  dijon angers nimes clermont ferrand brest tours amiens limoges metz besancon rouen orleans caen nancy
  mulhouse pays loire bretagne normandie alsace lorraine bourgogne auvergne aquitaine occitanie provence
  rhone alpes nord sud est ouest`.split(/\s+/),
);
/** Shorter ones are found in any text of a bank: days, cards, amounts. */
const shortestNumber = 5;

export interface Named {
  readonly thirdParty?: string | null | undefined;
  readonly number?: string | null | undefined;
}

/** What a bank's text says of a piece. */
export type NamedBy = "number" | "name";

/** "VIR SOLDE FA 2026 001" tells FA-2026-001. */
export const namedBy = (text: string, piece: Named): NamedBy | undefined => namedIn(text)(piece);

/**
 * The same for whoever asks about many pieces: the text is read once, and each name. Where the bank names the
 * company itself, as on its card takings, its words tell no third party.
 */
export function namedIn(text: string, company = ""): (piece: Named) => NamedBy | undefined {
  const letters = plainWords(text);
  const all = lettersOf(letters);
  const told = plainName(text);
  const said = ` ${told} | ${withoutSmallWords(told)} `;
  const names = new Map<string, boolean>();
  const isSaid = (word: string) => said.includes(` ${word} `);
  const own = company ? tellingWords(company) : [];
  const ownWords = new Set(own.every(isSaid) ? own : []);
  const saysNumber = (number: string) => {
    const signs = lettersOf(plainWords(number));
    if (signs.length < shortestNumber || !/\d/.test(signs) || !all.includes(signs)) return false;
    const [before, after] = [signs.at(0), signs.at(-1)].map((sign = "") =>
      /\d/.test(sign) ? "\\d" : "[a-z]",
    );
    return new RegExp(`(?<!${before})${[...signs].join("[^a-z0-9]*")}(?!${after})`).test(letters);
  };
  const saysName = (thirdParty: string) => {
    const known = names.get(thirdParty);
    if (known !== undefined) return known;
    const isNamed = tellingWords(thirdParty).some((word) => !ownWords.has(word) && isSaid(word));
    names.set(thirdParty, isNamed);
    return isNamed;
  };
  return ({ thirdParty, number }) => {
    if (number && saysNumber(number)) return "number";
    return thirdParty && saysName(thirdParty) ? "name" : undefined;
  };
}

/** "VIR OCRE F-884" tells another invoice than F-902, though of the same form. */
export function tellsAnother(text: string, number: string | null | undefined): boolean {
  const runs = plainWords(number ?? "").match(/[a-z]+|\d+/g) ?? [];
  // Digits alone may be a day or a card.
  if (!/^[a-z]/.test(runs[0] ?? "") || runs.join("").replace(/\D/g, "").length < 3) return false;
  const form = runs.map((run) => (/\d/.test(run) ? `\\d{${run.length}}` : run)).join("[^a-z0-9]*");
  const told = plainWords(text).match(new RegExp(`(?<![a-z0-9])${form}(?![a-z0-9])`, "g")) ?? [];
  return told.length > 0 && told.every((one) => lettersOf(one) !== runs.join(""));
}

const lettersOf = (letters: string) => letters.replace(/[^a-z0-9]/g, "");

function tellingWords(thirdParty: string): readonly string[] {
  const name = plainName(thirdParty);
  // Banks write "Mobil'Com" in one word.
  const joined = plainName(thirdParty.replace(/['’]/g, ""));
  const words = `${name} ${joined}`
    .split(" ")
    .filter((word) => word.length > 2 && !commonWords.has(word));
  // "CB STATION PORT" says "Station du Port", which "BANQUE DU PORT" doesn't.
  return words.length > 0 ? words : [withoutSmallWords(name) || name].filter(Boolean);
}

const withoutSmallWords = (name: string) =>
  name
    .split(" ")
    .filter((word) => word.length > 2)
    .join(" ");

/** They tell no closing from others, nor who paid. */
const usualWords = new Set(
  `vente ventes recette recettes releve releves recap recapitulatif journal rapport cloture etat total mensuel
  mensuelle mois semaine jour journee client clients clientele passage payout payouts paiement paiements payments virement vir
  versement versements encaissement encaissements remise remises cb carte cartes especes cheque cheques bancaire
  bancaires paye payee payes payees regle reglee regles reglees verse versee verses versees sepa solde frais
  commission commissions ref scan photo img image document pdf jpg jpeg png csv de du en et la le au janvier fevrier
  mars avril mai juin juillet aout septembre octobre novembre decembre janv fevr avr juil sept oct nov dec`.split(
    /\s+/,
  ),
);

/** The words of a text that may name one till, service or platform among others. */
export const signsOf = (text: string | null | undefined) =>
  plainName((text ?? "").replaceAll(".", " "))
    .split(" ")
    .filter((word) => /^(z|\p{L}{2,})$/u.test(word))
    .filter((word) => !usualWords.has(word) && !commonWords.has(word));

/** Whether a closing bears the name of who sent money. */
export const isNamedBy = (label: string, says: string | null | undefined) => {
  const signs = signsOf(says);
  return signsOf(label).some((sign) => signs.includes(sign));
};
