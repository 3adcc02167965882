import { accounts } from "../core/accounts";
import { anyOf, type Reader } from "../core/database";
import { isReversed } from "../core/reversed";
import { advanceCategory, advanceLines } from "../pieces/amount-lines";
import type { Answer, Piece } from "../pieces/facts";
import type { Day } from "../records/days";
import { add, type Cents, noCents, subtract, toCents, toEuros } from "../records/money";

export interface Deposit {
  readonly id: string;
  readonly name: string;
  readonly amount: number;
}

/** How a deposit without a number is called. */
export const unnumbered = "Acompte";

/** In SQL: the deposit's name on papers and in questions. */
export const depositName = (piece: string) =>
  `concat_ws(' ', '${unnumbered}', ${piece}.metadata->>'invoice_number')`;

/** In SQL: what somebody said of the deposits that an invoice takes off, or of the one that a credit note gives back. */
const depositsTold = (piece: string) =>
  `coalesce(${piece}.metadata #> '{answers,advance_to_deduct}', ${piece}.metadata #> '{answers,deposit_credited}')`;

export const paidAhead: readonly string[] = [
  accounts.supplierAdvance,
  accounts.softwareAdvance,
  accounts.equipmentAdvance,
];

/** In cents: an invoice may round the VAT in its deposit otherwise. */
export const rounding = 2;

/** A piece that brought a deposit, or one that takes some off. */
interface Moving extends Deposit {
  readonly is_deposit: boolean;
  readonly number: string | null;
  readonly day: Day;
  /** On the accounts of deposits, without VAT; below zero for what takes off. */
  readonly net: number;
  readonly told: Answer | string | null;
  /** The lines that take deposits off, as printed. */
  readonly printed: readonly string[];
}

/** The deposits that somebody said an invoice takes off, or a credit note gives back. */
export function depositsIn(told: Answer | string | null | undefined): readonly string[] {
  // Former versions kept no ids.
  if (!told || typeof told === "string" || told.answer === "keep") return [];
  const { answer, about = [] } = told;
  return about.includes(answer) ? [answer] : about;
}

/** "12" isn't named by "Acompte du 12/03", nor "30" by "Acompte 30 %": so short a number has to be called one. */
export function isNamedIn(text: string, number: string): boolean {
  const place = text.indexOf(number);
  const around = `${text[place - 1] ?? " "}${text[place + number.length] ?? " "}`;
  if (place < 0 || /[\w/]/.test(around)) return false;
  return !/^\d{1,2}$/.test(number) || /(\bn[°o]|fact(ure)?)\.? ?$/i.test(text.slice(0, place));
}

function takesOff({ told, printed }: Moving, { id, number }: Moving): boolean {
  return (
    depositsIn(told).includes(id) ||
    (number !== null && printed.some((text) => isNamedIn(text, number)))
  );
}

interface Left {
  readonly deposit: Moving;
  readonly left: Cents;
}

/**
 * An invoice that names its deposits takes off these. Only of one that names none the sum tells, then the age: of
 * 1,000 in January and 500 in February, "Acompte −500" takes off that of February, and −700 that of January.
 */
function stillOpen(pieces: readonly Moving[]): readonly Left[] {
  const deposits = pieces.filter(({ is_deposit, net }) => is_deposit && net > 0);
  const invoices = pieces.filter(({ is_deposit }) => !is_deposit);
  let open = deposits.filter((one) => !invoices.some((invoice) => takesOff(invoice, one)));
  let rest = noCents;
  for (const invoice of invoices) {
    // Of whom somebody said which deposits he takes off, he takes off no other.
    const isNamed = depositsIn(invoice.told).length > 0;
    if (invoice.net >= 0 || isNamed || deposits.some((one) => takesOff(invoice, one))) continue;
    const same = open.find(({ net }) => toCents(net) === -toCents(invoice.net));
    if (same) open = open.filter((one) => one !== same);
    else rest = subtract(rest, toCents(invoice.net));
  }
  return open.flatMap((deposit) => {
    const net = toCents(deposit.net);
    const taken = Math.min(rest, net) as Cents;
    rest = subtract(rest, taken);
    return taken === net ? [] : { deposit, left: subtract(net, taken) };
  });
}

/** What moved deposits of a piece's third party, but for that piece. */
const movedBeside = (
  tx: Reader,
  { id, thirdPartyId }: Pick<Piece, "id" | "thirdPartyId">,
  isSale: boolean,
): Promise<readonly Moving[]> =>
  tx.all(
    `SELECT document.id, nature LIKE 'ACOMPTE_%' AS is_deposit, doc_date AS day, document.amount,
       ${depositName("document")} AS name,
       nullif(document.metadata->>'invoice_number', '') AS number, moved.net,
       ${depositsTold("document")} AS told,
       ARRAY(SELECT line->>'description' FROM jsonb_path_query(extract_json, '${advanceLines}') AS line
         WHERE line ? 'description') AS printed
     FROM document LEFT JOIN source_file file ON file.id = source_file_id
     CROSS JOIN LATERAL (
       SELECT coalesce(sum(credit - debit), 0) * CASE WHEN $3 THEN 1 ELSE -1 END AS net
       FROM journal_entry_header header JOIN journal_entry_line ON header_id = header.id
       WHERE source_doc_id = document.id AND account_code = ${anyOf("$2")} AND decision <> 'REJECTED'
         AND NOT ${isReversed("header.id")}) AS moved
     WHERE document.third_party_id = $1 AND document.id <> $4 AND counts(document)
       AND EXISTS (SELECT FROM document WHERE third_party_id = $1 AND nature LIKE 'ACOMPTE_%')
       AND (net <> 0 OR ${depositsTold("document")} IS NOT NULL)
     ORDER BY doc_date, document.id`,
    [thirdPartyId, isSale ? [accounts.clientAdvance] : paidAhead, isSale, id],
  );

/** What other invoices leave of each deposit of the invoice's third party, without VAT. */
export async function depositsLeft(tx: Reader, piece: Piece): Promise<ReadonlyMap<string, Cents>> {
  const isSale = piece.read.kind === "invoice" && piece.read.side === "sale";
  const open = stillOpen(await movedBeside(tx, piece, isSale));
  return new Map(open.map(({ deposit, left }) => [deposit.id, left]));
}

/** Deposits of the invoice's third party that no other invoice takes off. */
export async function openDeposits(
  tx: Reader,
  piece: Pick<Piece, "id" | "facts" | "thirdPartyId">,
): Promise<readonly Deposit[]> {
  const { facts, thirdPartyId } = piece;
  const { date } = facts;
  if (facts.kind !== "invoice" || facts.variant !== "invoice" || !thirdPartyId || !date) return [];
  if (facts.lines.some(({ category }) => category === advanceCategory)) return [];
  return stillOpen(await movedBeside(tx, piece, facts.side === "sale")).flatMap(
    ({ deposit, left }) => (deposit.day <= date && left === toCents(deposit.net) ? deposit : []),
  );
}

/** Whether an invoice takes this deposit off already, by its paper or by what somebody said, or a credit note gave it back. */
export async function isTakenOff(tx: Reader, piece: Piece): Promise<boolean> {
  const { id, read } = piece;
  if (read.kind !== "invoice" || !read.date) return false;
  const own: Moving = {
    id,
    name: unnumbered,
    amount: 0,
    is_deposit: true,
    number: read.number ?? null,
    day: read.date,
    net: toEuros(add(...read.lines.map(({ net }) => net))),
    told: null,
    printed: [],
  };
  const others = await movedBeside(tx, piece, read.side === "sale");
  const pieces = [...others, own].toSorted((one, other) => (one.day < other.day ? -1 : 1));
  return !stillOpen(pieces).some(({ deposit, left }) => deposit === own && left > rounding);
}
