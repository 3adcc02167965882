import { accounts } from "../core/accounts";
import type { Transaction } from "../core/database";
import type { Day } from "../records/days";
import { natureLabel } from "../records/labels";
import { subtract, toCents } from "../records/money";
import { endedStages } from "../records/stages";
import { saveGeneratedPiece } from "./generated-piece";
import type { Chart } from "./rules/chart";
import { credit, debit, type Entry } from "./rules/entry";
import { savePending } from "./store";

interface LeavingAsset {
  readonly id: string;
  readonly label: string;
  readonly account_code: string;
  readonly day: Day;
  readonly price: number;
  readonly written_off: number;
}

/** Account of what was written off: the asset's own with an 8 in second place. */
export function writeOffAccount(asset: string): string {
  return `28${asset.slice(1)}`;
}

/** Condition in SQL on `asset`: its purchase wasn't taken back. */
export const isBought = `NOT EXISTS (
  SELECT 1 FROM document purchase
  WHERE purchase.id = asset.source_doc_id AND purchase.stage IN ${endedStages})`;

/** Assets that were sold or scrapped, and still stand in the books. */
export const leavingAssets = `
  SELECT asset.id, label, account_code, disposal_date AS day, acquisition_amount AS price,
    coalesce((SELECT sum(amount) FROM depreciation_schedule WHERE fixed_asset_id = asset.id), 0)
      AS written_off
  FROM fixed_asset asset
  WHERE disposal_date > (SELECT books_begin()) AND ${isBought} AND NOT EXISTS (
    SELECT 1 FROM document WHERE metadata->>'removes' = asset.id
      AND stage NOT IN ${endedStages})`;

/** Takes them out with what they lost so far; what was left of their price is a charge. */
export async function removeSoldAssets(
  tx: Transaction,
  { start, end }: { readonly start: Day; readonly end: Day },
  chart: Chart,
): Promise<void> {
  const leaving = await tx.all<LeavingAsset>(
    `SELECT * FROM (${leavingAssets}) leaving WHERE day <= $1 ORDER BY day, id`,
    [end],
  );
  for (const { id, label, account_code, day, ...amounts } of leaving) {
    const [price, writtenOff] = [toCents(amounts.price), toCents(amounts.written_off)];
    const date = day < start ? end : day;
    const entry: Entry = {
      journal: "OD",
      date,
      label: `Sortie ${label}`,
      reference: natureLabel("OD"),
      voucherDate: day,
      lines: [
        debit(chart.nearest(writeOffAccount(account_code)), writtenOff),
        debit(accounts.assetLeft, subtract(price, writtenOff)),
        credit(account_code, price),
      ].filter(({ amount }) => amount !== 0),
    };
    const piece = await saveGeneratedPiece(tx, {
      entry,
      kind: "autre",
      justification: "Immobilisation cédée ou mise au rebut",
      metadata: { removes: id },
    });
    await savePending(tx, entry, { source_doc_id: piece, source_txn_id: null });
  }
}
