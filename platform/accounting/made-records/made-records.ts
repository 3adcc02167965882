import type { Transaction } from "../core/database";
import type { Row, RowChange } from "../core/recorded";
import { Changed } from "../core/ties";
import { followDeposits } from "../deposits/advances";
import { loadAssetRules } from "../pieces/assets";
import { loadCompany } from "../pieces/company-facts";
import { type Correction, loadCorrections, loadRemovals } from "../pieces/corrections";
import { loadPieces } from "../pieces/load";
import { clearParties, followParties, narrowRoles } from "../pieces/renewed-parties";
import { followBills } from "../qualification/remembered-rates";
import { followRates } from "../reconciliation/foreign-payments";
import { clearContracts } from "./contracts";
import { followCreditNotes } from "./credited-equipment";
import { deductLateDeposits } from "./late-deposits";
import { followPurchases } from "./purchased-equipment";
import { followSales } from "./sold-equipment";
import { clearAccounts, followAccounts } from "./statement-account";
import { followReceipts } from "./told-by-receipt";

/**
 * What was made from a reading follows when that is corrected, as long as nothing else rests on it and nobody
 * changed it. This is done before the pieces are examined, which would make it anew. Contracts and payments
 * told by a piece itself follow as it is examined (`contracts.ts`, `outside-bank.ts`).
 */
export async function followReadings(tx: Transaction): Promise<void> {
  await deductLateDeposits(tx);
  const [corrections, removals] = [await withDeposits(tx), await loadRemovals(tx)];
  if (corrections.length + removals.length === 0) return;
  const rules = await loadAssetRules(tx);
  const company = await loadCompany(tx);
  await followSales(tx, corrections, rules);
  await followParties(tx, corrections, removals, company);
  await followAccounts(tx, corrections, removals);
  await followRates(tx, corrections);
}

/** An invoice that takes deposits off has its lines anew, in the words that were put right. */
async function withDeposits(tx: Transaction): Promise<Correction[]> {
  const corrections = await loadCorrections(tx);
  const renewed: string[] = [];
  for (const { piece } of corrections) {
    if (await followDeposits(tx, piece)) renewed.push(piece.id);
  }
  const pieces = new Map((await loadPieces(tx, renewed)).map((piece) => [piece.id, piece]));
  return corrections.map(({ piece, readBefore }) => ({
    piece: pieces.get(piece.id) ?? piece,
    readBefore,
  }));
}

/** Records that may go with the piece that told them. Others that rest on one are examined once more. */
export const leftovers: readonly string[] = [
  "bank_account",
  "commitment",
  "fixed_asset",
  "qualification_pattern",
  "third_party",
];

/**
 * The record of a supplier goes with his only bill, be it deleted or read as somebody else's, and so do contracts,
 * equipment and bank accounts. Tells whether anything went.
 */
export async function clearLeftovers(
  tx: Transaction,
  changes: readonly RowChange[],
): Promise<boolean> {
  /** What these rows no longer say. */
  const left = (table: string, column: string) =>
    changes.flatMap((change) => {
      if (change.table !== table || change.op === "insert") return [];
      const now: Row = change.op === "update" ? change.after : {};
      return change.before[column] === now[column] ? [] : (change.before[column] ?? []);
    });
  const papers = changes.filter(({ table, op }) => table === "document" && op !== "insert");
  const gone = papers.filter(({ op }) => op === "delete").map(({ id }) => id);
  const contracts = changes.filter(
    (change) =>
      change.table === "commitment" &&
      change.op === "update" &&
      gone.some((id) => id === change.before.source_doc_id),
  );
  const turned = papers.flatMap((change) =>
    change.op === "update" && change.before.nature !== change.after.nature
      ? (change.before.third_party_id ?? [])
      : [],
  );
  // Most entries were only written anew.
  const named = new Changed(changes).in("journal_entry_line").where(({ op }) => op === "insert");
  const stillNamed = new Set(named.values("third_party_id"));
  const unnamed = left("journal_entry_line", "third_party_id").filter((id) => !stillNamed.has(id));
  const cleared = [
    await clearContracts(
      tx,
      contracts.map(({ id }) => id),
      papers.map(({ id }) => id),
    ),
    await clearParties(tx, [...left("document", "third_party_id"), ...unnamed]),
    await narrowRoles(tx, [...left("document", "third_party_id"), ...turned]),
    await clearAccounts(tx, left("bank_transaction", "bank_account_id")),
  ];
  const hasFollowed = [
    await followBills(tx, changes),
    await followPurchases(tx, await billsIn(tx, changes)),
    await followCreditNotes(tx, changes),
    await followReceipts(tx, changes),
  ];
  return hasFollowed.includes(true) || cleared.some((count) => count > 0);
}

/** Of which bills equipment may have to follow: all of them when the company's own VAT is another one. */
async function billsIn(tx: Transaction, changes: readonly RowChange[]): Promise<"all" | string[]> {
  const changed = new Changed(changes);
  if (changed.in("fiscal_settings").ids.length > 0) return "all";
  const bills = await tx.all<{ id: string }>(
    `SELECT DISTINCT source_doc_id AS id FROM fixed_asset
     LEFT JOIN document ON document.id = source_doc_id
     WHERE source_doc_id = ANY ($1) OR source_file_id = ANY ($2) OR fixed_asset.id = ANY ($3)`,
    [
      changed.in("document").ids,
      changed.in("source_file").ids,
      changed.in("depreciation_schedule").values("fixed_asset_id"),
    ],
  );
  return bills.map(({ id }) => id);
}
