import type { InvoiceFacts } from "../pieces/facts";
import { isOfMoney, isOfPlatform, isOfService, services, signsOf } from "../records/bank-texts";
import { addDays, addMonths, type Day, dayOf, endOfMonth, startOfMonth } from "../records/days";
import { noCents } from "../records/money";
import { monthNames } from "../records/months";
import { plainName, plainWords } from "../records/names";
import { longestName, type SourceKind } from "../records/sales-sources";

/** What a paper that adds up sales tells of where it comes from. */
export interface ReadSource {
  readonly kind: SourceKind;
  /** As it was read; of others its kind and its papers tell them apart. */
  readonly name: string;
  /** What tells it from others of its kind, in words that most of its papers share. */
  readonly words: readonly string[];
  readonly from: Day | undefined;
  readonly until: Day | undefined;
}

/** Of passers-by: whose customers they are tells one till from another. */
const ofAnybody = /^client(s|ele|e)?\b|\b(de|du|des|d|la|le|les|l|passage|divers|comptoir)\b/g;

/** Each paper tells kind, name and days where it was read since the books ask for them. Words are for all others. */
export function readSource(facts: InvoiceFacts): ReadSource {
  const { source, receiver, number, label } = facts;
  const printed = [receiver?.name, number, label].join(" ");
  const text = plainWords(printed);
  const kind = source.kind ?? kindOf(facts, text);
  const party = plainWords(receiver?.name ?? "").replace(ofAnybody, " ");
  const name =
    source.name?.slice(0, longestName) ??
    (kind === "till" ? "" : (printed.match(service)?.[0] ?? ""));
  const telling = name ? plainWords(name) : kind === "till" ? party : signsOf(text).join(" ");
  const shop = facts.sender?.name && plainName(facts.sender.name);
  const words = wordsThatTell(shop ? telling.replace(shop, " ") : telling);
  return { kind, name, words, ...daysOf(facts, text) };
}

/** Of a name. "Z de caisse" has none: so is called any till's paper. */
export const wordsThatTell = (name: string): readonly string[] =>
  (plainWords(name).match(/[a-z]+|[1-9]\d*/g) ?? []).filter(
    (word) => !common.test(word) && !isOfMoney(word),
  );

/** "Relevé de paiements" names nobody. */
const service = new RegExp(`(?!\\b(payouts?|payments?|paiements)\\b)${services.source}`, "i");

/** What papers and names of many say. */
const common =
  /^(par|du|des?|la|exports?|transactions?|ligne|tpe|terminal|lecteur|caisse|cartes?|cb|prelevements?|boutique|web|site|details?|z|tickets?|enregistreuse|principale?|magasin|logiciel|point|numero|no?)$/;

const kinds: readonly (readonly [SourceKind, RegExp])[] = [
  ["receipts", /\b(journal|liste) (mensuelle? )?(des )?(encaissements|recettes)\b/],
  ["till", /\b(z\d*|caisse|cloture|recettes?)\b/],
  ["shop", /\b((boutique|vente|commande)s? (en ligne|web)|site|e-?shop|shopify)\b/],
  ["debits", /\bprelevements?\b/],
];

function kindOf(facts: InvoiceFacts, text: string): SourceKind {
  const told = kinds.find(([, words]) => words.test(text));
  if (told) return told[0];
  // Only who counts a till knows of cash, cheques and vouchers. A reader into which they are typed is one.
  if (tellsOtherMeans(facts)) return "till";
  if (isOfPlatform(text)) return "platform";
  // Who pays out a shop on the net may have a terminal at its desk too.
  if (/\b(lecteur|terminal|tpe)\b/.test(text)) return "cards";
  if (/\b(en ligne|exports?|web|stripe|mollie|payplug|paypal|adyen)\b/.test(text)) return "online";
  if (isOfService(text) || /\b(cartes?|cb|paiements?)\b/.test(text)) {
    return "cards";
  }
  return /\b(releves?|rapports?|recap\w*)\b/.test(text) ? "platform" : "till";
}

const tellsOtherMeans = ({
  settlementChannel,
  paidInCash = noCents,
  paidOtherwise,
  total = noCents,
}: InvoiceFacts) =>
  settlementChannel === "company_cash_530" ||
  paidInCash > 0 ||
  (paidOtherwise > 0 && paidOtherwise < total);

/** "du 1/03 au 31/03/2026" */
const span = /\bdu (\d{1,2})[/.](\d{1,2})(?:[/.](\d{2,4}))? au (\d{1,2})[/.](\d{1,2})\b/;
const months = monthNames.map(plainWords);
/** "mars 2026", "03/2026", but no day of it */
const month = new RegExp(`\\b(${months.join("|")})\\b|(?<![\\d/])(0[1-9]|1[0-2])/20\\d\\d\\b`);

/** A slip in the year would have it tell of no day of its own, or of years of sales. */
function toldDays({ date, source }: InvoiceFacts): Partial<Pick<ReadSource, "from" | "until">> {
  const { from, until = date } = source;
  if (!date || !until) return source;
  const isNear = until >= addMonths(date, -3) && until <= addMonths(date, 1);
  const isSpan = from !== undefined && from <= until && from > addMonths(until, -13);
  return isNear ? { from: isSpan ? from : undefined, until: source.until } : {};
}

/** Statements of a month are often written in the first days of the next one. */
function daysOf(facts: InvoiceFacts, text: string): Pick<ReadSource, "from" | "until"> {
  const { date } = facts;
  const given = toldDays(facts);
  if (!date || given.from || given.until) return { from: given.from, until: given.until ?? date };
  const year = Number(date.slice(0, 4));
  const before = (day: number, ofMonth: number) => {
    const found = dayOf(year, ofMonth, day);
    return found <= addMonths(date, 1) ? found : dayOf(year - 1, ofMonth, day);
  };
  const [, fromDay, fromMonth, , toDay, toMonth] = span.exec(text)?.map(Number) ?? [];
  if (fromDay && fromMonth && toDay && toMonth) {
    return { from: before(fromDay, fromMonth), until: before(toDay, toMonth) };
  }
  const [, name, number] = month.exec(text) ?? [];
  const told = name ? months.indexOf(name) + 1 : Number(number);
  const end = told ? endOfMonth(before(1, told)) : date;
  const isOfLast = end < date && end >= addDays(startOfMonth(date), -1);
  const until = isOfLast ? end : date;
  return { from: ofMonth.test(text) ? startOfMonth(until) : undefined, until };
}

/** "Rapport mensuel": it may repeat what its service told before. */
const ofMonth = /\b(mois|mensuel(le)?s?)\b/;
