import { cameAlong, isUntouched } from "../core/came-along";
import type { Reader, Transaction } from "../core/database";
import { notFound } from "../core/refusal";
import { isReversed } from "../core/reversed";
import { inWork, type TiesOf } from "../core/ties";
import type { Correction, Removal } from "../pieces/corrections";
import type { StatementFacts } from "../pieces/facts";
import { loadPieces } from "../pieces/load";
import { changesMovement } from "../pieces/movements";
import { isIban } from "../records/check-digits";
import { possibleAccounts } from "./possible-accounts";
import { type AccountDoubt, newAccount, toBeChosen, whichAccount } from "./which-account";

/** The company's account that a statement is about, or why nobody can tell; a new one for an unknown IBAN. */
export async function accountOf(
  tx: Transaction,
  documentId: string,
  facts: StatementFacts,
  chosen: string | undefined,
): Promise<string | AccountDoubt> {
  const { iban } = facts;
  const booked = await bookedAccount(tx, documentId);
  if (booked) return booked;
  const known = iban && chosen !== toBeChosen && (await accountWith(tx, iban));
  if (known) return known;
  const found = whichAccount(facts, await possibleAccounts(tx, documentId, facts), chosen);
  if (found === newAccount) return openAccount(tx, facts);
  if (typeof found === "string" && iban) await bearIban(tx, found, iban);
  return found;
}

/** What was approved stays on its account, whatever became of that account's IBAN. */
async function bookedAccount(tx: Transaction, documentId: string): Promise<string | undefined> {
  const booked = await tx.first<{ id: string }>(
    `SELECT bank_account_id AS id FROM bank_transaction txn
     JOIN journal_entry_header header ON source_txn_id = txn.id AND decision = 'APPROVED'
     WHERE document_id = $1 AND bank_account_id IS NOT NULL AND NOT ${isReversed("header.id")}
     LIMIT 1`,
    [documentId],
  );
  return booked?.id;
}

/** An account that has statements with this IBAN, or had some when it bore it. */
async function accountWith(tx: Reader, iban: string): Promise<string | undefined> {
  const known = await tx.first<{ id: string; is_used: boolean }>(
    `SELECT id, EXISTS (SELECT FROM bank_transaction WHERE bank_account_id = account.id) AS is_used
     FROM bank_account account WHERE iban = $1`,
    [iban],
  );
  if (known) return known.is_used ? known.id : undefined;
  const former = await tx.first<{ id: string }>(
    `SELECT bank_account_id AS id FROM document JOIN source_file file ON file.id = source_file_id
     JOIN bank_transaction txn ON document_id = document.id
     WHERE ${isOfAccount("$1")} AND bank_account_id IS NOT NULL
     ORDER BY document.created_at DESC, txn.id LIMIT 1`,
    [iban],
  );
  return former?.id;
}

/** The account that somebody named for a statement. */
export async function chooseAccount(
  tx: Transaction,
  facts: StatementFacts,
  chosen: string,
): Promise<string> {
  if (chosen === newAccount) {
    const known = await tx.first<{ id: string }>("SELECT id FROM bank_account WHERE iban = $1", [
      facts.iban ?? null,
    ]);
    return known?.id ?? openAccount(tx, facts);
  }
  if (!(await tx.first("SELECT 1 FROM bank_account WHERE id = $1", [chosen]))) {
    throw notFound("Ce compte bancaire n’existe pas.");
  }
  return chosen;
}

/** One that was added by hand for this IBAN, and holds nothing, was meant to be the same account. */
async function bearIban(tx: Transaction, id: string, iban: string): Promise<void> {
  if (!isIban(iban)) return;
  await tx.run(
    `DELETE FROM bank_account account WHERE iban = $2 AND id <> $1 AND ${holdsNothing}
       AND EXISTS (SELECT FROM bank_account WHERE id = $1 AND iban IS NULL)`,
    [id, iban],
  );
  await tx.run(
    `UPDATE bank_account SET iban = $2 WHERE id = $1 AND iban IS NULL
       AND NOT EXISTS (SELECT FROM bank_account WHERE iban = $2)`,
    [id, iban],
  );
}

/** In SQL, of an `account`. */
const holdsNothing = `NOT EXISTS (SELECT FROM bank_transaction WHERE bank_account_id = account.id)
  AND NOT EXISTS (SELECT FROM journal_entry_line WHERE bank_account_id = account.id)`;

export async function openAccount(tx: Transaction, facts: StatementFacts): Promise<string> {
  const { bank, iban } = facts;
  const fec_account = await accountOfFormerBooks(tx);
  const isFirst = !(await tx.first("SELECT FROM bank_account"));
  return tx.insert("bank_account", {
    label: usualLabel(facts) ?? (isFirst ? "Compte courant" : "Autre compte"),
    bank_name: bank,
    iban: iban && isIban(iban) ? iban : undefined,
    fec_account,
  });
}

/** Where another program's entries know one bank alone, its account goes on under the same number. */
async function accountOfFormerBooks(tx: Reader): Promise<string | null> {
  const former = await tx.first<{ code: string | null }>(
    `SELECT CASE WHEN count(DISTINCT account_code) = 1 THEN min(account_code) END AS code
     FROM journal_entry_line
     WHERE account_code LIKE '512%' AND bank_account_id IS NULL
       AND NOT EXISTS (SELECT FROM bank_account)`,
  );
  return former?.code && /^512[0-9]{1,5}$/.test(former.code) ? former.code : null;
}

const usualLabel = ({ bank, iban }: StatementFacts) =>
  bank ?? (iban ? `Compte ${iban.slice(-4)}` : undefined);

/**
 * An account that was opened by a misread statement bears the IBAN, and the bank's name, that this one prints;
 * after a deleted one, the name that its other statements print.
 */
export async function followAccounts(
  tx: Transaction,
  corrections: readonly Correction[],
  removals: readonly Removal[],
): Promise<void> {
  for (const { readBefore } of removals) {
    if (readBefore.kind !== "statement") continue;
    const [other] = await tx.all<{ id: string }>(
      `SELECT document.id FROM document JOIN source_file file ON file.id = source_file_id
       WHERE ${isOfAccount("$1")} ORDER BY document.created_at, document.id LIMIT 1`,
      [readBefore.iban],
    );
    const [left] = other ? await loadPieces(tx, [other.id]) : [];
    if (left?.facts.kind === "statement") await renameAccount(tx, readBefore, left.facts);
  }
  for (const { piece, readBefore } of corrections) {
    const { facts } = piece;
    if (facts.kind !== "statement" || readBefore.kind !== "statement" || !facts.iban) continue;
    if (facts.iban !== readBefore.iban && isIban(facts.iban)) {
      await tx.run(
        `UPDATE bank_account account SET iban = $3
         WHERE iban = $2 AND NOT EXISTS (SELECT FROM bank_account WHERE iban = $3)
           AND ${cameAlong("bank_account", "account.id")}
           AND NOT EXISTS (SELECT FROM bank_transaction
             WHERE bank_account_id = account.id AND document_id IS DISTINCT FROM $1)
           AND NOT EXISTS (SELECT FROM document JOIN source_file file ON file.id = source_file_id
             WHERE document.id <> $1 AND ${isOfAccount("$2")})`,
        [piece.id, readBefore.iban, facts.iban],
      );
    }
    await renameAccount(tx, readBefore, facts);
    // Of a quiet month no movement leaves it.
    if (facts.iban !== readBefore.iban) {
      const misread = await tx.all<{ id: string }>("SELECT id FROM bank_account WHERE iban = $1", [
        readBefore.iban,
      ]);
      await clearAccounts(
        tx,
        misread.map(({ id }) => id),
      );
    }
  }
}

/** In SQL: a statement that prints this IBAN. */
const isOfAccount = (iban: string) => `nature = 'RELEVE_BANCAIRE'
  AND upper(replace(extract_json->>'iban', ' ', '')) = ${iban}`;

async function renameAccount(
  tx: Transaction,
  former: StatementFacts,
  now: StatementFacts,
): Promise<void> {
  await tx.run(
    `UPDATE bank_account account SET label = $3, bank_name = $5
     WHERE iban = $1 AND label = $2 AND bank_name IS NOT DISTINCT FROM $4
       AND (label, bank_name) IS DISTINCT FROM ($3, $5)
       AND ${cameAlong("bank_account", "account.id")}`,
    [now.iban, usualLabel(former), usualLabel(now), former.bank ?? null, now.bank ?? null],
  );
}

/** One that a misread paper has opened goes with its last movement. */
export async function clearAccounts(tx: Transaction, ids: readonly unknown[]): Promise<number> {
  if (ids.length === 0) return 0;
  return tx.run(
    `DELETE FROM bank_account account
     WHERE id = ANY ($1) AND ${isUntouched("bank_account", "account.id")}
       AND ${holdsNothing}
       AND NOT EXISTS (SELECT FROM document JOIN source_file file ON file.id = source_file_id
         WHERE ${isOfAccount("account.iban")})`,
    [ids],
  );
}

/** The account of a statement may be recorded after it, or opened by the next one, which prints its IBAN. */
export const accountTies: TiesOf = (changed) => [
  [
    changed.telling("bank_account", "bank_name", "iban").ids,
    `SELECT id FROM document
     WHERE cardinality($::text[]) > 0 AND nature = 'RELEVE_BANCAIRE' AND ${inWork}`,
  ],
  [
    changed.where(changesMovement).values("bank_account_id"),
    `SELECT id FROM document WHERE cardinality($::text[]) > 0 AND ${inWork}
       AND blocking_reasons @> '[{"code": "iban_missing"}]'`,
  ],
];
