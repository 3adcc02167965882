import { accounts } from "../core/accounts";
import type { Transaction } from "../core/database";
import { leavingAssets } from "../periods/unbooked-assets";
import type { Day } from "../records/days";
import { natureLabel } from "../records/labels";
import { negate, subtract, toCents } from "../records/money";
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

/** Account of what was written off: the asset's own with an 8 in second place, 28183 for 2183. */
export function writeOffAccount(asset: string): string {
  return `28${asset.slice(1)}`;
}

/**
 * Takes them out with what they lost so far; what was left of their price is a charge. A computer of 1 500 that was
 * refunded after it lost 68 cost nothing: these 68 come back.
 */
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
    const left = subtract(price, writtenOff);
    const date = day < start ? end : day;
    const entry: Entry = {
      journal: "OD",
      date,
      label: `Sortie ${label}`,
      reference: natureLabel("OD"),
      voucherDate: day,
      lines: [
        debit(chart.nearest(writeOffAccount(account_code)), writtenOff),
        left > 0
          ? debit(accounts.assetLeft, left)
          : credit(accounts.depreciationBack, negate(left)),
        credit(account_code, price),
      ].filter(({ amount }) => amount !== 0),
    };
    const piece = await saveGeneratedPiece(tx, {
      entry,
      kind: "autre",
      justification: "Immobilisation cédée, rendue ou mise au rebut",
      metadata: { removes: id },
    });
    await savePending(tx, entry, { source_doc_id: piece, source_txn_id: null });
  }
}
