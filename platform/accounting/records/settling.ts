import { type Day, daysBetween } from "./days";
import { abs, type Cents, negate, toCents } from "./money";
import { plainName, plainWords } from "./names";

/** What payments go by in a piece. */
export interface Payable {
  /** Side of the money that settles what is open: above zero for what comes in, 0 where any does. */
  readonly sign: number;
  readonly open: number;
  /** What was paid of it, and may come back. */
  readonly paid: number;
}

/** Money the other way gives back what was paid: with nothing paid, it belongs to something else. */
export function effectOf(
  { sign, paid }: Pick<Payable, "sign" | "paid">,
  moved: number,
): "payment" | "refund" | undefined {
  if (sign * moved >= 0) return "payment";
  return paid > 0 ? "refund" : undefined;
}

/** "Clients de passage", "Clientèle du marché", in any case. */
export const tillNames = "^\\s*client(s|[eè]le)?(?!\\p{L})";
const tillName = new RegExp(tillNames, "iu");

/** "Clients de passage", "Clients du restaurant": who paid at the till is nobody's debtor. */
export const isOfTill = (party: string | null | undefined) => tillName.test(party ?? "");

interface Priced extends Pick<Payable, "sign"> {
  readonly date: Day | null;
  readonly due: Day | null;
  readonly party: string | null | undefined;
}

/** A customer pays when it is told. What was bought, or sold at the till, was mostly paid at once. */
export const isPaidAtOnce = ({ sign, date, due, party }: Priced) =>
  sign < 0 || (date !== null && due !== null && due <= date) || isOfTill(party);

interface Fit {
  readonly piece: Payable & { readonly date: Day | null };
  readonly movement: { readonly amount: number; readonly date: Day | null };
}

/**
 * Payments before refunds, then what comes nearest to the amount, then to the day. Each is looked at once:
 * large books offer thousands.
 */
export function sortedByFit<One>(all: readonly One[], fitOf: (one: One) => Fit): One[] {
  return all
    .map((one) => ({ one, ranks: ranksOf(fitOf(one)) }))
    .sort(({ ranks: first }, { ranks: second }) => {
      const index = first.findIndex((rank, place) => rank !== second[place]);
      return (first[index] ?? 0) - (second[index] ?? 0);
    })
    .map(({ one }) => one);
}

function ranksOf({ piece, movement }: Fit): readonly number[] {
  const isPayment = effectOf(piece, movement.amount) === "payment";
  const expected = isPayment ? piece.open : piece.paid;
  const isKnown = piece.date && movement.date;
  return [
    isPayment ? 0 : 1,
    // What is paid already is rarely paid twice.
    expected > 0 ? 0 : 1,
    Math.abs(toCents(Math.abs(movement.amount)) - toCents(expected)),
    isKnown ? Math.abs(daysBetween(piece.date, movement.date)) : Number.MAX_SAFE_INTEGER,
  ];
}

/** Whether as much was paid before, once or more: the next instalment of a piece. Cents may not divide. */
export function isRepeated(amount: Cents, paid: Cents): boolean {
  const times = Math.round(paid / Math.abs(amount));
  return times > 0 && Math.abs(paid - times * Math.abs(amount)) <= times;
}

/** A part of a movement. */
export interface Part {
  readonly amount: Cents;
  /** Its piece asks for money of the other side. */
  readonly isAgainst: boolean;
  /** Tells where money went, unlike a fee or a rounding. */
  readonly isPurpose: boolean;
}

/** A fee is a cost, whichever sign it is told with: it was taken off money that came in, and added to what went out. */
export const feeOn = (moved: number, fee: Cents): Cents =>
  moved > 0 ? negate(abs(fee)) : abs(fee);

/** What runs against a movement is taken off the rest, as a credit note is; alone, it is a refund. */
export const isTakenOff = (part: Part, parts: readonly Part[]) =>
  part.isAgainst && parts.some(({ isAgainst, isPurpose }) => isPurpose && !isAgainst);

export const sumOfParts = (parts: readonly Part[]) =>
  parts.reduce(
    (sum, part) => sum + (isTakenOff(part, parts) ? negate(part.amount) : part.amount),
    0,
  ) as Cents;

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
  const all = signsOf(letters);
  const told = plainName(text);
  const said = ` ${told} | ${withoutSmallWords(told)} `;
  const names = new Map<string, boolean>();
  const isSaid = (word: string) => said.includes(` ${word} `);
  const own = company ? tellingWords(company) : [];
  const ownWords = new Set(own.every(isSaid) ? own : []);
  const saysNumber = (number: string) => {
    const signs = signsOf(plainWords(number));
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
  return told.length > 0 && told.every((one) => signsOf(one) !== runs.join(""));
}

const signsOf = (letters: string) => letters.replace(/[^a-z0-9]/g, "");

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
