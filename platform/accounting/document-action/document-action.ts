/*
 * Declares the tool through which pieces are imported, annotated and have their questions settled.
 * Each action pairs a schema for its parameters with a run function that receives the parsed
 * values and the call, and mostly delegates to other modules. Questions can be answered for one
 * piece or several, skipped or asked again; drafts are confirmed or rejected after a check that
 * they still are drafts. Where the caller needs to know what remains to be done, the run hands
 * over a function with tellAtEnd instead of reading the state at once.
 */
import { z } from "zod";
import type { Transaction } from "../core/database";
import { choice, day, optional, record, text, verbatim } from "../core/fields";
import { Refusal } from "../core/refusal";
import { type ActionTool, type ChangeCall, changes } from "../core/tool";
import { doublesToCheck } from "../evaluation/paid-by-hand";
import { toBeChosen } from "../made-records/which-account";
import { askAgain, skipQuestion } from "../open-questions";
import { remember, subjectOf } from "../pieces/answers";
import { loadCompany } from "../pieces/company-facts";
import { annotate, findPiece, refuseLocked } from "../pieces/data";
import { loadPieces } from "../pieces/load";
import { numberToCheck } from "../pieces/third-parties";
import { cancelGroup, findCleared } from "../reconciliation/groups";
import type { LeftToDo } from "../records/changes";
import { answerQuestion } from "./answers";
import { importPiece } from "./import";
import { natures } from "./reclassify";
import { rejectPiece } from "./reject-piece";

/**
 * Names one question of one piece; shared by the actions that answer, skip or reopen it.
 */
const question = { document_id: text, code: text };

export const documentAction = {
  name: "document_action",
  description:
    "Brings pieces (invoices, receipts, statements …) into the books and settles their open questions. IMPORT takes a file by its full path, ANNOTATE stores the data read from it as get_annotation_schema describes them.",
  domain: "documents",
  actions: {
    RESOLVE_BLOCKING: changes({
      label: "Pièce modifiée",
      params: z.object({
        ...question,
        resolution: optional(record).describe(
          "By its resolution_schema: its fields by their names; a choice as `action`, or under its choice_key.",
        ),
      }),
      run: ({ document_id, code, resolution }, call) =>
        answerQuestion(call, document_id, code, resolution),
    }),
    RESOLVE_ALIKE: changes({
      label: "Pièces modifiées",
      params: z.object({
        document_ids: z.array(text).min(1),
        code: text,
        resolution: optional(record).describe("As for RESOLVE_BLOCKING: the same for all."),
      }),
      // Answers the pieces one after another on the same transaction. The first refusal leaves the
      // loop, and the pieces after it aren't tried.
      run: async ({ document_ids, code, resolution }, call) => {
        // A copy of the call whose detail does nothing, so that the answerers don't add a line per
        // piece; the number of pieces is told once below, on the real call.
        const each = { ...call, detail: () => undefined };
        for (const id of document_ids) await answerQuestion(each, id, code, resolution);
        call.detail(document_ids.length > 1 ? `${document_ids.length} pièces` : "1 pièce");
        call.tellAtEnd(() => leftToDo(call, document_ids));
      },
    }),
    SKIP_BLOCKING: changes({
      label: "Point de la pièce ignoré",
      params: z.object({ ...question, reason: optional(text) }),
      run: async ({ document_id, code, reason }, { tx }) => {
        await skipQuestion(tx, "document", document_id, code, reason ?? "");
      },
    }),
    UNSKIP_BLOCKING: changes({
      label: "Point de la pièce réactivé",
      params: z.object(question),
      run: async ({ document_id, code }, { tx }) => {
        // This question is reopened by an answer of its own kind. For the others the lock is
        // checked only when askAgain reports that it reopened something.
        if (code === "iban_missing") await askForAccount(tx, document_id);
        else if (await askAgain(tx, "document", document_id, code))
          await refuseLocked(tx, document_id);
      },
    }),
    CONFIRM_DRAFT: changes({
      label: "Pièce modifiée",
      params: z.object({ document_id: text }),
      run: async ({ document_id }, call) => {
        await findDraft(call, document_id);
        await call.tx.update("document", document_id, { stage: "extracted" });
        call.detail("Brouillon → Extrait");
      },
    }),
    REJECT_DRAFT: changes({
      label: "Pièce modifiée",
      params: z.object({ document_id: text, rejection_reason: text }),
      // The reason given is used only when the piece is rejected by itself; cancelling its group
      // doesn't take it.
      run: async ({ document_id, rejection_reason }, call) => {
        await findDraft(call, document_id);
        const cleared = await findCleared(call.tx, document_id);
        // Made from a reconciliation, it goes with it.
        if (cleared) await cancelGroup(call, cleared);
        else await rejectPiece(call, document_id, rejection_reason);
        call.detail("Brouillon → Rejeté");
      },
    }),
    IMPORT: changes({
      label: "Pièce importée",
      params: z.object({
        path: verbatim.min(1),
        doc_date: optional(day),
        nature: optional(choice(natures)),
      }),
      run: (given, call) => importPiece(call, given),
    }),
    ANNOTATE: changes({
      label: "Pièce annotée",
      params: z.object({ document_id: text, nature: choice(natures), extract_json: record }),
      run: async ({ document_id, nature, extract_json }, call) => {
        await annotate(call, document_id, nature, extract_json);
        // Passed as a function, so that stage and questions are read when it is called and not at
        // this point.
        call.tellAtEnd(() => outcome(call, document_id));
      },
    }),
  },
} as const satisfies ActionTool;

/** A statement without an IBAN may have been filed under the wrong account, by an answer or by itself. */
async function askForAccount(tx: Transaction, id: string): Promise<void> {
  // Checked first, so a locked piece is refused before any answer is stored.
  await refuseLocked(tx, id);
  const [piece] = await loadPieces(tx, [id]);
  if (!piece) return;
  const about = subjectOf("iban_missing", piece.read);
  // The marker toBeChosen takes the place of an account as the answer, kept for what the piece
  // reads as now.
  await remember(tx, id, "iban_missing", { answer: toBeChosen, about });
}

/** What was booked anew waits for its approval, unless it asks something first. */
async function leftToDo({ tx }: ChangeCall, ids: readonly string[]) {
  // A piece counts as to approve as soon as its questions include the pending approval, even
  // beside others. One whose blocking_reasons is null counts in neither number, as a null passes
  // neither filter: of three pieces, one proposed, one with another question and one null, the
  // result is 1 and 1.
  const left = await tx.first<LeftToDo>(
    `SELECT count(*) FILTER (WHERE is_proposed)::int AS to_approve, count(*) FILTER (WHERE NOT is_proposed)::int AS to_answer
     FROM document CROSS JOIN LATERAL (
       SELECT blocking_reasons @> '[{"code": "accounting_validation_pending"}]' AS is_proposed) AS asked
     WHERE id = ANY ($1)`,
    [ids],
  );
  return { ...left };
}

/** What the reader of a piece has to go on with. */
async function outcome({ tx }: ChangeCall, id: string) {
  // The row gives the raw stage and questions, while the checks below need the piece as loadPieces
  // interprets it; hence two reads.
  const piece = await tx.first<{
    stage: string;
    source_file_id: string;
    blockings: readonly unknown[];
  }>(
    `SELECT stage, source_file_id, coalesce(blocking_reasons, '[]') AS blockings FROM document WHERE id = $1`,
    [id],
  );
  const [read] = await loadPieces(tx, [id]);
  const to_check = read
    ? [
        ...(await numberToCheck(tx, read, await loadCompany(tx))),
        ...(await doublesToCheck(tx, read)),
      ]
    : [];
  // to_check is left out when empty, and without a row only the id is returned.
  return { id, ...piece, ...(to_check.length > 0 && { to_check }) };
}

/**
 * A guard: it returns nothing for a draft and throws for any other stage, so it has to run before
 * the stage is changed or the piece rejected.
 */
async function findDraft({ tx }: ChangeCall, id: string): Promise<void> {
  const { stage } = await findPiece(tx, id);
  if (stage === "draft") return;
  throw new Refusal("Cette pièce n’est pas, ou n’est plus, un brouillon.", {
    suggested_alternative:
      "Une pièce que personne n’a validée se supprime (entity_action DELETE, document)\u00a0; une autre se contrepasse.",
  });
}
