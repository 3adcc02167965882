import { isDeepStrictEqual } from "node:util";
import type { Reader, Transaction } from "../core/database";
import type { Row, RowChange } from "../core/recorded";
import { isReversed } from "../core/reversed";
import { Changed } from "../core/ties";
import { findAsset, planDepreciation, sellAsset } from "../entries/depreciation-plan";
import { forget } from "../pieces/answers";
import { isReturnable } from "../qualification/credited-assets";
import type { Day } from "../records/days";
import { toCents, total } from "../records/money";
import {
  billedPrice,
  correctPurchase,
  isUnapproved,
  type Purchase,
  removeUnsold,
} from "./purchased-equipment";

interface Bought extends Purchase {
  readonly id: string;
  /** Euros by the credit note that took them off its price. */
  readonly credits: Readonly<Record<string, number>>;
  /** It is there, and booked. */
  readonly is_owned: boolean;
  /** Somebody approved what it lost. */
  readonly is_written_off: boolean;
  /** Recorded at the price of its bill. */
  readonly is_as_billed: boolean;
  readonly residual_value: number;
  readonly is_approved: boolean;
}

interface CreditNote {
  readonly id: string;
  readonly account: string;
  readonly day: Day;
  readonly amount: number;
  readonly is_approved: boolean;
  /** What it takes back, where somebody said so. */
  readonly told: string | null;
  /** What it may take back else. */
  readonly alike: readonly string[];
}

/**
 * A press of 6 000 on which its supplier gives 500 back stands in the register for 5 500, and leaves it once all 6 000
 * are credited. Of two laptops of 1 500 from one shop goes the one that somebody named when he was asked. What it lost
 * until then stays in the years that were closed: a lower price leaves less for the next ones.
 */
export async function followCreditNotes(
  tx: Transaction,
  changes: readonly RowChange[],
): Promise<boolean> {
  const changed = new Changed(changes);
  const touched = new Set(
    [
      ...changed.in("fixed_asset").values("account_code"),
      ...changed.in("journal_entry_line").values("account_code"),
      ...(await accountsOf(tx, changed.telling("journal_entry_header", "decision").ids)),
    ].filter((account) => /^2[0-7]/.test(String(account))),
  );
  if (touched.size === 0) return false;
  let hasFollowed = await bringBack(tx);
  const assets = await loadBought(tx, [...touched]);
  const notes = assets.length > 0 ? await loadCreditNotes(tx, [...touched]) : [];
  const known = new Map(
    assets.flatMap(({ id, credits }) => Object.keys(credits).map((note) => [note, id])),
  );
  const takenBackBy = ({ id, told, alike }: CreditNote) =>
    told ?? known.get(id) ?? (alike.length === 1 ? alike[0] : undefined);
  for (const asset of assets) {
    const taken = notes.filter((note) => takenBackBy(note) === asset.id);
    const isTold = taken.some(({ told }) => told);
    if (!asset.is_owned || !(asset.is_as_billed || isTold)) continue;
    const credits = Object.fromEntries(taken.map(({ id, amount }) => [id, amount]));
    const left = toCents(asset.amount) - total(Object.values(credits));
    if (left <= 0) {
      // Before all is approved, its bill would ask for the equipment again.
      const note = taken.at(-1);
      if (!note || ![asset, ...taken].every((one) => one.is_approved)) continue;
      if (asset.is_written_off) {
        await sellAsset(tx, asset.id, { day: note.day, price: note.amount, piece: note.id });
      } else {
        await sendBack(tx, asset.id, note.id);
      }
      hasFollowed = true;
      continue;
    }
    const isKept = left > toCents(asset.residual_value);
    if (!isKept || isDeepStrictEqual(credits, asset.credits)) continue;
    await tx.run(
      "UPDATE fixed_asset SET metadata = metadata || jsonb_build_object('credits', $2::jsonb) WHERE id = $1",
      [asset.id, credits],
    );
    await correctPurchase(tx, asset.id, asset);
    hasFollowed = true;
  }
  return hasFollowed;
}

/** The credit note keeps what it took out of the register, in case that it is taken back itself. */
async function sendBack(tx: Transaction, asset: string, note: string): Promise<void> {
  await tx.run(
    `UPDATE document SET metadata = document.metadata || jsonb_build_object('sent_back', to_jsonb(fixed_asset))
     FROM fixed_asset WHERE fixed_asset.id = $1 AND document.id = $2`,
    [asset, note],
  );
  await removeUnsold(tx, asset);
}

/** Equipment is there again when the credit note is gone that took it away; which one it takes is asked anew. */
async function bringBack(tx: Transaction): Promise<boolean> {
  const notes = await tx.all<{ id: string; asset: Row }>(
    `SELECT id, metadata->'sent_back' AS asset FROM document
     WHERE nature = 'AVOIR_FOURNISSEUR' AND metadata ? 'sent_back' AND stage <> 'done'`,
  );
  for (const { id, asset } of notes) {
    await tx.run("UPDATE document SET metadata = metadata - 'sent_back' WHERE id = $1", [id]);
    await forget(tx, id, "asset_credited");
    await tx.run(
      "INSERT INTO fixed_asset SELECT * FROM jsonb_populate_record(NULL::fixed_asset, $1::jsonb)",
      [asset],
    );
    await planDepreciation(tx, await findAsset(tx, String(asset.id)));
  }
  return notes.length > 0;
}

async function accountsOf(tx: Reader, entries: readonly string[]): Promise<string[]> {
  if (entries.length === 0) return [];
  const lines = await tx.all<{ account: string }>(
    "SELECT DISTINCT account_code AS account FROM journal_entry_line WHERE header_id = ANY ($1)",
    [entries],
  );
  return lines.map(({ account }) => account);
}

const loadBought = (tx: Reader, accounts: readonly unknown[]) =>
  tx.all<Bought>(
    `SELECT fixed_asset.id, acquisition_date AS day, account_code AS account,
       fixed_asset.label, ${billedPrice} AS amount, residual_value,
       coalesce(fixed_asset.metadata->'credits', '{}') AS credits,
       ${billedPrice} = (fixed_asset.metadata #>> '{bill,amount}')::numeric AS is_as_billed,
       NOT ${isUnapproved} AS is_written_off, disposal_date IS NULL AND EXISTS (
         SELECT 1 FROM journal_entry_header header JOIN journal_entry_line line ON header_id = header.id
         WHERE source_doc_id = bill.id AND decision <> 'REJECTED'
           AND line.account_code = fixed_asset.account_code AND debit > 0) AS is_owned,
       NOT EXISTS (SELECT 1 FROM journal_entry_header
         WHERE source_doc_id = bill.id AND decision = 'PENDING') AS is_approved
     FROM fixed_asset JOIN document bill ON bill.id = source_doc_id
     WHERE account_code = ANY ($1) AND third_party_id IS NOT NULL
     ORDER BY fixed_asset.created_at, fixed_asset.id`,
    [accounts],
  );

const loadCreditNotes = (tx: Reader, accounts: readonly unknown[]) =>
  tx.all<CreditNote>(
    `SELECT note.*, ARRAY(
       SELECT fixed_asset.id FROM fixed_asset JOIN document bill ON bill.id = source_doc_id
       WHERE ${isReturnable("note.party", "note.account", "note.day")}) AS alike
     FROM (
       SELECT document.id, document.third_party_id AS party, doc_date AS day, account_code AS account,
         (SELECT id FROM fixed_asset
          WHERE id = document.metadata #>> '{answers,asset_credited,answer}') AS told, document.created_at,
         sum(credit - debit) AS amount, bool_and(decision = 'APPROVED') AS is_approved
       FROM document JOIN journal_entry_header header ON source_doc_id = document.id
       JOIN journal_entry_line line ON header_id = header.id
       WHERE nature = 'AVOIR_FOURNISSEUR' AND account_code = ANY ($1) AND decision <> 'REJECTED'
         AND NOT document.metadata ? 'sent_back'
         AND NOT EXISTS (SELECT FROM fixed_asset WHERE metadata->>'sold_by' = document.id) AND NOT ${isReversed("header.id")}
       GROUP BY document.id, account_code) AS note
     ORDER BY created_at, id`,
    [accounts],
  );
