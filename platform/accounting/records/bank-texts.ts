import type { Cents } from "./money";
import { monthLabel } from "./months";
import { isCompanyName, plainName, plainWords } from "./names";

const wordsFrom = (list: string): ReadonlySet<string> => new Set(list.split(/\s+/));

/** Words in names of many, which banks write of others too: "MUTUELLE DES ARTS RC PRO", "CB DECATHLON LYON". */
const commonWords = wordsFrom(
  `sur par une the and com pro professionnel professionnels france francais francaise europe
  international payment services service solution solutions conseil conseils consulting societe ste entreprise
  entreprises groupe gie compagnie cie etablissements agence cabinet maison fils freres centre boutique
  magasin distribution atelier ateliers garage auto autos restaurant traiteur hotel cafe bar pharmacie galerie librairie
  laverie pressing salon coiffure fleurs fleuriste primeur primeurs cave caves domaine chateau ferme ecole location locations
  electricite peinture chauffage nettoyage studio comptoir port gare place rue marche station parking taxi transport transports
  banque caisse epargne assurance assurances mutuelle sante iard association mairie ville lycee synd syndicat copro mme mlle monsieur
  madame maitre
  paris marseille lyon toulouse nice nantes montpellier strasbourg bordeaux lille rennes reims toulon grenoble
  dijon angers nimes clermont ferrand brest tours amiens limoges metz besancon rouen orleans caen nancy
  mulhouse pays loire bretagne normandie alsace lorraine bourgogne auvergne aquitaine occitanie provence
  languedoc rhone alpes nord sud est ouest`,
);

/** Where a payer or a supplier is: "VIR CPAM LOIRE ATLANTIQUE" names no "Grossiste Santé Atlantique". */
const departements = wordsFrom(
  `ain aisne allier hautes maritimes ardeche ardennes ariege aube aude aveyron bouches calvados cantal charente cher
  correze corse cote armor creuse dordogne doubs drome eure loir finistere gard garonne gers gironde herault ille vilaine indre
  isere jura landes loiret lot lozere manche marne mayenne meurthe moselle meuse morbihan nievre oise orne calais pyrenees
  orientales atlantique atlantiques rhin saone sarthe savoie seine sevres somme tarn var vaucluse vendee vienne vosges yonne
  belfort essonne hauts yvelines guadeloupe martinique guyane reunion mayotte`,
);

/** What banks write of any money and tills of any sales: it tells neither who paid nor one closing from others. */
const wordsOfMoney = wordsFrom(
  `titre titres vente ventes recette recettes releve releves recap recapitulatif journal rapport cloture etat total mensuel
  mensuelle mois semaine jour journee client clients clientele passage payout payouts paiement paiements payments virement
  virements vir versement versements tiers payant encaissement encaissements remise remises cb carte cartes especes cheque cheques chq
  fa fac fact facture factures devis cde cdes commande commandes
  bancaire bancaires paye payee payes payees regle reglee regles reglees verse versee verses versees sepa solde frais
  commission commissions recu emis inst instantane europeen logitel pour votre faveur prlv prelevement tip retrait livret visa mastercard pret echeance
  beneficiaire beneficiaires ben emetteur ech mdt lib motif ref refdo refben id notprovided scan photo img image document pdf jpg jpeg png csv en au janvier fevrier
  mars avril mai juin juillet aout septembre octobre novembre decembre janv fevr avr juil sept oct nov dec`,
);
export const isOfMoney = (word: string) => wordsOfMoney.has(word);

/** What a payment was for tells nobody's name either. */
const purposeWords = wordsFrom(
  "salaire salaires paie loyer loyers honoraires cotisation cotisations abonnement prime note remb remboursement",
);
export const isPurpose = (word: string) => purposeWords.has(word);

const articles = wordsFrom("de du des la le les et aux");

/** Where banks write otherwise than others do. */
const spellings: readonly (readonly [RegExp, string])[] = [
  // "C.P.A.M.", but "AMAZON.FR"
  [/(?<=\b[a-z])\.(?=[a-z]\b)/g, ""],
  // "CB42METRO"
  [/\bcb\d\d(?=[a-z]{3})/g, "cb "],
  // "PAYPAL *SPOTIFY", "ZETTLE_*CAFE ROSA": who was paid stands behind.
  [/\b(paypal|sumup|i?zettle|square|sq)[ _]*\*[ _]*(?=[a-z]{2})/g, ""],
  [/\b(apple pay|google pay|sans contact)\b/g, ""],
  // Behind it stands where.
  [/\b(retrait|dab|gab)\b.*/g, "retrait"],
  [/\bamzn\b/g, "amazon"],
  [/\bizettle\b/g, "zettle"],
  [/\bets\b/g, "etablissements"],
  [/[^\p{L}\p{N}]+/gu, " "],
];

/** Each movement is compared with the same names and closings. */
function remembered<Result>(read: (text: string) => Result): typeof read {
  const known = new Map<string, Result>();
  return (text) => {
    const found = known.get(text) ?? read(text);
    if (known.size > 20_000) known.clear();
    known.set(text, found);
    return found;
  };
}

const spelledAlike = remembered((text) =>
  spellings.reduce((now, [written, meant]) => now.replace(written, meant), plainWords(text)),
);

const says = (text: string, words: RegExp) => words.test(spelledAlike(text));

/** "VIR NETT OUEST FACT SEPTEMBRE" */
export const tellsMonthOf = (label: string, day: string) =>
  says(label, new RegExp(`\\b${plainWords(monthLabel(day)).split(" ")[0]}\\b`));

/** A deposit of some, or one that was written. */
export const saysCheques = (label: string) => says(label, /\b(cheques?|chqs?)\b/);

const collected = "(prlv|prelevements?|lcr|effets?|traites?)";
/** Direct debits and bills of exchange of customers, which the company collects: "REMISE LCR 3 EFFETS". */
export const saysCollected = (label: string) =>
  says(label, new RegExp(`\\b(remises?|rem|encaissements?) (de |d )?${collected}\\b`));

/** How many cheques, debits or bills of exchange a lot holds: "REMISE PRLV SEPA CORE 09 NB OPE 4". */
export function collectedCount(label: string): number | undefined {
  const told =
    /\b(\d{1,2}) (?:effets?|cheques?|chqs?|prlv|prelevements?|ope\w*)\b|\bnb (?:ope|rem|prlv|chq|effet)\w* (\d{1,3})\b/;
  const [, before, after] = told.exec(spelledAlike(label)) ?? [];
  return Number(after ?? before) || undefined;
}

/**
 * Schools, towns and hospitals have a public accountant, who pays for them all, and trainings a public fund: banks often
 * name these alone.
 */
export const isOfTreasury = (label: string) =>
  says(label, /\b(d[dr]fip|sgc|paierie|(?<!\bde )tresorerie|caisse des depots|cdc)\b/);

/** "PAIEMENT CB 1203 PARIS LE PETIT ZINC", "CARTE 12/03 AMAZON.FR": bought with the company's own card. */
export const isByCard = (label: string) =>
  says(label, /^[\d ]*(paiement |achat |facture )?(par )?(cb|carte)\b/);

/** "VIR M MARTIN PHILIPPE": no service that pays out others' money. */
export const namesPerson = (label: string) => says(label, /\b(m|mr|mme|mlle|monsieur|madame)\b/);

/** "VIR YANN PRIOL CDE 1641": a customer of a web shop, who pays by transfer. */
export const saysOrder = (label: string) => says(label, /\b(cdes?|commandes?)\b/);

/** "VIR LE PHARE ACOMPTE 30%" */
export const saysAdvance = (text: string) => says(text, /\b(acomptes?|arrhes)\b/);

/** "1 200,00 USD", "USD 1,200.00" or "22 USD" in the label of a movement, "180 €" in an invoice. */
export function tellsSum(label: string, total: Cents, currency: string): boolean {
  const [whole = "", cents = ""] = (total / 100).toFixed(2).split(".");
  const grouped = whole.replace(/\B(?=(\d{3})+$)/g, "[\\s.,']?");
  const amount = `${grouped}${cents === "00" ? "(?:[.,]00)?" : `[.,]${cents}`}`;
  const behind = currency === "EUR" ? "(EUR\\b|€)" : `${currency}\\b`;
  return new RegExp(
    `(?<![\\d.,]|\\b\\d\\s)${amount}\\s?${behind}|\\b${currency}\\s?${amount}(?![\\d.,]*\\d)`,
    "i",
  ).test(label);
}

/** "VIR PAUL MARCHAND NOTE DE FRAIS": what he paid for the company. The bank's own fees begin with this word. */
export const saysCosts = (label: string) =>
  says(label, /^(?!frais).*\b(frais|ndf|remb\w*)\b/) && !isDirectDebit(label) && !isByCard(label);

/** Some banks write the name alone, whoever moved the money. */
export const isTransfer = (label: string) => says(label, /\b(vir|virements?)\b/);

/** Who takes it is somebody else: it pays no wages, nor does it move money between own accounts. */
export const isDirectDebit = (label: string) => says(label, /\b(prlv|prelevement)\b(?! personnel)/);

/** "REMISE CB 0012", "REMISE DE CHEQUES", "VIR CENTRALE TITRES RESTAURANT": the bank names none of those who paid. */
export const isRemittance = (label: string) =>
  saysCollected(label) ||
  says(
    label,
    /\b(remises?|rem ?(cb|carte|chq)|encaissements? (cb|cartes?)|(encaissements?|versements?) (de )?(cheques?|chqs?)|credit cartes|tpe|(titres?|tickets?|cheques?) (resto?|restaurants?|dejeuner|vacances))\b/,
  );

const vouchers =
  /\b((titres?|tickets?|cheques?|cartes?) (resto?|restaurants?|dejeuner|vacances)|edenred|pluxee|sodexo|swile|bimpli|apetiz|intertitres|resto ?flash|up ?(dejeuner|coop|france)|ancv)\b/;

const healthInsurance = "cpam\\d*|cnam|ameli|caisse primaire|assurance maladie";

/** They pay a part of what chemists, opticians and practices sell, beside the patients' own cards and cheques. */
const insurers = new RegExp(
  `\\b(${healthInsurance}|msa|tiers payant|mutuelles?|sante|mgen|almerys|viamedis)\\b`,
);

/** It pays for more than prescriptions. */
export const isOfHealthInsurance = (label: string) =>
  says(label, new RegExp(`\\b(${healthInsurance})\\b`));

const cardServices =
  "payouts?|payments?|paiements|sumup|stripe|i?zettle|paypal|payplug|adyen|mollie|worldline|lyra|square(up)?|smile ?(and )?pay|sunday ?app|american express|amex";

const platforms =
  "uber ?eats|deliveroo|just ?eat|too good to go|amazon|cdiscount|ebay|etsy|vinted|leboncoin|fnac|airbnb|booking|abritel|planity|treatwell|shopify";

/** Card services and platforms that send customers. New ones come up each month: those are known by their bills. */
export const services = new RegExp(`\\b(${cardServices}|${platforms})\\b`);

export const isOfService = (label: string) => says(label, services);

/** They sell for others, or bring them their customers. */
export const isOfPlatform = (label: string) => says(label, new RegExp(`\\b(${platforms})\\b`));

const cards = `cb|cartes?|${cardServices}`;
const ofCards = new RegExp(`\\b(lecteur|terminal|tpe|${cards})\\b`);
const paidByCard = new RegExp(
  `\\b((payee?|reglee?|acquittee?)s?\\b.*|(paiement|reglement) (recu )?par )\\b(${cards})\\b(?! ou)`,
);

/** What a card reader or a card service counts. */
export const isOfCards = (text: string) => says(text, ofCards);

/** "Abonnement, payé par carte": an invoice whose customer doesn't pay it by a transfer any more. */
export const saysPaidByCard = (text: string) => says(text, paidByCard);

/** How customers paid at a till. */
export type Means = "card" | "vouchers" | "cheque" | "insurer";

export function meansOf(label: string): Means {
  if (says(label, vouchers)) return "vouchers";
  // They come whole too, and are no cards.
  if (saysCheques(label) || saysCollected(label)) return "cheque";
  return says(label, insurers) && !isRemittance(label) ? "insurer" : "card";
}

/** "REMISE CB": the bank's own terminal, which also takes back what a customer is refunded. */
export const isOfTerminal = (label: string) => isRemittance(label) && meansOf(label) === "card";

/** "REMISE CB TPE 0412 DU 08/12": its own number is no day. */
export const withoutTerminal = (label: string) =>
  label.replace(/\b(tpe) *\d+\b(?![/.-]\d)/gi, "$1");

const wordsOf = remembered((text): readonly string[] =>
  plainName(spelledAlike(text))
    .split(" ")
    .filter((word) => word && !articles.has(word)),
);

/** Most shops and workshops are called so: "CARROSSERIE", "BLANCHISSERIE", but "VALERIE". */
const trade = /\w{4}eries?$/;

const isCommon = (word: string) =>
  commonWords.has(word) || departements.has(word) || wordsOfMoney.has(word) || trade.test(word);

/** The words of a text that may name one till, service or platform among others. */
export const signsOf = (text: string | null | undefined) =>
  wordsOf(text ?? "").filter((word) => /^(z|\p{L}{2,})$/u.test(word) && !isCommon(word));

/** Whether a closing bears the name of who sent money. Banks write whose account it is, too: that name tells nobody. */
export const isNamedBy = (label: string, says: string | null | undefined, company = "") => {
  const signs = signsOf(says);
  const own = signsOf(company);
  return signsOf(label).some((sign) => signs.includes(sign) && !own.includes(sign));
};

/** What a text says of a name. */
interface Said {
  readonly words: readonly string[];
  /** None of those that tell it from others is missing. */
  readonly isWhole: boolean;
  /** Nor its trade. */
  readonly isFull: boolean;
}

/** A bank's text as names are looked for in it. */
interface Written {
  readonly text: readonly string[];
  /** The last two words, of which the last may be cut. */
  readonly before: string;
  readonly last: string;
}

/** Read once: thousands of names may be looked for. */
function asWritten(text: readonly string[]): Written {
  // Behind a name that is cut a bank may write the card: "CARROSSERIE FOURNITURE CARTE 12345678".
  const end = text.findLastIndex((word) => !/^\d+$/.test(word) && !wordsOfMoney.has(word));
  const [before = "", last = ""] = text
    .slice(0, end + 1)
    .filter((word) => !/^\d+$/.test(word))
    .slice(-2);
  return { text, before, last };
}

const partsOf = remembered((name) => {
  const words = wordsOf(name);
  const telling = words.filter((word) => word.length > 2 && !isCommon(word));
  return { words, joined: words.join(""), telling };
});

/** One word that tells a name from others is enough; who has none, as "Up France", has to be said as a whole. */
function saidIn({ text, before, last }: Written, name: string): Said | undefined {
  const { words, joined, telling } = partsOf(name);
  const [first = ""] = words;
  // "TOTALENERGIES", "BUTCHERMARKE"
  const isJoined =
    text.includes(joined) || (last.length > first.length + 2 && joined.startsWith(last));
  if (words.length > 1 && joined.length > 4 && isJoined)
    return { words, isWhole: true, isFull: true };
  // Banks cut long texts: "VIR SEPA MENUISERIE BERTRAN".
  const next = words[words.indexOf(before) + 1];
  const cut = next !== first && last.length > 2 && next?.startsWith(last) ? next : undefined;
  if (telling.length === 0) {
    const written = cut ? text.map((word) => (word === last ? cut : word)) : text;
    const isSaid = ` ${written.join(" ")} `.includes(` ${words.join(" ")} `);
    return isSaid && !words.every((word) => wordsOfMoney.has(word))
      ? { words, isWhole: true, isFull: true }
      : undefined;
  }
  const isSaid = (word: string) => word === cut || text.includes(word);
  return telling.some(isSaid)
    ? {
        words: words.filter(isSaid),
        isWhole: telling.every(isSaid),
        isFull: words.every(isSaid),
      }
    : undefined;
}

/** "PRLV TELECOM ARMOR" says "Loc'Armor" only in part. */
export const saysWhole = (text: string, name: string) =>
  saidIn(asWritten(wordsOf(text)), name)?.isWhole === true;

/** All words of a name, one behind the other: "CB BRICO QUIMPER" only tells where "Mairie de Quimper" is. */
export const saysInFull = (text: string, name: string) =>
  ` ${wordsOf(text).join(" ")} `.includes(` ${wordsOf(name).join(" ")} `);

/** "VIR LEA FOURNEL" isn't Hugo's, nor Léa's who has no other name. */
function givesWay(one: Said, other: Said): boolean {
  if (one.isWhole) {
    const more = other.words.filter((word) => !one.words.includes(word));
    return one.words.every((word) => other.words.includes(word)) && !more.every(isCommon);
  }
  return (
    other.words.length > one.words.length ||
    // "VIR VICTOR MOREL" may be for Hugo Morel as well as for "Quincaillerie Morel".
    (other.isFull && other.words.length === one.words.length)
  );
}

/** "VIR M PAUL MARTIN" pays him, and not the rent of "SCI Martin". */
function tellsPerson(words: readonly string[], party: string): boolean {
  const title = words.findIndex((word) => /^(m|mr|mme|mlle|monsieur|madame)$/.test(word));
  if (title < 0 || !isCompanyName(party)) return false;
  const [first = "", last = "", ...others] = words.slice(title + 1);
  const own = wordsOf(party);
  const isName = [first, last].every((word) => !isCommon(word) && !isPurpose(word));
  return (
    isName &&
    own.includes(first) !== own.includes(last) &&
    !others.some((word) => own.includes(word))
  );
}

/** What stands behind "MOTIF" tells the purpose, unless nobody is named before. */
const purpose = /\b(motif|lib|rnf)\b.*?(?=\/[a-z]+\b|\b(ref|pour|de|ben) ?:|$)/g;

/**
 * Those of some parties whom a bank's text names. Where it names the company itself, as on its card takings, these words
 * tell no other.
 */
function partiesNamed(text: string, parties: readonly string[], company: string) {
  const own = wordsOf(company);
  const among = (part: string) => {
    const all = wordsOf(part);
    // "SCI LENOIR" lets its rooms to "Garage Lenoir".
    const isOwn = own.length > 0 && own.every((word) => all.includes(word));
    const words = isOwn ? all.filter((word) => isCommon(word) || !own.includes(word)) : all;
    const written = asWritten(words);
    const said = parties.flatMap((party) => {
      // Banks write "Mobil'Com" in one word.
      const found =
        saidIn(written, party) ??
        (/['’]/.test(party) ? saidIn(written, party.replace(/['’]/g, "")) : undefined);
      return found && !tellsPerson(words, party) ? [{ party, found }] : [];
    });
    return said.filter(({ found }) => !said.some((other) => givesWay(found, other.found)));
  };
  const payers = plainWords(text).replace(purpose, " ");
  const named = among(payers);
  // Most texts tell no purpose.
  const all = named.length > 0 || payers.length === text.length ? named : among(text);
  return new Set(all.map(({ party }) => party));
}

export interface Named {
  readonly thirdParty?: string | null | undefined;
  readonly number?: string | null | undefined;
}

/** What a bank's text says of a piece. */
export type NamedBy = "number" | "name";

/** "VIR SOLDE FA 2026 001" tells FA-2026-001. */
export const namedBy = (text: string, piece: Named): NamedBy | undefined =>
  namedAmong(text, [piece])(piece);

/** The same of many pieces: who is said in part gives way to whoever is said with more words. */
export function namedAmong(
  text: string,
  pieces: readonly Named[],
  company = "",
): (piece: Named) => NamedBy | undefined {
  const parties = new Set(pieces.flatMap(({ thirdParty }) => thirdParty || []));
  const named = partiesNamed(text, [...parties], company);
  const saysNumber = numbersIn(text);
  return ({ thirdParty, number }) => {
    if (number && saysNumber(number)) return "number";
    return thirdParty && named.has(thirdParty) ? "name" : undefined;
  };
}

const lettersOf = (letters: string) => letters.replace(/[^a-z0-9]/g, "");

/** Shorter ones are found in any text of a bank: days, cards, amounts. */
const shortestNumber = 5;

/** Whether a text tells a number. It is read once: large books ask about thousands. */
function numbersIn(text: string): (number: string) => boolean {
  const words = plainWords(text);
  const all = lettersOf(words);
  if (all.length < shortestNumber || !/\d/.test(all)) return () => false;
  return (number) => {
    const signs = lettersOf(plainWords(number));
    if (signs.length < shortestNumber || !/\d/.test(signs) || !all.includes(signs)) return false;
    const [before, after] = [signs.at(0), signs.at(-1)].map((sign = "") =>
      /\d/.test(sign) ? "\\d" : "[a-z]",
    );
    return new RegExp(`(?<!${before})${[...signs].join("[^a-z0-9]*")}(?!${after})`).test(words);
  };
}

/** Whether each number of the same form that a text tells is this one. */
function numbersTold(text: string, number: string | null | undefined): readonly boolean[] {
  const runs = plainWords(number ?? "").match(/[a-z]+|\d+/g) ?? [];
  // Digits alone may be a day or a card.
  if (!/^[a-z]/.test(runs[0] ?? "") || runs.join("").replace(/\D/g, "").length < 3) return [];
  const form = runs.map((run) => (/\d/.test(run) ? `\\d{${run.length}}` : run)).join("[^a-z0-9]*");
  const told = plainWords(text).match(new RegExp(`(?<![a-z0-9])${form}(?![a-z0-9])`, "g")) ?? [];
  return told.map((one) => lettersOf(one) === runs.join(""));
}

/** "VIR OCRE F-884" tells another invoice than F-902, though of the same form. */
export function tellsAnother(text: string, number: string | null | undefined): boolean {
  const told = numbersTold(text, number);
  return told.length > 0 && !told.includes(true);
}

/** "FACT F-884 ET F-902" */
export const tellsAnotherToo = (text: string, number: string | null | undefined) =>
  numbersTold(text, number).includes(false);

const billTold =
  /\b(?:fac?|fact|factures?) (?:n |no |num )?(?:[a-z]{1,3} )?((?:20\d\d )?\d{3,6})\b/;

/** "FA 2026-118" tells another invoice than F-701, though numbers have another form since. A month's year tells none. */
export function tellsBillBeside(text: string, number: string | null | undefined): boolean {
  const own = (number ?? "").replace(/\D/g, "");
  const told = billTold.exec(spelledAlike(text))?.[1]?.replace(" ", "") ?? "";
  const isYear = /^20\d\d$/.test(told);
  return told !== "" && own !== "" && !isYear && !own.includes(told) && !told.includes(own);
}
