import { checkAnnotation } from "../annotation/check";
import { documentType } from "../annotation/documents";
import type { Reader, Transaction } from "../core/database";
import { notFound, Refusal } from "../core/refusal";
import { isLeaving, isReversed, reversalWaits } from "../core/reversed";
import type { ChangeCall } from "../core/tool";
import { refuseClosed } from "../periods/locks";
import type { Day } from "../records/days";
import type { Nature } from "../records/labels";
import { isOfFormerBooks, isStatement } from "../records/pieces";
import { isBalance } from "../records/statement-balances";
import { forgetTakenBack, withAnswers } from "./answers";
import type { AnswerCode, Data, Piece, Stage } from "./facts";
import { deleteStatementMovements } from "./movements";
import { readFacts } from "./read-facts";
import { withReceiptKeys } from "./receipt-keys";
import { refile } from "./storage";

export interface StoredPiece {
  readonly id: string;
  readonly nature: Nature;
  readonly stage: Stage;
  readonly source_file_id: string | null;
  readonly extract_json: Data | null;
}

export async function findPiece(tx: Reader, id: string): Promise<StoredPiece> {
  const piece = await tx.first<StoredPiece>(
    `SELECT document.id, nature, stage, source_file_id, extract_json
     FROM document LEFT JOIN source_file file ON file.id = source_file_id WHERE document.id = $1`,
    [id],
  );
  if (!piece) throw notFound("Cette pièce n’existe pas.");
  return piece;
}

/** What a piece says without some of its answers. */
export async function dataWithout(
  tx: Reader,
  { id, answers, data }: Pick<Piece, "id" | "answers"> & Partial<Pick<Piece, "data">>,
  ...codes: readonly AnswerCode[]
): Promise<Data> {
  if (data && codes.every((code) => !answers[code]?.data)) return data;
  const { extract_json } = await findPiece(tx, id);
  const others = Object.entries(answers).filter(([code]) => !codes.includes(code as AnswerCode));
  return withAnswers(extract_json ?? {}, Object.fromEntries(others));
}

/**
 * Approved entries are final, and with them what they were written from, until they are reversed;
 * so is a closed year.
 */
export async function refuseLocked(tx: Reader, documentId: string): Promise<void> {
  const locked = await tx.first<{ decision: string; entry_date: Day; leaves: boolean }>(
    `SELECT decision, entry_date, ${isLeaving("header.id")} AS leaves
     FROM journal_entry_header header JOIN period ON period.id = exercise_id
     WHERE (decision = 'APPROVED' OR period.stage = 'closed') AND header.id IN (
         SELECT id FROM journal_entry_header WHERE source_doc_id = $1
         UNION ALL SELECT entry.id FROM bank_transaction txn
         JOIN journal_entry_header entry ON source_txn_id = txn.id WHERE document_id = $1)
       AND NOT ${isReversed("header.id")}
     ORDER BY decision, leaves LIMIT 1`,
    [documentId],
  );
  if (!locked) return;
  if (locked.decision !== "APPROVED") await refuseClosed(tx, locked.entry_date, false);
  if (locked.leaves) throw new Refusal(reversalWaits);
  throw new Refusal(
    "Cette pièce a des écritures validées\u00a0: elle ne peut plus être modifiée. Contrepassez-les d’abord.",
  );
}

/** Its entries stay, and it alone tells where they came from. */
export function refuseImportRecord({ nature }: StoredPiece): void {
  if (!isOfFormerBooks(nature)) return;
  throw new Refusal(
    "Cette pièce est la trace d’un import d’écritures\u00a0: elle ne peut être ni modifiée, ni reclassée, ni supprimée.",
  );
}

/** The data in the types of their fields; a value that cannot be right refuses them all. */
export function checkedData(nature: Nature, data: Data): Data {
  const type = documentType(nature);
  if (!type) return data;
  const own = nature === "FRAIS" ? withReceiptKeys(data) : data;
  const { data: checked, wrong } = checkAnnotation(type, own);
  if (/^(FRAIS|ACOMPTE)/.test(nature) && givesBack(checked)) {
    throw new Refusal("Cette pièce rend de l’argent\u00a0: classez-la comme avoir.", {
      validation_errors: [{ loc: ["montants", "ttc"], msg: "Montant négatif" }],
    });
  }
  if (wrong.length === 0) return isStatement(nature) ? withTypes(checked) : checked;
  throw new Refusal("Certaines valeurs extraites ne conviennent pas.", {
    validation_errors: wrong,
  });
}

/** Readers go by the type of a line, which is left out at times. */
function withTypes(data: Data): Data {
  if (!Array.isArray(data.operations)) return data;
  const operations = data.operations.map((line: Data) => ({
    ...line,
    type: isBalance(line) ? "SOLDE" : "MOUVEMENT",
  }));
  return { ...data, operations };
}

/** The nature tells which way amounts count: an invoice below zero is a credit note. */
export function givesBack({ is_avoir, montants }: Data): boolean {
  return is_avoir === true || Number(Object(montants).ttc) < 0;
}

/** An invoice that says to be a credit note is one, and the other way round. */
export function natureFor(nature: Nature, isCreditNote: boolean): Nature {
  const kind = isCreditNote ? "AVOIR" : "FACTURE";
  return nature.replace(/^(FACTURE|AVOIR)(?=_)/, kind) as Nature;
}

/** Stores what was read from a piece, anew: former answers and choices no longer count. */
export async function annotate(
  call: ChangeCall,
  documentId: string,
  given: Nature,
  data: Data,
): Promise<void> {
  const { tx } = call;
  const piece = await findPiece(tx, documentId);
  refuseImportRecord(piece);
  await refuseLocked(tx, documentId);
  if (!piece.source_file_id) throw new Refusal("Cette pièce n’a pas de données à compléter.");
  const checked = checkedData(given, data);
  const nature = givesBack(checked) ? natureFor(given, true) : given;
  await tx.update("source_file", piece.source_file_id, { extract_json: checked });
  await changeNature(call, piece, nature);
  await refile(call, documentId, nature, readFacts(nature, checked).date);
}

/** A piece that was taken back and then corrected is booked anew. */
export async function bookAnew(tx: Transaction, ids: readonly string[]): Promise<void> {
  await forgetTakenBack(tx, ids);
  await tx.run(
    "UPDATE document SET stage = 'extracted' WHERE id = ANY ($1) AND stage = 'reversed'",
    [ids],
  );
}

/** The books see a piece of another nature as a new one, which owes nothing before it is read. */
export async function changeNature(
  { tx }: Pick<ChangeCall, "tx">,
  { id, stage }: StoredPiece,
  nature: Nature,
): Promise<void> {
  await tx.run(
    `UPDATE document SET nature = $2, stage = $3, amount = NULL,
       metadata = metadata - '{qualification,skipped_blockings,answers,rejection_reason}'::text[]
     WHERE id = $1`,
    [id, nature, stage === "rejected" || stage === "reversed" ? "pending" : stage],
  );
  if (!isStatement(nature)) await deleteStatementMovements(tx, id);
}
