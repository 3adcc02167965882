import { isDeepStrictEqual } from "node:util";
import { accounts } from "../core/accounts";
import { asStored, type Reader, type Transaction } from "../core/database";
import { type Row, type RowChange, rowOf } from "../core/recorded";
import { type Changed, endsOrReturns, inWork, type TiesOf } from "../core/ties";
import { advanceCategory, convert, lineData } from "../pieces/amount-lines";
import { answeredAbout, remember } from "../pieces/answers";
import { choices, type Raised, raise } from "../pieces/blocking";
import type { Data, InvoiceFacts, Piece } from "../pieces/facts";
import { loadPieces } from "../pieces/load";
import { readPrinted } from "../pieces/read-facts";
import type { Nature } from "../records/labels";
import { formatAmount, negate, noCents, subtract, toCents, total } from "../records/money";
import { isOfTill } from "../records/settling";
import { isEnded } from "../records/stages";
import { notCredited } from "./credited";
import { type Deposit, depositsIn, openDeposits, paidAhead, unnumbered } from "./open";
import { wholeData } from "./taken-off";

const sumOf = (advances: readonly Deposit[]) => total(advances.map(({ amount }) => amount));

/** Of an invoice that the company writes itself; it has to leave something to pay, and name each deposit. */
function canPrint({ read, data }: Piece, advances: readonly Deposit[]): boolean {
  const invoiced = (read.kind === "invoice" && read.total) || noCents;
  return (
    data?.facture !== undefined &&
    sumOf(advances) < invoiced &&
    advances.every(({ name }) => name !== unnumbered)
  );
}

/** The deposits that the paper of an own invoice can still take off. */
export async function depositsToPrint(tx: Reader, piece: Piece): Promise<readonly Deposit[]> {
  const open = await openDeposits(tx, { ...piece, facts: piece.read });
  return canPrint(piece, open) ? open : [];
}

/** A final invoice that doesn't say what became of a deposit would tax it a second time. */
export async function advanceQuestions(
  tx: Reader,
  piece: Piece,
  isTotalPaid: () => Promise<boolean>,
): Promise<Raised[]> {
  const { read: facts } = piece;
  // What a till counts was paid there and then.
  if (facts.kind === "invoice" && isOfTill(facts.receiver?.name)) return [];
  const open = await openDeposits(tx, { ...piece, facts });
  const invoiced = facts.kind === "invoice" ? facts.total : undefined;
  if (open.length === 0 || invoiced === undefined) return [];
  const sum = sumOf(open);
  const left = formatAmount(subtract(invoiced, sum));
  const isPrinted = canPrint(piece, open);
  const several = open.length > 1;
  const deducted = {
    value: "deducted",
    label: `Oui, et le total de ${formatAmount(invoiced)} en tient compte`,
  };
  // Nobody pays a deposit twice: a total that was paid as it stands is what the deposits left.
  const isLikely = await isTotalPaid();
  return [
    raise(
      "advance_to_deduct",
      several
        ? `Des acomptes de ${formatAmount(sum)} au total sont-ils déduits de cette facture\u00a0?`
        : `Un acompte de ${formatAmount(sum)} est-il déduit de cette facture\u00a0?`,
      {
        about: open.map(({ id }) => id),
        details: {
          display: open.map(({ name, amount }) => ({
            label: name,
            value: formatAmount(toCents(amount)),
          })),
        },
        ...choices(
          ...(isLikely ? [deducted] : []),
          {
            value: "deduct",
            label: isPrinted
              ? `Oui, l’ajouter à la facture\u00a0: il restera ${left} à payer`
              : `Oui, il reste ${left} à payer`,
          },
          ...(several
            ? open.map(({ id, name }) => ({ value: id, label: `Seulement «\u00a0${name}\u00a0»` }))
            : []),
          // What its customer has is not written anew.
          ...(isPrinted
            ? [
                {
                  value: "sent",
                  label: `Oui, mais elle est déjà envoyée\u00a0: il reste ${left} à payer`,
                },
              ]
            : []),
          ...(isLikely ? [] : [deducted]),
          { value: "keep", label: "Non" },
        ),
      },
    ),
  ];
}

/** The lines of an invoice that takes off what somebody said, as its deposits are now. */
export async function lessDeposits(tx: Reader, piece: Piece): Promise<Data | undefined> {
  const { nature, facts, thirdPartyId, answers } = piece;
  const told = answers.advance_to_deduct;
  if (!told?.about || told.answer === "keep" || facts.kind !== "invoice") return undefined;
  const deposits = (await loadPieces(tx, await notCredited(tx, depositsIn(told)))).filter(
    (one) =>
      one.facts.kind === "invoice" &&
      one.facts.variant === "advance" &&
      one.thirdPartyId === thirdPartyId &&
      !isEnded(one.stage),
  );
  if (deposits.length === 0) return {};
  const own = await wholeData(tx, piece);
  return asStored(withDeposits(nature, own, facts, deposits, told.answer === "deducted"));
}

/**
 * What somebody said that an invoice takes off follows its deposits, and the invoice's own amounts, until it is
 * approved. Tells whether something changed.
 */
export async function followDeposits(tx: Transaction, piece: Piece): Promise<boolean> {
  const told = piece.answers.advance_to_deduct;
  const data = await lessDeposits(tx, piece);
  if (!told || !data || isDeepStrictEqual(data, told.data ?? {})) return false;
  await remember(tx, piece.id, "advance_to_deduct", { ...told, data });
  return true;
}

/** The lines of an invoice with those that take its deposits off. */
function withDeposits(
  nature: Nature,
  data: Data,
  { category, foreign }: InvoiceFacts,
  deposits: readonly Piece[],
  isDeducted: boolean,
): Data {
  // Books are in euros, the invoice's data in its own currency.
  const rate = foreign?.rate ?? 1;
  const taken = deposits
    .flatMap(({ facts }) => (facts.kind === "invoice" ? facts.lines : []))
    .map((line) => ({ ...line, net: convert(line.net, 1 / rate) }));
  const printed = readPrinted(nature, data);
  const lines = printed.kind === "invoice" ? printed.lines : [];
  const own = Array.isArray(data.lignes_economiques) ? data.lignes_economiques : [];
  return {
    lignes_economiques: [
      // A total after deduction hides what was sold for the deposit.
      ...(isDeducted
        ? [...lines, ...taken.map((line) => ({ ...line, category }))].map(lineData)
        : own),
      ...taken.map(({ description = "Acompte", net, category: ordered, ...line }) =>
        lineData({ ...line, description, net: negate(net), category: advanceCategory, ordered }),
      ),
    ],
  };
}

/**
 * What is left of a deposit is told by the entries, which are written after all pieces were examined. One that a till
 * turns out to count has none left, and may have been examined after its invoice.
 */
export function changesAdvance(change: RowChange): boolean {
  const row = rowOf(change);
  return change.table === "document"
    ? String(row.nature).startsWith("ACOMPTE_") && endsOrReturns(change)
    : change.table === "journal_entry_line" &&
        [...paidAhead, accounts.clientAdvance].includes(String(row.account_code));
}

const answerIn = ({ metadata }: Row) =>
  JSON.stringify(Object(Object(metadata).answers).advance_to_deduct);

/** Not with each change: a party may have hundreds of invoices that wait. */
function frees(change: RowChange): boolean {
  return (
    change.table === "document" &&
    change.op !== "insert" &&
    String(change.before.nature).startsWith("FACTURE_") &&
    (change.op === "delete" ||
      isEnded(change.before.stage) !== isEnded(change.after.stage) ||
      answerIn(change.before) !== answerIn(change.after))
  );
}

/** The deposits that changed, and those that a credit note gives back, or no longer does. */
const depositsOf = (changed: Changed) =>
  changed
    .in("document")
    .rows.flatMap(({ id, nature, metadata }) =>
      String(nature).startsWith("ACOMPTE_")
        ? id
        : (Object(Object(metadata).answers).deposit_credited?.answer ?? []),
    );

export const advanceTies: TiesOf = (changed) => [
  // Also one that was approved takes it off.
  [
    [...depositsOf(changed), ...changed.in("source_file").ids],
    `SELECT invoice.id FROM document invoice
     WHERE nature LIKE 'FACTURE_%' AND metadata->'answers' ? 'advance_to_deduct'
       AND metadata #> '{answers,advance_to_deduct,about}'
         ?| ($::text[] || ARRAY(SELECT id FROM document WHERE source_file_id = ANY ($)))`,
  ],
  // A deposit may be taken off the invoices that wait.
  [
    changed
      .in("document")
      .rows.flatMap(({ nature, third_party_id }) =>
        String(nature).startsWith("ACOMPTE_") ? (third_party_id ?? []) : [],
      ),
    `SELECT id FROM document WHERE ${inWork} AND nature ~ '^(FACTURE|AVOIR)_'
       AND third_party_id = ANY ($)`,
  ],
  [
    depositsOf(changed),
    `SELECT note.id FROM document note JOIN document deposit USING (third_party_id)
     WHERE deposit.id = ANY ($) AND note.stage = 'done' AND note.nature LIKE 'AVOIR_%'`,
  ],
  // One that an invoice no longer takes off has to come off another one, and the other way round.
  [
    changed.where(frees).values("third_party_id"),
    `SELECT id FROM document WHERE ${inWork} AND nature ~ '^(FACTURE|ACOMPTE)_'
       AND third_party_id = ANY ($) AND EXISTS (SELECT 1 FROM document deposit
         WHERE nature LIKE 'ACOMPTE_%' AND deposit.third_party_id = document.third_party_id)`,
  ],
  [
    changed.where(changesAdvance).values("header_id"),
    `SELECT document.id FROM journal_entry_header header
     JOIN document booked ON booked.id = source_doc_id
     JOIN document ON document.third_party_id = booked.third_party_id
     WHERE header.id = ANY ($) AND document.nature LIKE 'FACTURE_%' AND (${inWork}
       -- One that a till counts stays for its deposit.
       OR document.stage = 'rejected' AND document.metadata->'answers' ? 'invoices_counted')`,
  ],
  // One that turned out to be somebody else's is still taken off here.
  [
    changed.where(changesAdvance).values("header_id"),
    answeredAbout("ARRAY(SELECT source_doc_id FROM journal_entry_header WHERE id = ANY ($))"),
  ],
];
