/*
 * Turns the planned depreciation that is due into entries that wait for approval, dated at the end
 * of a period. The shares due are read and grouped by asset, and each group becomes a generated
 * piece, then an entry that refers to it. At last the shares are tied to the header of that entry,
 * which makes the plan count them as posted. Everything runs in the caller's transaction, so a
 * failure midway leaves no piece without its entry if the caller rolls back.
 */
import { accounts } from "../core/accounts";
import type { Transaction } from "../core/database";
import { notFound } from "../core/refusal";
import { dueDepreciation } from "../periods/unbooked-assets";
import { refuseUnended } from "../periods/year-end";
import type { Day } from "../records/days";
import { groupBy } from "../records/group";
import { natureLabel } from "../records/labels";
import { total } from "../records/money";
import type { PeriodType } from "../records/periods";
import { removeSoldAssets, writeOffAccount } from "./asset-exits";
import { saveGeneratedPiece } from "./generated-piece";
import { loadChart } from "./load-chart";
import type { Chart } from "./rules/chart";
import { credit, debit, type Entry } from "./rules/entry";
import { savePending } from "./store";

interface DueDepreciation {
  /**
   * Of the row in the schedule, not of the asset: the update at the end finds the shares by it.
   */
  readonly id: number;
  readonly asset: string;
  readonly label: string;
  readonly account_code: string;
  readonly amount: number;
}

/**
 * One entry for each asset, for everything that it lost by the end of a period, and one for each
 * that left the company.
 */
export async function postDepreciation(tx: Transaction, periodId: string): Promise<void> {
  const period = await tx.first<EndedPeriod & { start: Day; type: PeriodType }>(
    `SELECT start_date AS start, end_date AS "end", metadata->>'label' AS label, type
     FROM period WHERE id = $1`,
    [periodId],
  );
  if (!period) throw notFound("Cette période n’existe pas.");
  // Comes before the first write, so that a refusal leaves nothing behind.
  await refuseUnended(tx, { type: period.type, end_date: period.end }, "adjustments");
  const chart = await loadChart(tx);
  await bookDue(tx, period, chart);
  await removeSoldAssets(tx, period, chart);
}

/** The same for one asset, whose entry on this day went with its former price. */
export async function postAgain(tx: Transaction, asset: string, day: Day): Promise<void> {
  // A month, a quarter and an exercise can end on the same day. True sorts after false, so the
  // descending order puts the exercise first, and its label goes into the justification.
  const period = await tx.first<EndedPeriod>(
    `SELECT end_date AS "end", metadata->>'label' AS label FROM period
     WHERE end_date = $1 ORDER BY type = 'EXERCICE' DESC LIMIT 1`,
    [day],
  );
  // Where no period ends on that day, nothing is booked.
  if (period) await bookDue(tx, period, await loadChart(tx), asset);
}

interface EndedPeriod {
  readonly end: Day;
  readonly label: string;
}

async function bookDue(
  tx: Transaction,
  period: EndedPeriod,
  chart: Chart,
  only: string | null = null,
): Promise<void> {
  // Shares of earlier periods that are still due are caught up with: 400 from one exercise and
  // 1,200 from the next give a single entry of 1,600. Without `only` the comparison gives null,
  // which `coalesce` turns into true, so every asset passes.
  const due = await tx.all<DueDepreciation>(
    `SELECT id, asset, label, account_code, amount FROM (${dueDepreciation}) due
     WHERE period_end <= $1 AND coalesce(asset = $2, true)
     ORDER BY acquisition_date, asset, period_end`,
    [period.end, only],
  );
  for (const parts of groupBy(due, ({ asset }) => asset).values()) {
    // The parts differ in period and amount but share the label and account of their asset, so the
    // first speaks for all.
    const [asset] = parts;
    if (!asset) continue;
    const amount = total(parts.map((part) => part.amount));
    const entry: Entry = {
      journal: "OD",
      date: period.end,
      label: `Amortissement ${asset.label}`,
      reference: natureLabel("OD"),
      voucherDate: period.end,
      lines: [
        debit(accounts.depreciation, amount),
        credit(chart.nearest(writeOffAccount(asset.account_code)), amount),
      ],
    };
    const piece = await saveGeneratedPiece(tx, {
      entry,
      kind: "amortissement",
      justification: `Dotation aux amortissements, ${period.label}`,
    });
    const header = await savePending(tx, entry, { source_doc_id: piece, source_txn_id: null });
    // Has to cover all the parts that were summed. A share left without its header would count as
    // not posted, and the next planning would delete it and plan it again.
    await tx.run("UPDATE depreciation_schedule SET posted_header_id = $2 WHERE id = ANY ($1)", [
      parts.map(({ id }) => id),
      header,
    ]);
  }
}
