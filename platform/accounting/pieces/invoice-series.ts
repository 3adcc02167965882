import type { Reader } from "../core/database";
import { Refusal } from "../core/refusal";
import { type Day, formatDay } from "../records/days";
import { neededInSeries, numbersGiven, whyNeeded } from "../records/invoice-numbers";

/** Place of an invoice in its series. */
export interface Sequence {
  readonly prefix: string;
  readonly year: string;
  readonly number: number;
  /** As the number before it was written, by whichever program; 4 where nothing is told. */
  readonly digits?: number;
}

interface Numbered {
  readonly id: string;
  readonly number: number;
  readonly digits: number;
  readonly day: Day;
}

export function invoiceNumber({ prefix, year, number, digits = 4 }: Sequence): string {
  return [prefix, year, String(number).padStart(digits, "0")].filter(Boolean).join("-");
}

/**
 * "F2026-" of somebody who has an F2026-031 already: the year follows by itself. One alone, also that of an invoice
 * which is made anew, begins numbers that have nothing before it.
 */
function beginningOf(prefix: string, year: string): string {
  return prefix.replace(/[_-]+$/, "").replace(new RegExp(`^20\\d\\d$|[_-]*${year}$`), "");
}

/** The next number of the series that a day belongs to. */
export async function nextInSeries(tx: Reader, given: string, date: Day): Promise<Sequence> {
  const year = date.slice(0, 4);
  const prefix = beginningOf(given, year);
  const series = await loadSeries(tx, { prefix, year });
  const { number, digits } = series.at(-1) ?? { number: 0, digits: 4 };
  const next = { prefix, year, number: number + 1, ...(digits !== 4 && { digits }) };
  refuseDisorder(series, next, date, " Prenez cette date au plus tôt, ou un autre préfixe.");
  return next;
}

export const cameAsFile = () =>
  new Refusal(
    "Cette facture vient d’un fichier\u00a0: ouvrez la pièce pour corriger ses informations.",
  );

/** The number of an invoice that the company wrote, which it keeps on another day too. */
export async function keptInSeries(
  tx: Reader,
  id: string,
  date: Day,
  prefix: string | undefined,
): Promise<Sequence> {
  const own = await storedSequence(tx, id);
  if (!own) throw cameAsFile();
  if (prefix && ![prefix, beginningOf(prefix, own.year)].includes(own.prefix)) {
    throw new Refusal(
      `La facture ${invoiceNumber(own)} garde son numéro. Pour un autre préfixe, supprimez-la et refaites-la.`,
    );
  }
  if (!date.startsWith(own.year)) {
    throw new Refusal(`La facture ${invoiceNumber(own)} doit garder une date de ${own.year}.`);
  }
  const series = await loadSeries(tx, own);
  // One that keeps its day stands as it was written, whatever came into the books since.
  const isMoved = series.some((one) => one.id === id && one.day !== date);
  if (isMoved) refuseDisorder(series, own, date);
  return own;
}

/** The law wants invoices numbered in the order of their dates. */
function refuseDisorder(series: readonly Numbered[], own: Sequence, date: Day, way = ""): void {
  const before = series.findLast(({ number }) => number < own.number);
  const after = series.find(({ number }) => number > own.number);
  const order = "Les factures se numérotent dans l’ordre de leurs dates\u00a0:";
  if (before && date < before.day) {
    throw new Refusal(`${order} la précédente est du ${formatDay(before.day)}.${way}`);
  }
  if (after && date > after.day) {
    throw new Refusal(`${order} la suivante est du ${formatDay(after.day)}.`);
  }
}

export async function refuseGap(tx: Reader, id: string): Promise<void> {
  const own = await storedSequence(tx, id);
  if (!own || !(await tx.first(neededInSeries("$1"), [id]))) return;
  const { error, suggested_alternative } = whyNeeded(`La facture ${invoiceNumber(own)}`);
  throw new Refusal(error, { suggested_alternative });
}

/** An invoice that comes back may find its number given to another one. */
export async function refuseTaken(tx: Reader, id: string): Promise<void> {
  const own = await storedSequence(tx, id);
  if (!own) return;
  const series = await loadSeries(tx, own);
  if (series.every((one) => one.id === id || one.number !== own.number)) return;
  throw new Refusal(`Une autre facture a reçu le numéro ${invoiceNumber(own)} depuis.`);
}

export async function isNumberGiven(tx: Reader, sequence: Sequence): Promise<boolean> {
  return (await loadSeries(tx, sequence)).some(({ number }) => number === sequence.number);
}

async function storedSequence(tx: Reader, id: string): Promise<Sequence | null> {
  const piece = await tx.first<{ sequence: Sequence | null }>(
    "SELECT metadata->'sequence' AS sequence FROM document WHERE id = $1",
    [id],
  );
  return piece?.sequence ?? null;
}

/** Every number that was given, the lowest first. */
function loadSeries(tx: Reader, { prefix, year }: Omit<Sequence, "number">): Promise<Numbered[]> {
  const given = numbersGiven("$1::text", "$2::text");
  return tx.all(`SELECT id, number, day, digits FROM (${given}) AS numbered ORDER BY number`, [
    prefix,
    year,
  ]);
}
