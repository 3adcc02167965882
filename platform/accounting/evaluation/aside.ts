import type { Reader, Transaction } from "../core/database";
import { advanceQuestions } from "../deposits/advances";
import type { CompanyFacts } from "../pieces/company-facts";
import type { Answer, AnswerCode, Piece } from "../pieces/facts";
import { loadPiecesOf } from "../pieces/load";
import { isStillCounted } from "../takings/billed-payouts";
import { type Counted, findCounted } from "../takings/counted-by-source";
import { isPaidThere } from "../takings/customer-payments";
import { findFiled } from "../takings/filed-invoices";
import { takeOffSentBack } from "../takings/rest-of-sales";
import { findToldTwice } from "../takings/told-twice";
import { billOf } from "./deliveries";
import { staysForDeposit } from "./deposit-alone";
import { doubts } from "./doubts";
import type { Aside } from "./put-aside";
import { isOriented } from "./questions";
import { isStillTwin } from "./surroundings";
import { invoiceOf } from "./twins";
import { unanswered } from "./unanswered";

/** An entry that was approved is taken back for the bill that it expected. */
export const isAside = ({ stage, asideFor }: Piece): boolean =>
  asideFor !== undefined &&
  (stage === "rejected" || (stage === "reversed" && asideFor === "bill_expected"));

/**
 * What a piece is aside for, or has to be; nothing where it counts. The same is asked before it is put aside and as
 * long as it is, or it would come back by itself, or go to and fro.
 */
export async function findAside(
  tx: Transaction,
  piece: Piece,
  company: CompanyFacts | undefined,
): Promise<Aside | undefined> {
  const told = isAside(piece) ? piece : await calledDouble(tx, piece);
  return (
    (told && (await answeredAside(tx, told, company))) ??
    (await billOf(tx, piece)) ??
    (await invoiceOf(tx, piece)) ??
    (await takingsOf(tx, piece)) ??
    (await toldElsewhere(tx, piece)) ??
    (await filedInstead(tx, piece))
  );
}

/** The bank showed a payment for it, which another paper may need by now: then it is as aside as before. */
async function calledDouble(tx: Reader, piece: Piece): Promise<Piece | undefined> {
  const { id, answers } = piece;
  const { called_double: told, duplicate_suspect: since } = answers;
  if (!told || since) return undefined;
  if (await tx.first("SELECT FROM reconciliation_item WHERE doc_id = $1", [id])) return undefined;
  return {
    ...piece,
    asideFor: "duplicate_suspect",
    answers: { ...answers, duplicate_suspect: { ...told, answer: "reject" } },
  };
}

/** What its owner said to count a customer's invoice too. */
export async function takingsOf(
  tx: Reader,
  piece: Piece,
  known?: Counted,
): Promise<Aside | undefined> {
  if (piece.answers.invoices_counted?.answer === "deposit") return undefined;
  const counted = known ?? (await findCounted(tx, piece));
  if (counted?.is !== "counted") return undefined;
  if (isAside(piece) && (await staysForDeposit(tx, piece))) return undefined;
  // One that takes a deposit off stays for it: whether it does is asked first.
  const isInvoice = piece.nature === "FACTURE_CLIENT";
  const deposits = isInvoice ? await advanceQuestions(tx, piece, async () => false) : [];
  if (unanswered(deposits, piece).length > 0) return undefined;
  return {
    code: "invoices_counted",
    about: counted.papers.map(({ id }) => id),
    reason: `Compris dans «\u00a0${counted.papers[0]?.name}\u00a0»`,
    paidThere: counted.source.which === "paid" || (await isPaidThere(tx, piece)),
  };
}

/** What its owner said of the two that tell it: another one counts these sales. */
async function toldElsewhere(tx: Transaction, piece: Piece): Promise<Aside | undefined> {
  const found = await findToldTwice(tx, piece);
  if (found?.is !== "same") return undefined;
  const ids = found.pieces.map(({ id }) => id);
  const aside: Aside = {
    code: "sales_told_twice",
    about: ids,
    reason: "Ventes déjà comptées",
    paid: ids,
  };
  const sentBack = found.pieces.filter((one) => one.sentBack);
  const closings = await loadPiecesOf(tx, sentBack);
  // Taking an approved closing back is for somebody to say.
  if (closings.some(({ stage }) => stage === "done")) return undefined;
  for (const closing of closings) {
    const sum = sentBack.find(({ id }) => id === closing.id)?.sentBack;
    if (sum) await takeOffSentBack(tx, closing, sum);
  }
  return aside;
}

/** Invoices of a filed return hold all that it tells. */
async function filedInstead(tx: Reader, piece: Piece): Promise<Aside | undefined> {
  const filed = await findFiled(tx, piece);
  if (!filed || filed.rest) return undefined;
  return { code: "invoices_counted", about: filed.invoices, reason: "Ventes déjà déclarées" };
}

type IsStillSo = (
  tx: Reader,
  piece: Piece,
  about: readonly string[],
  company: CompanyFacts | undefined,
) => Promise<boolean>;

/** Where the answer itself changed what was asked about, so that asking again would tell nothing. */
const isStillSo: Readonly<Partial<Record<AnswerCode, IsStillSo>>> = {
  // A statement's movements went with it.
  bank_statement_duplicate: (tx, _piece, about) => isStillTwin(tx, about),
  // The money pays what counts these sales.
  payout_billed: (tx, _piece, about) => isStillCounted(tx, about),
  // Its bill is looked for anew, and so is what adds up its sale.
  delivery_unbilled: async () => false,
  invoices_counted: async () => false,
  sales_told_twice: async () => false,
  sold_at_till: isStillThere,
  orientation_undetermined: async (_tx, { facts }, _about, company) =>
    !(facts.kind === "invoice" && company && isOriented(facts, company)),
};

async function isStillThere(tx: Reader, _piece: Piece, about: readonly string[]) {
  const sql = "SELECT FROM document WHERE id = ANY ($1) AND counts(document)";
  return (await tx.first(sql, [about])) !== undefined;
}

/** What somebody said that it tells again, or whose it is, while that is so. */
async function answeredAside(
  tx: Transaction,
  piece: Piece,
  company: CompanyFacts | undefined,
): Promise<Aside | undefined> {
  const { asideFor: code, answers } = piece;
  const told: Answer | undefined = code && answers[code];
  if (!code || !told) return undefined;
  const { about = [] } = told;
  const aside = { code, about, reason: "Doublon" };
  const isSo = isStillSo[code];
  if (isSo) return (await isSo(tx, piece, about, company)) ? aside : undefined;
  const doubt = doubts.get(code);
  if (!doubt) return aside;
  if (isAside(piece) && !ofSales.includes(code) && (await isTakenBack(tx, about))) return aside;
  const asked = await doubt(tx, piece);
  const isSame = asked.length > 0 && unanswered(asked, piece).length === 0;
  return isSame || (await isOnAccount(tx, piece, about)) ? aside : undefined;
}

/**
 * Former versions asked it of each invoice that a till counts on account. That holds until its owner says which ones the
 * till counts.
 */
async function isOnAccount(tx: Reader, piece: Piece, about: readonly string[]): Promise<boolean> {
  if (piece.nature !== "FACTURE_CLIENT" || piece.asideFor !== "payment_counted") return false;
  return (await isStillThere(tx, piece, about)) && (await findCounted(tx, piece))?.is === "unknown";
}

/** What a closing tells no more was sold all the same: another paper tells of it. */
const ofSales: readonly AnswerCode[] = ["payment_counted"];

/** Who takes a purchase back has no use for its copy either. */
async function isTakenBack(tx: Reader, about: readonly string[]): Promise<boolean> {
  const sql = "SELECT 1 FROM document WHERE id = ANY ($1) AND stage = 'reversed'";
  return (await tx.first(sql, [about])) !== undefined;
}
