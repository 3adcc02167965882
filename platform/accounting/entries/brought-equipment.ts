/*
 * Books equipment that came in without a bill as a contribution: its price is debited to the
 * asset's account and credited to the owner's. Piece and asset point at each other, the piece by
 * "brings" in its metadata and the asset by source_doc_id, and an existing booking is found again
 * through these two. After a change to the asset the entry is booked anew, booked for the first
 * time or withdrawn, and a piece is checked for locks before its entry is touched.
 */
import { ownerAccount } from "../core/accounts";
import type { Reader, Transaction } from "../core/database";
import { companyOn, loadCompany } from "../pieces/company-facts";
import { refuseLocked } from "../pieces/data";
import type { Day } from "../records/days";
import { natureLabel } from "../records/labels";
import { toCents } from "../records/money";
import { type Asset, findAsset } from "./depreciation-plan";
import { removeGeneratedPiece, saveGeneratedPiece } from "./generated-piece";
import { credit, debit, type Entry } from "./rules/entry";

interface Brought {
  readonly label: string;
  readonly account: string;
  readonly price: number;
  readonly day: Day;
  /** The piece by which it came into the books. */
  readonly piece: string | null;
}

/**
 * An asset acquired before the books begin takes their first day instead. The piece stays null
 * when the source document doesn't bring equipment or no longer counts.
 */
const findBrought = (tx: Reader, id: string) =>
  tx.first<Brought>(
    `SELECT label, account_code AS account, acquisition_amount AS price,
       greatest(acquisition_date, books_begin()) AS day,
       (SELECT id FROM document
        WHERE id = source_doc_id AND metadata ? 'brings' AND counts(document)) AS piece
     FROM fixed_asset WHERE id = $1`,
    [id],
  );

/** Equipment without a paper may stand in the balances that a company brought along. */
export async function isInAccounts(tx: Reader, id: string): Promise<boolean> {
  // Compares the account's whole balance with the prices of all its assets not yet disposed of.
  // Two assets of 1,000 and 500 need 1,500 there: with 1,000, neither is held. Trailing zeros are
  // cut, so 2183 and 218300 are one account.
  const found = await tx.first<{ is_held: boolean }>(
    `SELECT coalesce((
         SELECT sum(debit - credit) FROM journal_entry_line
         JOIN journal_entry_header header ON header.id = header_id
         WHERE decision <> 'REJECTED' AND header_id NOT IN (SELECT repeated_balances())
           AND rtrim(journal_entry_line.account_code, '0') = rtrim(asset.account_code, '0')), 0)
       >= (SELECT sum(acquisition_amount) FROM fixed_asset
           WHERE rtrim(account_code, '0') = rtrim(asset.account_code, '0') AND disposal_date IS NULL) AS is_held
     FROM fixed_asset asset WHERE id = $1`,
    [id],
  );
  // An unknown id counts as not held, and so does the null that the comparison gives when every
  // asset on the account was disposed of.
  return found?.is_held ?? false;
}

/** What the owner had before has no bill: the company owes him its worth, and a sole trader puts it in. */
export async function bookBrought(tx: Transaction, id: string): Promise<void> {
  const asset = await findBrought(tx, id);
  if (!asset) return;
  const { label, account, day, piece } = asset;
  const price = toCents(asset.price);
  if (piece) await refuseLocked(tx, piece);
  const entry: Entry = {
    journal: "OD",
    date: day,
    label: `Apport ${label}`,
    reference: natureLabel("OD"),
    voucherDate: day,
    lines: [
      debit(account, price),
      credit(ownerAccount(companyOn(await loadCompany(tx), day)), price),
    ],
  };
  const saved = await saveGeneratedPiece(
    tx,
    {
      entry,
      kind: "autre",
      justification: "Équipement que vous aviez déjà, apporté pour sa valeur de ce jour",
      metadata: { brings: id },
    },
    piece,
  );
  // Without this link findBrought would see no piece, and the next change would not find the
  // booking.
  await tx.update("fixed_asset", id, { source_doc_id: saved });
}

/** The entry follows what is put right, and goes once another piece tells of the equipment. */
export async function followBrought(
  tx: Transaction,
  before: Asset,
  isTold: boolean | undefined,
): Promise<void> {
  const { id, source_doc_id } = before;
  // The caller has saved its change by now: before is the earlier state, and this reads the
  // current one.
  const after = await findAsset(tx, id);
  if (after.source_doc_id !== source_doc_id) await withdrawBrought(tx, source_doc_id);
  const isBooked = Boolean((await findBrought(tx, id))?.piece);
  const isOther = (["acquisition_date", "acquisition_amount", "account_code"] as const).some(
    (field) => before[field] !== after[field],
  );
  // A booked contribution is booked again only for a new date, price or account. One that isn't
  // booked needs isTold and an asset without any source piece.
  if (isBooked ? isOther : isTold && !after.source_doc_id) await bookBrought(tx, id);
}

/** It was no contribution after all: another piece tells of it, or it goes. */
export async function withdrawBrought(tx: Transaction, piece: string | null): Promise<void> {
  const brought = await tx.first(
    "SELECT 1 FROM document WHERE id = $1 AND metadata ? 'brings' AND counts(document)",
    [piece],
  );
  if (!piece || !brought) return;
  await refuseLocked(tx, piece);
  await tx.run("DELETE FROM journal_entry_header WHERE source_doc_id = $1", [piece]);
  await removeGeneratedPiece(tx, piece);
}
