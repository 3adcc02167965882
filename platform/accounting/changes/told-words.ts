import { monthNames } from "../records/months";
import { withoutAccents } from "../records/names";

/** Say nothing by themselves, in whatever order; "FA" begins the numbers of invoices. */
const joints = new Set([
  ..."a au aux avec ce d dans de des du en et fa l la le les n ou par pour s sans sur un une".split(
    " ",
  ),
  // What any work is called, and how companies are made.
  ..."forfait heure heures jour jours prestation prestations service services travail travaux".split(
    " ",
  ),
  ..."eurl sa sarl sas sasu sci snc".split(" "),
  // One writes "8 bd Foch", the other "8 boulevard Foch".
  ..."av ave avenue bd bld boulevard ch chemin pl place r rte route rue".split(" "),
  ...monthNames.map(withoutAccents),
]);

const date = "\\d{1,2}[/.]\\d{1,2}[/.]20\\d\\d";
const dates = new RegExp(`^(\\d{1,2}/\\d{1,2}[ -]+)?${date}([ -]+${date})*$`);
/** Shorter ones reach and pay nobody: they count, measure and order. */
const longNumber = 8;

/** Of a site or a mailbox: one word, or "payer-facture.de" would be told by who has a "facture" to pay. */
const address = /[\p{L}\p{N}_-]+(?:[.@][\p{L}\p{N}_-]+)*[.@]\p{L}[\p{L}\p{N}_-]+/gu;

/** What a text tells, whatever its signs, accents, days and quantities are. */
export function wordsOf(text: string): readonly string[] {
  const plain = withoutAccents(text.normalize("NFKC")).toLowerCase();
  const words = plain.replace(address, " ").match(/\p{L}+/gu) ?? [];
  const numbers = (plain.match(/\p{N}[^\p{L}]*/gu) ?? [])
    .map((number) => number.replace(/[^\p{N}]+$/u, ""))
    .filter((number) => !dates.test(number))
    .map((number) => number.replace(/[^\p{N}]/gu, ""));
  return [
    ...(plain.match(address) ?? []),
    ...words.filter((word) => !joints.has(word)),
    ...numbers.filter(({ length }) => length >= longNumber),
  ];
}

/** People leave out endings and slip in long words: those that begin alike are the same. */
const start = (word: string) => (/^\p{N}|[.@]/u.test(word) ? word : word.slice(0, 4));

/** Whether somebody who said all this, each thing on its own line, has asked for the text. */
export function isTold(text: string, said: string): boolean {
  // A postal code and the SIREN below it are two numbers.
  const told = said.split("\n").flatMap(wordsOf);
  const known = new Set(told.map(start));
  // Those on one line may have been read as one: "SIREN 123456789, 3 quai Nord".
  const isWithin = (word: string) =>
    /^\p{N}+$/u.test(word) && told.some((one) => one.includes(word));
  const isKnown = (word: string) => known.has(start(word)) || isWithin(word);
  return wordsOf(text).every(isKnown) && isPaidAsTold(text, said);
}

const paying = /^(pay(?!s)|paie|regl(?!is)|vire|cheq|verse|acquit)/;
const inOrder = (text: string) => ` ${wordsOf(text).map(start).join(" ")} `;

/**
 * Who asked for a "facture", "payable par virement", has all words for "payable par virement à Factoris". So what
 * speaks of paying has to follow his words as they stand.
 */
function isPaidAsTold(text: string, said: string): boolean {
  const told = said.split("\n").map(inOrder);
  return text
    .split(/[.;!?](?=\s|$)/)
    .filter((sentence) => wordsOf(sentence).some((word) => paying.test(word)))
    .every((sentence) => told.some((line) => line.includes(inOrder(sentence))));
}

/** "La librairie" is the Librairie du Port: one word more sends nobody's money elsewhere. */
export function isNamed(name: string, said: string): boolean {
  const words = wordsOf(name);
  const told = new Set(said.split("\n").flatMap(wordsOf).map(start));
  const others = words.filter((word) => !told.has(start(word)));
  return (
    others.length === 1 &&
    words.length > 1 &&
    words.every((word) => /^\p{L}+$/u.test(word) && !paying.test(word))
  );
}

const paid = /^(encaiss|recu|touche|sold|espece|liquide|carte|cb$|comptant)/;

/** Whoever says that a customer has paid does so in many ways. */
export const speaksOfPaying = (said: string) =>
  wordsOf(said).some((word) => paying.test(word) || paid.test(word));
