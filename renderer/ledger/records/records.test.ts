/*
 * Pins down how bank movements, their reconciliation groups and their ledger entries are put into
 * the French words and figures of the ledger screens. Small builders make partial records and cast
 * them to the full types, so a case names just the fields it is about. The cases call the helpers
 * directly on those plain objects, without rendering or a database. Statement helpers get
 * movements, groups and linked pieces together, because a reversal or a group can change what a
 * movement's own status says.
 */
import { expect, test } from "vitest";
import type { BankTransactionRecord } from "../../../platform/accounting/records/bank";
import type { JournalEntry } from "../../../platform/accounting/records/entries";
import type { LinkedPiece } from "../../../platform/accounting/records/pieces";
import type {
  ReconciliationGroup,
  ReconciliationItem,
} from "../../../platform/accounting/records/reconciliation";
import { formatCurrencyAmount, formatFxRate, truncateIban } from "./amounts";
import { operationRows } from "./operations";
import {
  counterpartOf,
  directReconciliationText,
  documentReconciledAmount,
  formatDirectCategoryLabel,
  reconciliationModePresentation,
  settlementStatus,
} from "./presentation";
import {
  entriesTakenBack,
  statementAccountingProgress,
  statementAccountingRow,
  statementActiveApprovedAccountingCount,
  statementAnnotationLockedOperationIndices,
  statementOpenTransactions,
  statementReconciliationProgress,
  statementReconciliationState,
} from "./statement";

/**
 * Overrides replace a whole top-level field: passing metadata drops the empty default instead of
 * merging into it. The cast lets the remaining fields stay undefined.
 */
const group = (more: Partial<ReconciliationGroup>) =>
  ({
    source_kind: "BANK",
    owner_account: "455",
    metadata: {},
    items: [],
    ...more,
  }) as ReconciliationGroup;

// Rows with two signals fix which one wins: a cash source is told before a lost document, and
// SETTLEMENT_455 turns the prefix of a direct category from Direct into CCA.
test.each<[Partial<ReconciliationGroup>, string]>([
  [{ source_kind: "CASH", metadata: { lost_document: true } }, "Caisse · Paiement 530"],
  [{ source_kind: "CCA" }, "CCA · Paiement 455"],
  [{ source_kind: "CCA", owner_account: "108" }, "Exploitant · Paiement 108"],
  [
    { owner_account: "108", metadata: { direct_category: "versement_cca" } },
    "Direct · Apport personnel",
  ],
  [{ metadata: { mode: "SETTLEMENT_455", direct_category: "urssaf" } }, "CCA · URSSAF"],
  [{ metadata: { mode: "TXN_TO_TXN" }, paired_bank: "Livret" }, "Virement · Livret"],
  [{ metadata: { lost_document: true } }, "Pièce perdue"],
  [{ metadata: { direct_category: "frais_de_port" } }, "Direct · Frais De Port"],
])("%o is told as %s", (more, text) => {
  expect(directReconciliationText(group(more))).toBe(text);
});

test("an ordinary group counts what it settles", () => {
  // Empty objects are enough here, since the expected label depends on how many items there are.
  const items = [{}, {}] as ReconciliationItem[];
  expect(reconciliationModePresentation(group({ items })).label).toBe(
    "1 mouvement · 2 contreparties",
  );
  expect(formatDirectCategoryLabel(undefined)).toBe("Direct");
});

test("what needs no piece tells what it was for, also beside other parts of a movement", () => {
  const part = (direct_category: string) => ({ role: "DIRECT", metadata: { direct_category } });
  const told = (...items: readonly object[]) =>
    counterpartOf(group({ items: items as never })).label;
  // The fee carries no direct_category, so it adds nothing to the label and doesn't hide the part
  // beside it.
  expect(told({ role: "FEE", metadata: {} }, part("urssaf"))).toBe("Direct · URSSAF");
  // Two parts share the category urssaf, yet it is told once.
  expect(told(part("assurance"), part("urssaf"), part("urssaf"))).toBe(
    "Direct · Assurance, URSSAF",
  );
});

test("only its own items settle a piece, whatever their sign, until money goes back", () => {
  const item = (role: string, amount: number, doc_id: string | null, gives_back = false) =>
    ({
      role,
      amount,
      doc_id,
      is_current_document: doc_id === "a",
      gives_back,
    }) as ReconciliationItem;
  const items = [
    item("PAYMENT", 120.1, "a"),
    item("CREDIT_NOTE", -50.2, "a"),
    item("PAYMENT", 80, "b"),
    item("FEE", 2, null),
    item("PAYMENT", 20.3, "a", true),
  ];
  // For piece a: 120.1 + 50.2 - 20.3 = 150. The credit note counts by its absolute value, the item
  // that gives back is subtracted, and piece b and the fee stay out. toBe compares exactly, so a
  // floating-point remainder would fail.
  expect(documentReconciledAmount([group({ items })], "a")).toBe(150);
});

test.each([
  ["a payment of all", false, 120, "Rapproché", "success"],
  ["a payment of a part", false, 50, "Paiement partiel", "warning"],
  ["a payment that went back", false, 0, "Remboursé", "warning"],
  ["what went back", true, 0, "Remboursement", "warning"],
])("%s leaves a piece of 120 so", (_, gives_back, reconciled, label, tone) => {
  // The item has no amount: the reconciled sum comes in through settled. With 0 reconciled,
  // gives_back alone tells the refunded piece from the refund.
  const items = [{ role: "PAYMENT", doc_id: "a", gives_back }] as ReconciliationItem[];
  const settled = { reconciled, expected: 120 };
  expect(settlementStatus(group({ items }), "a", settled)).toEqual({ label, tone });
});

/**
 * Ids, header ids and extract_index share one number, so a reversal of h2 aims at movement t2. The
 * negative default amount makes sums show whether they use absolute values.
 */
const movement = (
  extract_index: number,
  accounting_workflow_status: BankTransactionRecord["accounting_workflow_status"],
  more: Partial<BankTransactionRecord> = {},
) =>
  ({
    id: `t${extract_index}`,
    accounting_header_id: `h${extract_index}`,
    accounting_workflow_status,
    amount: -10.1,
    metadata: {},
    extract_index,
    ...more,
  }) as BankTransactionRecord;

test("a statement is as far as its movements; what was reversed is open again", () => {
  const movements = [
    movement(1, "approved"),
    movement(2, "approved"),
    movement(3, "waiting_471_pending_repostable", { group_id: "g" }),
    movement(4, "unposted", { metadata: { unreconciled_inflow: { status: "pending_review" } } }),
  ];
  const reversal = { kind: "REVERSAL", decision: "APPROVED", reversal_of_header_id: "h2" };
  const linked = [reversal] as LinkedPiece[];

  // This count looks at workflow statuses alone, so movement 2 stays approved although its entry
  // was reversed. The waiting 471 status counts as pending, which gives 3 posted out of 4.
  expect(statementAccountingProgress(movements)).toEqual({
    total: 4,
    posted: 3,
    approved: 2,
    pending: 1,
    rejected: 0,
  });
  // Here the approved reversal counts: h2 is taken out, which leaves h1.
  expect(statementActiveApprovedAccountingCount(movements, linked)).toBe(1);
  // The set holds extract_index values, not positions in the array; movement 1 would otherwise be
  // 0.
  expect([...statementAnnotationLockedOperationIndices(movements, linked)]).toEqual([1]);
  // Approval doesn't make a movement reconciled. Movement 3 counts through its group_id and
  // movement 4 through its pending review, so 10.10 + 10.10 = 20.20, added in cents.
  expect(statementReconciliationProgress(movements, [])).toEqual({
    totalTransactions: 4,
    reconciledTransactions: 2,
    reconciledAmount: 20.2,
  });
});

test("with the entry of a movement go its corrections and the other side of a transfer, each once", () => {
  const entry = (id: string, decision = "APPROVED") =>
    ({ header: { id, decision, source_txn_id: "t1" }, lines: [] }) as unknown as JournalEntry;
  const reversal = { kind: "REVERSAL", decision: "APPROVED", reversal_of_header_id: "former" };
  const detail = {
    journal_entries: [
      entry("former"),
      entry("own"),
      entry("correction"),
      entry("draft", "PENDING"),
    ],
    linked_ods: { parents: [], children: [reversal as LinkedPiece] },
    reconciliation_groups: [group({ txn_id: "t1", metadata: { paired_txn_id: "t2" } })],
  };
  // The former entry is already reversed and the draft isn't approved, which leaves own and
  // correction. The paired transfer adds one: 2 + 1 = 3.
  expect(entriesTakenBack({ id: "t1" }, detail)).toBe(3);
  // The pairing is read from the group whose txn_id is the movement itself, so asking from the
  // paired side finds neither entries nor a group.
  expect(entriesTakenBack({ id: "t2" }, detail)).toBe(0);
});

test("the entry of a movement is approved once, and taken back once", () => {
  const entry = {
    header: { id: "h1", decision: "APPROVED" },
    lines: [],
  } as unknown as JournalEntry;
  // No stage is set, so the decision decides. Any reversal of this header that isn't rejected
  // blocks further actions, even one still waiting for approval.
  const reversal = (decision: string) =>
    [{ id: "r", kind: "REVERSAL", decision, reversal_of_header_id: "h1" }] as LinkedPiece[];
  const told = (...given: Parameters<typeof statementAccountingRow>) => {
    const { state, action } = statementAccountingRow(...given);
    return [state, action?.kind];
  };
  // Without an entry the header id falls back to the movement's accounting_header_id, h1, so
  // approval is still offered.
  const pending = movement(1, "direct_posted_pending_approval");
  expect(told(pending, undefined, [])).toEqual(["À valider", "approve"]);
  expect(told(movement(1, "waiting_471_pending_repostable"), undefined, [])).toEqual([
    "Attente 471",
    undefined,
  ]);
  const approved = movement(1, "approved");
  expect(told(approved, entry, [])).toEqual(["Validée", "reverse"]);
  expect(told(approved, entry, reversal("APPROVED"))).toEqual(["Contrepassée", undefined]);
  expect(told(approved, entry, reversal("REJECTED"))).toEqual(["Validée", "reverse"]);
});

test("only movements that nobody decided on are passed over", () => {
  // Movement 1 alone passes. The others drop out by group, by pending review, by an approved entry
  // that nobody reversed, and by a zero amount. With an approved reversal of h4, movement 4 would
  // be open again.
  const movements = [
    movement(1, "unposted"),
    movement(2, "unposted", { group_id: "g" }),
    movement(3, "unposted", { metadata: { unreconciled_inflow: { status: "pending_review" } } }),
    movement(4, "approved"),
    movement(5, "unposted", { amount: 0 }),
  ];
  expect(statementOpenTransactions(movements, [], []).map(({ id }) => id)).toEqual(["t1"]);
});

test("a part without its piece leaves the rest of its movement open", () => {
  const paid = movement(1, "direct_posted_pending_approval", { amount: -168.41 });
  const items = [
    { role: "PAYMENT", amount: 167.07 },
    { role: "FX_DIFF", amount: 1.34 },
  ] as ReconciliationItem[];
  const state = (some: typeof items) =>
    statementReconciliationState(paid, group({ items: some }))[0];
  // The PAYMENT role settles this, not the matching sum: one item with a role outside the
  // piece-less ones makes the remainder 0.
  expect(state(items)).toBe("Rapproché");
  // With the payment gone, FX_DIFF explains just its own share: 168.41 - 1.34 = 167.07.
  expect(state(items.slice(1))).toBe("Reste 167,07");
  expect(state([{ role: "DIRECT", amount: 4 }] as typeof items)).toBe("Reste 164,41");
});

test("lines of a statement are read however they were written", () => {
  const rows = operationRows([
    { libelle: "Ancien solde", montant: "100" },
    { type: "mouvement", libelle: "Solde de tout compte", montant: "abc", sens: "debit" },
    "no line",
    { libelle: "Nouveau solde", montant: 70 },
  ]);
  // An entry that isn't an object still yields an empty row, so later lines keep their positions.
  // An explicit type beats a label that begins with Solde, an unreadable amount becomes null
  // rather than 0, and a missing sens reads as CREDIT.
  expect(rows.map(({ type, label, amount, sens }) => [type, label, amount, sens])).toEqual([
    ["SOLDE", "Solde initial", 100, "CREDIT"],
    ["MOUVEMENT", "Solde de tout compte", null, "DEBIT"],
    ["MOUVEMENT", "", null, "CREDIT"],
    ["SOLDE", "Solde final", 70, "CREDIT"],
  ]);
});

test("amounts, rates and accounts are written in one way", () => {
  // The dot in the pattern accepts whichever single character separates the thousands, such as a
  // no-break space.
  expect(formatCurrencyAmount(1234.5, " usd ")).toMatch(/^1.234,50 USD$/);
  expect(formatCurrencyAmount(1, "EURO")).toBeUndefined();
  // The quotient is about 1.1692703 and is cut to five decimals, while 0.92 isn't padded with
  // zeros. A rate of 0 has no text.
  expect([0.92, 168.41 / 144.03, 0].map(formatFxRate)).toEqual(["0,92", "1,16927", undefined]);
  expect(truncateIban("FR7630006000011234567890189")).toBe("FR76•••0189");
  expect(truncateIban("FR76 3000 6000 0112 3456 7890 189")).toBe("FR76•••0189");
});
