import { cameAlong, isUntouched } from "../core/came-along";
import type { Reader, Transaction } from "../core/database";
import { isReversed } from "../core/reversed";
import { inWork, type TiesOf } from "../core/ties";
import type { Correction, Removal } from "../pieces/corrections";
import type { StatementFacts } from "../pieces/facts";
import { loadPieces } from "../pieces/load";
import { changesMovement } from "../pieces/movements";
import { isIban } from "../records/check-digits";
import { plainName } from "../records/names";

/** Answers for a statement without an IBAN: an account that isn't known yet, or none any more. */
export const newAccount = "new";
export const toBeChosen = "ask";

/** The company's account that a statement is about; a new one for an unknown IBAN. */
export async function accountOf(
  tx: Transaction,
  documentId: string,
  facts: StatementFacts,
  chosen: string | undefined,
): Promise<string | undefined> {
  return (await bookedAccount(tx, documentId)) ?? (await accountTold(tx, facts, chosen));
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

async function accountTold(
  tx: Transaction,
  facts: StatementFacts,
  chosen: string | undefined,
): Promise<string | undefined> {
  if (chosen === toBeChosen) return undefined;
  const accounts = await tx.all<{ id: string; bank_name: string | null; iban: string | null }>(
    "SELECT id, bank_name, iban FROM bank_account ORDER BY created_at, id",
  );
  const { bank, iban } = facts;
  const known = accounts.find((account) => iban && account.iban === iban);
  if (known) return known.id;
  const former = iban && (await formerAccount(tx, iban));
  if (former) return former;
  // A slip of a key must not open an account.
  if (iban && isIban(iban)) {
    return openAccount(tx, facts);
  }
  if (chosen && accounts.some(({ id }) => id === chosen)) return chosen;
  const meant = accounts.filter((account) => iban && account.iban && isSlip(iban, account.iban));
  const named = accounts.filter(
    ({ bank_name }) => bank && bank_name && plainName(bank_name) === plainName(bank),
  );
  // Files that banks export often tell neither.
  const unnamed = !iban && accounts.length === 1 && !(bank && accounts[0]?.bank_name);
  const [only, ...others] = meant.length > 0 ? meant : unnamed ? accounts : named;
  return others.length === 0 ? only?.id : undefined;
}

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

/** An account may bear another IBAN since its statements came: it is the same one. */
async function formerAccount(tx: Reader, iban: string): Promise<string | undefined> {
  const account = await tx.first<{ id: string }>(
    `SELECT bank_account_id AS id FROM document JOIN source_file file ON file.id = source_file_id
     JOIN bank_transaction txn ON document_id = document.id
     WHERE ${isOfAccount("$1")} AND bank_account_id IS NOT NULL
     ORDER BY document.created_at DESC, txn.id LIMIT 1`,
    [iban],
  );
  return account?.id;
}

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
       AND NOT EXISTS (SELECT FROM bank_transaction WHERE bank_account_id = account.id)
       AND NOT EXISTS (SELECT FROM journal_entry_line WHERE bank_account_id = account.id)
       AND NOT EXISTS (SELECT FROM document JOIN source_file file ON file.id = source_file_id
         WHERE ${isOfAccount("account.iban")})`,
    [ids],
  );
}

/** One key wrong, missing or too many, or two exchanged: accounts of one bank differ by more. */
function isSlip(typed: string, meant: string): boolean {
  let [first, last] = [0, -1];
  while (first < typed.length && typed[first] === meant[first]) first += 1;
  const most = Math.min(typed.length, meant.length) - first;
  while (-last <= most && typed.at(last) === meant.at(last)) last -= 1;
  const between = (text: string) => text.slice(first, text.length + last + 1);
  const [wrong, right] = [between(typed), between(meant)];
  const isExchanged = wrong.length === 2 && wrong === [...right].reverse().join("");
  return isExchanged || Math.max(wrong.length, right.length) <= 1;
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
