import { isDeepStrictEqual } from "node:util";
import type { Reader, Transaction } from "../core/database";
import type { RowChange } from "../core/recorded";
import { isReversed } from "../core/reversed";
import { Changed } from "../core/ties";
import { groupBy } from "../records/group";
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
  readonly party: string;
  /** Euros by the credit note that took them off its price. */
  readonly credits: Readonly<Record<string, number>>;
  /** Recorded at the price that its bill brought into the books, with nothing approved since. */
  readonly is_free: boolean;
  readonly residual_value: number;
  readonly is_approved: boolean;
}

interface CreditNote {
  readonly id: string;
  readonly party: string;
  readonly account: string;
  readonly amount: number;
  readonly is_approved: boolean;
}

/**
 * What a credit note takes off the account of equipment comes off its price in the register too, and what was sent
 * back as a whole leaves it. Which one that is, only a supplier of whom nothing else stands there tells; else the
 * year's end asks to compare both.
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
  const assets = await loadBought(tx, [...touched]);
  const notes = assets.length > 0 ? await loadCreditNotes(tx, [...touched]) : [];
  const isFor = (asset: Bought) => (note: CreditNote) =>
    note.party === asset.party && note.account === asset.account;
  let hasFollowed = false;
  for (const alike of groupBy(assets, ({ party, account }) => `${party} ${account}`).values()) {
    const known = new Set(alike.flatMap(({ credits }) => Object.keys(credits)));
    for (const asset of alike) {
      const taken = notes
        .filter(isFor(asset))
        .filter(({ id }) => id in asset.credits || (alike.length === 1 && !known.has(id)));
      const credits = Object.fromEntries(taken.map(({ id, amount }) => [id, amount]));
      if (!asset.is_free) continue;
      const left = toCents(asset.amount) - total(Object.values(credits));
      if (left <= 0) {
        // Before all is approved, its bill would ask for the equipment again.
        if (![asset, ...taken].every((one) => one.is_approved)) continue;
        await removeUnsold(tx, asset.id);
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
  }
  return hasFollowed;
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
    `SELECT fixed_asset.id, third_party_id AS party, acquisition_date AS day, account_code AS account,
       fixed_asset.label, ${billedPrice} AS amount, residual_value,
       coalesce(fixed_asset.metadata->'credits', '{}') AS credits,
       disposal_date IS NULL AND ${isUnapproved} AND EXISTS (
         SELECT 1 FROM journal_entry_header header JOIN journal_entry_line line ON header_id = header.id
         WHERE source_doc_id = bill.id AND decision <> 'REJECTED'
           AND line.account_code = fixed_asset.account_code AND debit = ${billedPrice}) AS is_free,
       NOT EXISTS (SELECT 1 FROM journal_entry_header
         WHERE source_doc_id = bill.id AND decision = 'PENDING') AS is_approved
     FROM fixed_asset JOIN document bill ON bill.id = source_doc_id
     WHERE account_code = ANY ($1) AND third_party_id IS NOT NULL
     ORDER BY fixed_asset.created_at, fixed_asset.id`,
    [accounts],
  );

const loadCreditNotes = (tx: Reader, accounts: readonly unknown[]) =>
  tx.all<CreditNote>(
    `SELECT document.id, document.third_party_id AS party, account_code AS account,
       sum(credit - debit) AS amount, bool_and(decision = 'APPROVED') AS is_approved
     FROM document JOIN journal_entry_header header ON source_doc_id = document.id
     JOIN journal_entry_line line ON header_id = header.id
     WHERE nature = 'AVOIR_FOURNISSEUR' AND account_code = ANY ($1) AND decision <> 'REJECTED'
       AND NOT ${isReversed("header.id")}
     GROUP BY document.id, account_code ORDER BY document.created_at, document.id`,
    [accounts],
  );
