import type { Reader, Transaction } from "../core/database";
import { advanceCategory, lineData } from "../pieces/amount-lines";
import { answerSql, remember, subjectOf } from "../pieces/answers";
import { choices, type Raised, raise } from "../pieces/blocking";
import type { Data, Piece } from "../pieces/facts";
import { loadPieces } from "../pieces/load";
import { readPrinted } from "../pieces/read-facts";
import { formatAmount, negate, toEuros } from "../records/money";
import { type Deposit, depositName } from "./open";

/** In SQL: a credit note takes this deposit back, as somebody said. */
const isCredited = (deposit: string, but = "''") => `EXISTS (
  SELECT 1 FROM document note WHERE note.third_party_id = ${deposit}.third_party_id
    AND ${answerSql("note", "deposit_credited")} = ${deposit}.id AND note.id <> ${but} AND counts(note))`;

/** Those of these deposits that an invoice can still take off. */
export async function notCredited(tx: Reader, deposits: readonly string[]): Promise<string[]> {
  const left = await tx.all<{ id: string }>(
    `SELECT id FROM document WHERE id = ANY ($1) AND NOT ${isCredited("document")}`,
    [deposits],
  );
  return left.map(({ id }) => id);
}

/** The deposits that a credit note may take back: as a whole, before an invoice that bills everything. */
async function returnable(
  tx: Reader,
  { id, read, thirdPartyId }: Piece,
): Promise<readonly Deposit[]> {
  if (read.kind !== "invoice" || read.variant !== "credit_note" || !read.total) return [];
  return tx.all(
    `SELECT id, ${depositName("deposit")} AS name, amount FROM document deposit
     WHERE third_party_id = $1 AND nature = $2 AND amount = $3 AND doc_date <= $4
       AND counts(deposit) AND NOT ${isCredited("deposit", "$5")}
     ORDER BY doc_date DESC, id`,
    [
      thirdPartyId,
      read.side === "sale" ? "ACOMPTE_CLIENT" : "ACOMPTE_FOURNISSEUR",
      toEuros(read.total),
      read.date,
      id,
    ],
  );
}

/**
 * Taken for one on the work itself, it would make that cheaper, and the deposit would stand open for good. An approved
 * one asks too: its deposit may come later, or be taken back.
 */
export async function creditedDepositQuestions(tx: Reader, piece: Piece): Promise<Raised[]> {
  const { read, answers } = piece;
  const deposits = await returnable(tx, piece);
  const told = answers.deposit_credited?.answer;
  if (!told && piece.stage === "done" && saysSo(piece)) return [];
  const isGone = told !== undefined && told !== "keep" && !deposits.some(({ id }) => id === told);
  if (read.kind !== "invoice" || !read.total || (deposits.length === 0 && !isGone)) return [];
  const which = deposits.length > 1 ? "un des acomptes" : "l’acompte";
  const amount = formatAmount(read.total);
  return [
    raise(
      "deposit_credited",
      isGone
        ? `L’acompte de ${amount} que reprend cet avoir n’est plus dans les comptes. Sur quoi porte-t-il\u00a0?`
        : `Cet avoir reprend-il ${which} de ${amount}\u00a0?`,
      {
        about: [...deposits.map(({ id }) => id), ...(isGone ? [`gone: ${told}`] : [])],
        ...choices(
          ...deposits.map(({ id, name }) => ({
            value: id,
            label: `${isGone ? "Sur" : "Oui,"} «\u00a0${name}\u00a0»`,
          })),
          { value: "keep", label: isGone ? "Sur autre chose" : "Non, il porte sur autre chose" },
        ),
      },
    ),
  ];
}

/** Whether the paper says by itself that it gives a deposit back. */
const saysSo = ({ read }: Piece) =>
  read.kind === "invoice" && read.lines.every(({ category }) => category === advanceCategory);

/** Where the paper itself says that it gives a deposit back, the only one of its price is meant. Tells whether it is. */
export async function nameCreditedDeposit(tx: Transaction, piece: Piece): Promise<boolean> {
  const { id, read, answers } = piece;
  if (!saysSo(piece) || answers.deposit_credited) return false;
  const [only, ...others] = await returnable(tx, piece);
  if (!only || others.length > 0) return false;
  const about = [...subjectOf("deposit_credited", read), only.id];
  const data = await takingBack(tx, id, only.id);
  await remember(tx, id, "deposit_credited", { answer: only.id, about, data });
  return true;
}

/** The data of a credit note that takes a deposit back: it goes where that one stands. */
export async function takingBack(tx: Reader, id: string, deposit: string): Promise<Data> {
  const pieces = await loadPieces(tx, [id, deposit]);
  const note = pieces.find((piece) => piece.id === id);
  const taken = pieces.find((piece) => piece.id === deposit)?.facts;
  // With the sign that it prints.
  const printed = note?.data && readPrinted(note.nature, note.data);
  if (taken?.kind !== "invoice" || printed?.kind !== "invoice") return {};
  const isBelowZero = Number(Object(note?.data?.montants).ttc) < 0;
  return {
    lignes_economiques: printed.lines.map((line) =>
      lineData({
        ...line,
        net: isBelowZero ? negate(line.net) : line.net,
        category: advanceCategory,
        ordered: taken.lines[0]?.category,
      }),
    ),
  };
}
