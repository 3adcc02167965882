/*
 * Builds the commands behind a piece's menu: reversing its entries, replacing or rebooking a
 * reversed piece, deleting it, and attaching or detaching contracts and equipment. Menu commands
 * read the current detail from `desk` when they are called, and `run` hands it to the one shared
 * task. The work then goes to the database, and its outcome comes back as a toast or as a window
 * event that opens another view. Reversing and detaching saved records pass through a dialog
 * first, while deletion starts at once and may offer an undo afterwards.
 */
import { todayIso } from "../../platform/accounting/records/days";
import type { DocumentDetail } from "../../platform/accounting/records/document-detail";
import { isStatement } from "../../platform/accounting/records/pieces";
import { remarksOf } from "../data/calls/answers";
import { useDatabase } from "../data/context";
import { DeleteDialog } from "../forms/entities/delete-question";
import type { SaveResult } from "../forms/entities/entity-editor";
import { tellFailure } from "../forms/failure";
import { createTask } from "../forms/task";
import { tellDone } from "../forms/tell-done";
import { counted, thisOne } from "../foundation/plural";
import { joined, recordOf, textOf } from "../foundation/values";
import { announce } from "../foundation/window-events";
import { useDialog } from "../kit/dialog/stack";
import { showToast } from "../kit/toast/toast";
import { ReverseQuestion } from "../ledger/reverse-question";
import { BOOK_AGAIN } from "./banners";
import { attachable, type RecordsLeaf } from "./new-records";
import type { PieceDesk } from "./piece-desk";
import { replacementSql } from "./replacement-sql";
import {
  type DocumentActionId,
  isBookableAgain,
  isReplaceable,
  type PieceFacts,
  REPLACE,
} from "./rules/capabilities";
import { replacementInvoice } from "./rules/replacement-invoice";

/**
 * The view that `start` announces for each correction. It is read only after the other ids have
 * been handled, so a new action id needs either a branch there or a key here.
 */
const writtenIn = {
  correct_invoice: "factures",
  correct_entry: "od",
  correct_trips: "ik",
} as const;

/** What the menu of a piece does; one thing at a time. */
export function createPieceActions(desk: PieceDesk, onDeleted: () => void) {
  // Taken once during setup, because Solid context can't be looked up later from a click handler.
  const database = useDatabase();
  const dialog = useDialog();
  const task = createTask();

  /** All approved entries of the piece, each by an entry of its own. */
  async function reverse(detail: DocumentDetail) {
    const { document } = detail;
    // Read before the mutation, so the toast below doesn't depend on whether the desk has reloaded
    // by then.
    const facts = desk.facts();
    const isWhole = isStatement(document.nature);
    const answer = await database.runMutation({
      key: ["mutation", "accounting", "reverse", document.id],
      // The reversing entries are dated today, not on the date of the piece. The basis records
      // that a click asked for them, with the document's id in its reference.
      run: () =>
        database.mcpAction(
          "accounting_action",
          "REVERSE_DOCUMENT_ENTRIES",
          { document_id: document.id, date_piece: todayIso() },
          {
            reason: "Contre-passation depuis la pièce.",
            basis: { kind: "ui_click", ref: `document:${document.id}:reverse` },
          },
        ),
    });
    if (!answer.ok) return tellFailure(answer.error);
    const count = answer.output.data.reversed_count;
    // Agrees with the count: 2 on a statement ends as "2 OD de contre-passation créées.", 1 on
    // another piece as "1 OD d'extourne a été créée."
    const created = isWhole
      ? `OD de contre-passation créée${count > 1 ? "s" : ""}.`
      : `OD d'extourne ${count > 1 ? "ont été créées" : "a été créée"}.`;
    // The stage is set to "reversed" by hand, since `facts` still describes the piece as it was
    // before. Without facts or a next step, the spread adds nothing and the toast has no button.
    showToast({
      variant: "success",
      ...(facts && wayOn({ ...facts, stage: "reversed" }, detail)),
      title: isWhole ? "Relevé contre-passé" : "Contre-passation créée",
      description: [`${count} ${created}`, remarksOf(answer)].filter(Boolean).join(" "),
    });
  }

  /** What a piece that was taken back may still need. */
  function wayOn(facts: PieceFacts, detail: DocumentDetail) {
    // The button works on the detail that was current at the reversal, unlike `run`, which reads
    // the desk again. It still goes through the shared task.
    const way = (label: string, work: typeof replace) => ({
      actions: [{ label, onClick: () => void task.start(() => work(detail)) }],
    });
    // Replacement comes first: a piece that allows both is offered only the new invoice here.
    if (isReplaceable(facts)) return way(REPLACE, replace);
    return isBookableAgain(facts) && way(BOOK_AGAIN, bookAgain);
  }

  /** Begins the invoice that stands for the one that was taken back, or opens it. */
  async function replace(detail: DocumentDetail) {
    // Looked up at the moment of the click, so an invoice that has been redone already is opened
    // instead of begun a second time.
    const [written] = await database.query(replacementSql(desk.docId));
    if (!written) return announce("tolvo-write-invoice", replacementInvoice(detail));
    showToast({ title: "Cette facture est déjà refaite" });
    announce("tolvo-open-document", { doc_id: written.id });
  }

  // Only asks. The reversal starts on confirmation, and `run` reads the detail afresh then.
  function askToReverse() {
    const nature = desk.facts()?.nature;
    const { source_file: file, third_party: party } = desk.detail() ?? {};
    // When this comes out empty, the dialog gets no outcome line at all.
    const name = joined(party?.name, textOf(recordOf(file?.extract_json).numero_facture));
    dialog.show(() => (
      <ReverseQuestion
        {...(name && { outcome: `${name}.` })}
        title={isStatement(nature) ? "Contrepasser tout le relevé" : "Contrepasser la pièce"}
        count={desk.counts().active}
        onConfirm={() => run(reverse)}
      />
    ));
  }

  /** Any correction books what was taken back, also one that changes nothing. */
  async function bookAgain({ source_file: file }: DocumentDetail) {
    // Without a source file there is nothing to patch, and the click ends without a message.
    if (!file) return;
    const result = await database.patchEntity("source_file", file.id, { extract_json: {} });
    if (!result.ok) tellFailure(result.error);
  }

  async function remove() {
    const result = await database.deleteEntity("document", desk.docId, onDeleted);
    if (!result.ok) return tellFailure(result.error);
    const { correlationId } = result;
    // The undo needs the correlation id of the deletion. If that is missing or empty, the message
    // appears without a way back.
    const takeBack = correlationId && (() => void bringBack(correlationId));
    tellDone("Supprimé", "Document supprimé", takeBack || undefined);
  }
  async function bringBack(correlationId: string) {
    const result = await database.undoAction(correlationId);
    if (result.ok) announce("tolvo-open-document", { doc_id: desk.docId });
    else tellFailure(result.error, "Annulation impossible");
  }

  // Gives an empty list while no detail is loaded, so the menu then offers to add rather than to
  // remove.
  const recordsOf = (leaf: RecordsLeaf): readonly { readonly id: string }[] => {
    const { commitments = [], fixed_assets = [] } = desk.detail() ?? {};
    return leaf === "annotation-engagements" ? commitments : fixed_assets;
  };
  /** Takes all contracts or all equipment from the piece, once the user has confirmed it. */
  function askToDetach(leaf: RecordsLeaf) {
    const { entity, removed, config } = attachable[leaf];
    // Read once, so the number in the question and the deletions come from the same list.
    const records = recordsOf(leaf);
    const name = config.label.toLowerCase();
    async function remove(): Promise<SaveResult> {
      // Deletes one after the other and stops at the first failure. If the second of three fails,
      // the first stays deleted and the third is untouched.
      for (const { id } of records) {
        const result = await database.deleteEntity(entity, id);
        if (!result.ok) return result;
      }
      return { ok: true };
    }
    dialog.show(() => (
      <DeleteDialog
        what={records.length > 1 ? `ces ${counted(records.length, name)}` : thisOne(name)}
        remove={remove}
        onDeleted={() => showToast({ variant: "success", title: removed })}
      />
    ));
  }

  // Does nothing while the detail isn't loaded, so each work function can rely on having one.
  const run = (work: (detail: DocumentDetail) => Promise<unknown>) => {
    const detail = desk.detail();
    if (detail) void task.start(() => work(detail));
  };
  return {
    isRunning: task.running,
    bookAgain: () => run(bookAgain),
    // Two saved records give the plural label; one saved record, or one merely begun on the desk,
    // gives the singular; otherwise the label offers to add.
    attachLabel(leaf: RecordsLeaf) {
      const { add, remove, removeAll } = attachable[leaf];
      if (recordsOf(leaf).length > 1) return removeAll;
      return recordsOf(leaf).length > 0 || desk.isAdded(leaf) ? remove : add;
    },
    hasRecords: (leaf: RecordsLeaf) => recordsOf(leaf).length > 0,
    /** Begins a record of the piece, or takes those that are there from it. */
    attach(leaf: RecordsLeaf) {
      // Saved records take precedence over one that was only begun: they need a question and a
      // deletion, whereas a begun one is simply dropped from the desk.
      if (recordsOf(leaf).length > 0) askToDetach(leaf);
      else if (desk.isAdded(leaf)) desk.dropRecord(leaf);
      else desk.addRecord(leaf);
    },
    start(id: Exclude<DocumentActionId, "reclassify">) {
      if (id === "replace_invoice") run(replace);
      else if (id === "delete_document") run(remove);
      else if (id === "reverse_entry" || id === "reverse_statement") askToReverse();
      else announce("tolvo-correct-piece", { doc_id: desk.docId, view: writtenIn[id] });
    },
  };
}

export type PieceActions = ReturnType<typeof createPieceActions>;
