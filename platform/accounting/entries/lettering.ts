import { accounts, isKeptByThirdParty } from "../core/accounts";
import type { Transaction } from "../core/database";
import { findCredits } from "../reconciliation/credits";
import { groupBy } from "../records/group";
import { abs, add, type Cents, subtract, toCents, toEuros } from "../records/money";
import { readLine, type StoredEntry } from "./store";

/** A final line on the account of a third party: debits count up, credits down. */
interface OpenLine {
  readonly id: string;
  readonly account: string;
  readonly thirdPartyId: string | null;
  readonly amount: Cents;
}

interface Lettering {
  readonly account: string;
  readonly thirdPartyId: string | null;
  /** False while a part of one of these lines is still open. */
  readonly balanced: boolean;
  readonly parts: readonly { readonly line: string; readonly amount: Cents }[];
}

/** Ties debits and credits of one debt together, as far as they cover each other. */
export function letter(lines: readonly OpenLine[]): Lettering | undefined {
  const [first] = lines;
  const sideOf = (sign: 1 | -1) => lines.filter(({ amount }) => amount * sign > 0);
  const sizeOf = (side: readonly OpenLine[]) => abs(add(...side.map(({ amount }) => amount)));
  const debits = sideOf(1);
  const credits = sideOf(-1);
  const covered = Math.min(sizeOf(debits), sizeOf(credits)) as Cents;
  if (!first || covered === 0) return undefined;
  const parts = [...fill(debits, covered), ...fill(credits, covered)];
  return {
    account: first.account,
    thirdPartyId: first.thirdPartyId,
    balanced: parts.every(({ line, amount }) =>
      lines.some((one) => one.id === line && Math.abs(one.amount) === amount),
    ),
    parts,
  };
}

function fill(lines: readonly OpenLine[], whole: Cents): Lettering["parts"] {
  let left = whole;
  return lines.flatMap(({ id, amount }) => {
    const part = Math.min(left, Math.abs(amount)) as Cents;
    left = subtract(left, part);
    return part > 0 ? [{ line: id, amount: part }] : [];
  });
}

/** AA, AB … AZ, BA … ZZ, AAA. */
export function codeAfter(code: string | undefined): string {
  if (!code) return "AA";
  const last = code.at(-1) ?? "Z";
  if (last !== "Z") return code.slice(0, -1) + String.fromCharCode(last.charCodeAt(0) + 1);
  return code.length === 1 ? "AA" : `${codeAfter(code.slice(0, -1))}A`;
}

interface PieceLine {
  readonly piece: string;
  readonly id: string;
  readonly account_code: string;
  readonly third_party_id: string | null;
  readonly amount: number;
}

/** Letters what was approved of pieces and of their payments. */
export async function letterPieces(tx: Transaction, pieceIds: readonly string[]): Promise<void> {
  // A payment has one line for each piece, in the order of its items.
  const lines = await tx.all<PieceLine>(
    `WITH settlement AS (
       SELECT recon.id, txn_id, metadata->>'entry_id' AS entry_id FROM reconciliation_group recon
       WHERE id IN (SELECT group_id FROM reconciliation_item WHERE doc_id = ANY ($1))
     ), paid AS (
       SELECT settlement.id, doc_id, item.amount, third_party_id, nature, row_number() OVER (
         PARTITION BY settlement.id, third_party_id, item.amount ORDER BY item_no) AS place
       FROM settlement JOIN reconciliation_item item ON group_id = settlement.id
       JOIN document ON document.id = doc_id
     ), payment AS (
       SELECT settlement.id, line.id AS line_id, account_code, third_party_id, debit - credit AS amount,
         entry_date, row_number() OVER (PARTITION BY settlement.id, third_party_id, debit + credit
                            ORDER BY header.created_at, line_no) AS place
       FROM settlement JOIN standing_entries() header
         ON source_txn_id = txn_id OR header.id = settlement.entry_id
       JOIN journal_entry_line line ON header_id = header.id
       WHERE third_party_id IS NOT NULL AND decision = 'APPROVED'
     )
     SELECT doc_id AS piece, line_id AS id, account_code, payment.third_party_id, payment.amount,
       entry_date
     FROM paid JOIN payment USING (id, place)
     WHERE doc_id = ANY ($1) AND paid.amount = abs(payment.amount)
       -- Opening balances and former books belong to nobody, their lines do.
       AND (paid.third_party_id = payment.third_party_id
         OR nature = 'OPENING_BALANCES' OR nature LIKE 'FEC_%')
     UNION ALL
     SELECT coalesce(settled_doc_id, source_doc_id), line.id, account_code, third_party_id, debit - credit, entry_date
     FROM standing_entries() header JOIN journal_entry_line line ON header_id = header.id
     WHERE (settled_doc_id = ANY ($1) OR source_doc_id = ANY ($1) AND settled_doc_id IS NULL)
       AND source_txn_id IS NULL AND third_party_id IS NOT NULL
       AND header.id NOT IN (SELECT entry_id FROM settlement WHERE entry_id IS NOT NULL)
       AND decision = 'APPROVED'
     ORDER BY entry_date, id`,
    [pieceIds],
  );
  const debts = groupBy(lines, ({ piece, account_code, third_party_id }) =>
    [piece, account_code, third_party_id].join(" "),
  );
  for (const debt of debts.values()) await replaceLettering(tx, debt.map(openLine));
  await letterCleared(tx, [...new Set(lines.flatMap((line) => line.third_party_id ?? []))]);
}

/**
 * Whose account holds nothing any more owes nothing, whatever ended the debt: a credit note, or an entry
 * that gives it up.
 */
async function letterCleared(tx: Transaction, thirdPartyIds: readonly string[]): Promise<void> {
  const lines = await tx.all<Omit<PieceLine, "piece">>(
    `WITH final AS (
       SELECT line.id, account_code, third_party_id, debit - credit AS amount, entry_date, source_doc_id
       FROM journal_entry_line line JOIN standing_entries() header ON header.id = header_id
       WHERE third_party_id = ANY ($1) AND account_code ~ '^4[01]' AND decision = 'APPROVED'
         AND header.id NOT IN (SELECT repeated_balances())
     ), cleared AS (
       SELECT account_code, third_party_id FROM final
       GROUP BY account_code, third_party_id HAVING sum(amount) = 0 AND NOT EXISTS (
         -- A piece whose own payment waits for approval isn't ended by what else was paid.
         SELECT FROM final own JOIN reconciliation_item ON doc_id = own.source_doc_id
         JOIN reconciliation_group recon ON recon.id = group_id
         JOIN journal_entry_header payment ON source_txn_id = txn_id OR payment.id = recon.metadata->>'entry_id'
         -- Balances taken over are those of many.
         JOIN journal_entry_line paid ON paid.header_id = payment.id AND paid.third_party_id = own.third_party_id
         WHERE own.third_party_id = final.third_party_id AND payment.decision = 'PENDING'))
     SELECT final.id, account_code, third_party_id, amount, entry_date FROM cleared JOIN final USING (account_code, third_party_id)
     WHERE NOT EXISTS (
       SELECT 1 FROM lettering_item JOIN lettering_group lettered ON lettered.id = group_id
       WHERE entry_line_id = final.id AND is_balanced)
     ORDER BY entry_date, id`,
    [thirdPartyIds],
  );
  const debts = groupBy(lines, (line) => `${line.account_code} ${line.third_party_id}`);
  for (const debt of debts.values()) {
    if (!(await isServicePaidInAdvance(tx, debt))) await replaceLettering(tx, debt.map(openLine));
  }
}

/**
 * VAT on services is due with their payment: money that was paid too much before has to be told as theirs, or
 * no return would ever count it.
 */
async function isServicePaidInAdvance(
  tx: Transaction,
  lines: readonly Omit<PieceLine, "piece">[],
): Promise<boolean> {
  const services = await tx.all<{ id: string }>(
    `SELECT DISTINCT document.id
     FROM journal_entry_line line JOIN journal_entry_header header ON header.id = header_id
     JOIN document ON document.id = source_doc_id
     JOIN v_open_doc_balance balance ON balance.id = document.id
     WHERE line.id = ANY ($1) AND left_to_pay > 0 AND original_currency IS NULL AND EXISTS (
       SELECT 1 FROM journal_entry_line WHERE header_id = header.id AND account_code = $2)`,
    [lines.map(({ id }) => id), accounts.vatWaiting],
  );
  for (const { id } of services) {
    if ((await findCredits(tx, id)).length > 0) return true;
  }
  return false;
}

function openLine(line: Omit<PieceLine, "piece">): OpenLine {
  return {
    id: line.id,
    account: line.account_code,
    thirdPartyId: line.third_party_id,
    amount: toCents(line.amount),
  };
}

/** An entry and its reversal cover each other; what the entry was lettered with is open again. */
export async function letterReversal(
  tx: Transaction,
  original: StoredEntry,
  reversal: StoredEntry,
): Promise<void> {
  const rows = await tx.all<{ id: string; line: StoredEntry["lines"][number] }>(
    `SELECT id, to_jsonb(line) AS line FROM journal_entry_line line
     WHERE header_id = ANY ($1) ORDER BY header_id, line_no`,
    [[original.id, reversal.id]],
  );
  const lines = rows.map(({ id, line }) => {
    const { account, amount, thirdPartyId = null } = readLine(line);
    return { id, account, amount, thirdPartyId };
  });
  const debts = groupBy(
    lines.filter(({ account }) => isKeptByThirdParty(account)),
    ({ account, thirdPartyId }) => `${account} ${thirdPartyId}`,
  );
  for (const debt of debts.values()) await replaceLettering(tx, debt);
}

async function replaceLettering(tx: Transaction, lines: readonly OpenLine[]): Promise<void> {
  const next = letter(lines);
  const before = await tx.all<{ id: string; code: string; balanced: boolean; parts: object }>(
    `SELECT lettered.id, code, is_balanced AS balanced,
       (SELECT jsonb_object_agg(entry_line_id, amount) FROM lettering_item
        WHERE group_id = lettered.id) AS parts
     FROM lettering_group lettered
     WHERE id IN (SELECT group_id FROM lettering_item WHERE entry_line_id = ANY ($1)) ORDER BY id`,
    [lines.map(({ id }) => id)],
  );
  const [known] = before;
  const parts = Object.fromEntries(
    (next?.parts ?? []).map(({ line, amount }) => [line, toEuros(amount)]),
  );
  if (known && before.length === 1 && known.balanced === next?.balanced) {
    const stored = new Map(Object.entries(known.parts));
    const same = Object.entries(parts).every(([line, amount]) => stored.get(line) === amount);
    if (same && stored.size === next.parts.length) return;
  }
  await tx.run("DELETE FROM lettering_group WHERE id = ANY ($1)", [before.map(({ id }) => id)]);
  if (!next) return;
  const last = await tx.first<{ code: string }>(
    // Other programs have codes of their own: "az", "AA-2".
    `SELECT code FROM lettering_group WHERE account_code = $1 AND code ~ '^[A-Z]+$'
     ORDER BY length(code) DESC, code DESC LIMIT 1`,
    [next.account],
  );
  const group = await tx.insert("lettering_group", {
    account_code: next.account,
    third_party_id: next.thirdPartyId,
    code: known?.code ?? codeAfter(last?.code),
    is_balanced: next.balanced,
    lettered_at: await today(tx),
  });
  for (const { line, amount } of next.parts) {
    await tx.insert("lettering_item", {
      group_id: group,
      entry_line_id: line,
      amount: toEuros(amount),
    });
  }
}

async function today(tx: Transaction): Promise<string | undefined> {
  return (await tx.first<{ day: string }>("SELECT current_date AS day"))?.day;
}
