import { createEffect, createMemo, createSignal, on, onCleanup, onMount } from "solid-js";
import { todayIso } from "../../platform/accounting/records/days";
import type { DocumentDetail } from "../../platform/accounting/records/document-detail";
import { isStatement } from "../../platform/accounting/records/pieces";
import { useDatabase } from "../data/context";
import { createLeftWork } from "../data/left-work";
import { SAVE_FIRST } from "../forms/blocking-banner";
import type { DraftController } from "../forms/draft-controller";
import { recordOf } from "../foundation/values";
import {
  hasActiveApprovedAccounting,
  linkedPieces,
  statementActiveApprovedAccountingCount,
} from "../ledger/records/statement";
import { type UnsavedWork, useUnsavedCorrections } from "../state/unsaved-work";
import { assetAccountSql } from "./asset-account-sql";
import { createDataWork } from "./data-editor/data-work";
import { createNewRecords, type RecordsLeaf, recordsLeaves } from "./new-records";
import { blockingsOfLeaf } from "./rules/blockings";
import {
  type AccountingCounts,
  activeApprovedEntries,
  getAvailableActions,
  leafCapability,
  originOf,
  type PieceFacts,
  takesRecords,
} from "./rules/capabilities";
import type { LeafId, NavigationLeaf } from "./rules/navigation";
import { openQuestions } from "./rules/open-questions";
import { pieceNavigation } from "./rules/piece-navigation";
import { recordOfPiece } from "./rules/record-of-piece";

const FOCUS_SHOWN = 1800;
const assetLeaf = "qualification-immobilisation";

/** Entries of a piece, or movements of a statement, by what became of them. */
function countsOf(detail: DocumentDetail) {
  const { document, bank_transactions, journal_entries } = detail;
  const linked = linkedPieces(detail);
  const approved = journal_entries.filter(({ header }) => header.decision === "APPROVED");
  return isStatement(document.nature)
    ? {
        total: bank_transactions.length,
        active: statementActiveApprovedAccountingCount(bank_transactions, linked),
        approved: bank_transactions.filter(
          (one) =>
            hasActiveApprovedAccounting(one, new Set()) ||
            approved.some(({ header }) => header.source_txn_id === one.id),
        ).length,
      }
    : {
        total: journal_entries.length,
        active: activeApprovedEntries(journal_entries, linked).length,
        approved: approved.length,
      };
}

function factsOf(detail: DocumentDetail, { total, active }: AccountingCounts): PieceFacts {
  const { document, source_file, reconciliation_groups } = detail;
  const hasMovements = isStatement(document.nature);
  return {
    nature: document.nature,
    stage: document.stage,
    isLocked: hasMovements ? total > 0 && active === total : active > 0,
    isPartlyLocked: hasMovements && active > 0,
    isGenerated: source_file?.metadata.generated === true,
    origin: originOf(detail),
    isBilledAnew: recordOf(document.metadata.answers?.booked_in_franchise).answer === "replaced",
    isPaymentLocked: reconciliation_groups.some(({ booked }) => booked),
  };
}

/** What the parts of a piece's screen share: the piece, what may be done, which rows are open. */
function createPieceDesk(docId: string, unsaved: UnsavedWork) {
  const database = useDatabase();
  const findUnsaved = useUnsavedCorrections();
  onMount(() => void database.loadDocument(docId));

  const state = () => database.documentDetail(docId);
  const detail = createMemo(() => {
    const known = state();
    return known?.document ? (known as DocumentDetail) : undefined;
  });
  const readAgain = () => database.loadDocument(docId, { force: true });
  const [opened, setOpened] = createSignal<ReadonlySet<LeafId>>(
    new Set(unsaved.read<LeafId[]>("opened")),
  );
  // A window that is loaded anew has them open again; whoever closes the piece is done with them.
  createEffect(() => unsaved.write("opened", opened().size > 0 ? [...opened()] : undefined));
  onCleanup(() => unsaved.write("opened", undefined));
  /** Rows that the user asked for, though nothing stands in them yet. */
  const [added, setAdded] = createSignal<ReadonlySet<LeafId>>(new Set());
  const [focused, setFocused] = createSignal<LeafId>();
  /** Who asks for the same one again is led to it again. */
  const [askedMovement, setAskedMovement] = createSignal<string | undefined>(undefined, {
    equals: false,
  });
  let focusTimer: ReturnType<typeof setTimeout> | undefined;
  onCleanup(() => clearTimeout(focusTimer));

  const counts = createMemo(() => {
    const piece = detail();
    return piece ? countsOf(piece) : { total: 0, active: 0, approved: 0 };
  });
  const facts = createMemo(() => {
    const piece = detail();
    return piece && factsOf(piece, counts());
  });
  /** What can be done with the piece as a whole. */
  const offered = createMemo(() => {
    const known = facts();
    return known ? getAvailableActions(known, counts()) : [];
  });
  const blockings = createMemo(() => {
    const piece = detail();
    return piece ? openQuestions(piece, todayIso()) : [];
  });
  const navigation = createMemo(() => {
    const piece = detail();
    return piece ? pieceNavigation(piece, blockings(), added()) : [];
  });
  const rows = () => navigation().flatMap(({ children }) => children);
  const change = (set: ReadonlySet<LeafId>, leaf: LeafId, isIn: boolean): ReadonlySet<LeafId> =>
    new Set(isIn ? [...set, leaf] : [...set].filter((one) => one !== leaf));

  function focus(leaf: LeafId) {
    setOpened((now) => change(now, leaf, true));
    setFocused(leaf);
    clearTimeout(focusTimer);
    focusTimer = setTimeout(() => setFocused(undefined), FOCUS_SHOWN);
  }
  const capability = (leaf: LeafId) => {
    const known = facts();
    return known ? leafCapability(known, leaf) : { editable: false, resolvable: false };
  };
  const dataLeaf = () =>
    isStatement(detail()?.document.nature) ? "annotation-banque" : "annotation-document";
  const data = createDataWork(
    unsaved,
    detail,
    () => capability(dataLeaf()).editable,
    () => setOpened((now) => change(now, dataLeaf(), true)),
  );
  // Equipment that waits to be recorded is described already. A piece that is forgotten with its company's
  // books tells nothing of it: what was typed stays.
  const assetToRecord = () => blockings().find(({ code }) => code === "immobilisation_pending");
  // Nobody asks any more once it was taken for a charge, but its owner may think again.
  const account = database.rows(() =>
    added().has(assetLeaf) && !assetToRecord() ? assetAccountSql(docId) : undefined,
  );
  const told = (leaf: RecordsLeaf) => {
    const piece = detail();
    const asked = leaf === assetLeaf ? assetToRecord()?.details?.context : undefined;
    if (asked) return asked;
    return {
      ...(piece && recordOfPiece(piece, leaf)),
      ...(leaf === assetLeaf && account.value()?.[0]),
    };
  };
  const records = createNewRecords(docId, unsaved, told, (leaf) =>
    setAdded((now) => change(now, leaf, false)),
  );
  function add(leaf: RecordsLeaf) {
    // First: equipment that nobody asks for or added is given up again at once.
    setAdded((now) => change(now, leaf, true));
    records.begin(leaf, true);
  }
  for (const leaf of records.wereLeft) add(leaf);

  /** The line of the bill that the form describes: once it is recorded, the next one may be asked about. */
  let described: string | undefined;
  createEffect(
    on(
      () =>
        [assetToRecord()?.about?.at(-1) ?? assetToRecord()?.code, records.of(assetLeaf)] as const,
      ([line, draft]) => {
        if (line && !draft && line !== described) records.begin(assetLeaf, false);
        else if (!line && detail() && !added().has(assetLeaf) && draft) records.drop(assetLeaf);
        if (!line || !draft) described = line;
      },
    ),
  );

  /** Unsaved work, for the bar below all rows. */
  const draft = createMemo((): DraftController | undefined => {
    if (!detail()) return undefined;
    const { dirtyCount, isSaved, error } = data.controller;
    if (dirtyCount() > 0 || isSaved?.() || error()) return data.controller;
    const leaf = recordsLeaves.find(
      (one) => records.of(one) && (added().has(one) || opened().has(one)),
    );
    return leaf && records.of(leaf)?.controller;
  });

  /** Only the user's own change does: what the agent settles turns no page under his eyes. */
  const leadsOn = () =>
    database.anyPending() &&
    (draft()?.dirtyCount() ?? 0) === 0 &&
    !isStatement(detail()?.document.nature);

  return {
    docId,
    state,
    detail,
    counts,
    facts,
    offered,
    blockings,
    navigation,
    hasRow: (leaf: LeafId) => rows().some(({ id }) => id === leaf),
    opened,
    focused,
    /** The movement that somebody wants to explain. */
    askedMovement,
    data,
    draft,
    isSaving: () =>
      data.controller.isSaving() ||
      recordsLeaves.some((leaf) => records.of(leaf)?.controller.isSaving()),
    leafBlockings: (leaf: LeafId) => blockingsOfLeaf(blockings(), leaf),
    capability,
    /** Whether something is typed that can still be saved. */
    hasCorrections: () =>
      !facts()?.isLocked &&
      [data.controller, records.of(assetLeaf)?.controller].some(
        (one) => one && one.dirtyCount() > 0,
      ),
    /**
     * Why entries can't become final now: a correction waits, in whichever window it was typed, or somebody
     * changed what is still on screen.
     */
    async heldBackBy(): Promise<string | undefined> {
      const shown = detail()?.journal_entries;
      const isOwnChange = database.anyPending();
      if (!(await database.areSentTaken())) return SAVE_FIRST;
      if (!facts()?.isLocked && (await findUnsaved([docId])).has(docId)) {
        await data.takeUp();
        return SAVE_FIRST;
      }
      await readAgain();
      if (isOwnChange || detail()?.journal_entries === shown) return undefined;
      return "Les écritures ont changé entre-temps\u00a0: vérifiez-les avant de valider.";
    },
    toggle: (leaf: LeafId) => void setOpened((now) => change(now, leaf, !now.has(leaf))),
    /** What a correction has raised stands above its long form. */
    showAsked(leaf: LeafId) {
      if (leaf === "annotation-document" && leadsOn()) focus(leaf);
    },
    /** From an answered question to the next one, whose row takes the place of a long form. */
    goOnFrom(leaf: LeafId) {
      const leaves = rows();
      const at = Math.max(
        leaves.findIndex(({ id }) => id === leaf),
        0,
      );
      const asking = [...leaves.slice(at), ...leaves].filter(({ tone }) => tone);
      // A payment may come later, and holds nothing back.
      const waits = ({ id, tone }: NavigationLeaf) =>
        id === "reconciliation-overview" && tone === "warning";
      const next = asking.find((one) => !waits(one)) ?? asking[0];
      if (!next || !leadsOn()) return;
      setOpened((now) => change(now, leaf, false));
      focus(next.id);
    },
    /** Opens the row that somebody else names by its step; false while it waits for another one. */
    focusSection(section: string, movement?: string): boolean {
      setAskedMovement(movement);
      const meant = navigation().flatMap(({ id, children }) =>
        children.filter(
          (leaf) =>
            section === leaf.id ||
            section === leaf.section ||
            section === id ||
            (section === "asked" && leaf.tone === "critical"),
        ),
      );
      // A statement without its IBAN asks for it below its movements.
      const named = meant.find(({ tone }) => tone) ?? meant[0];
      if (named) focus(named.id);
      return named !== undefined && !named.disabled;
    },
    unsaved,
    newRecord: records.of,
    takesRecords(leaf: RecordsLeaf) {
      const known = facts();
      return known !== undefined && takesRecords(known, leaf);
    },
    isAdded: (leaf: LeafId) => added().has(leaf),
    dropRecord: records.drop,
    addRecord(leaf: RecordsLeaf) {
      add(leaf);
      focus(leaf);
    },
    refresh: () => void database.loadDocument(docId),
    readAgain,
  };
}

export type PieceDesk = ReturnType<typeof createPieceDesk>;

const useLeftDesk = createLeftWork<PieceDesk>((desk) => desk.isSaving());

/** The desk of a piece on screen. */
export const usePieceDesk = (docId: string, unsaved: UnsavedWork): PieceDesk =>
  useLeftDesk(docId, () => createPieceDesk(docId, unsaved));
