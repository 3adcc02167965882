import { link, mkdir } from "node:fs/promises";
import { dirname, join } from "node:path";
import pg from "pg";

/** How the rows of a table are copied: `place` and `top` keep what must be unique apart. */
interface Copied {
  readonly table: string;
  readonly place?: string;
  readonly top?: string;
  /** Columns that the copy `n` has from them. */
  readonly changed?: string;
  readonly where?: string;
}

const identity = { place: "id", top: "max(id) OVER ()", changed: "'id', place + n * top" };
/**
 * What nobody has paid or read yet is there once: a payment that comes later is for one of them. So is what was paid by
 * a movement that waits for approval, which has no copies either.
 */
const waiting = `CREATE TEMPORARY TABLE waiting ON COMMIT DROP AS
  (SELECT id FROM v_open_doc_balance WHERE left_to_pay <> 0 EXCEPT SELECT doc_id FROM reconciliation_item)
  UNION SELECT id FROM document WHERE stage IN ('pending', 'extracted')
  UNION SELECT doc_id FROM reconciliation_item item JOIN reconciliation_group recon ON recon.id = group_id
    JOIN bank_transaction txn ON txn.id = txn_id LEFT JOIN journal_entry_header entry ON entry.id = txn.header_id
    WHERE doc_id IS NOT NULL AND entry.decision IS DISTINCT FROM 'APPROVED'`;
const isSettled = (column: string) => `(${column} IN (SELECT id FROM waiting)) IS NOT TRUE`;
const approved = `SELECT id FROM journal_entry_header
  WHERE decision = 'APPROVED' AND ${isSettled("source_doc_id")}`;
const booked = `SELECT id FROM bank_transaction WHERE header_id IN (${approved})`;
const moment = (column: string) => ({
  place: `extract(epoch FROM ${column})`,
  top: `extract(epoch FROM max(${column}) OVER () - min(${column}) OVER ()) + 1`,
});

/** In the order of their references. */
const tables: readonly Copied[] = [
  { table: "bank_account" },
  { table: "third_party" },
  {
    table: "source_file",
    where: `id NOT IN (SELECT source_file_id FROM document WHERE source_file_id IS NOT NULL AND id IN (SELECT id FROM waiting))`,
  },
  // Settled work alone: 80 times the open questions would be no larger company, but a worse one.
  {
    table: "document",
    changed: "'stage', 'done', 'blocking_reasons', NULL",
    where: isSettled("id"),
  },
  { table: "fixed_asset", where: isSettled("source_doc_id") },
  { table: "commitment", where: isSettled("source_doc_id") },
  {
    table: "journal_entry_header",
    // Without a gap after the last one, though some have no copies.
    place: `row_number() OVER (PARTITION BY exercise_id ORDER BY ecriture_num::bigint)
      - count(*) OVER (PARTITION BY exercise_id)
      + (SELECT max(ecriture_num::bigint) FROM journal_entry_header h
        WHERE h.exercise_id = journal_entry_header.exercise_id)`,
    top: "count(*) OVER (PARTITION BY exercise_id)",
    changed: "'ecriture_num', (place + n * top)::bigint::text",
    where: `id IN (${approved})`,
  },
  {
    table: "journal_entry_line",
    where: `header_id IN (${approved})`,
  },
  { table: "bank_transaction", where: `header_id IN (${approved})` },
  {
    table: "depreciation_schedule",
    ...identity,
    where: `fixed_asset_id IN (SELECT id FROM fixed_asset WHERE ${isSettled("source_doc_id")})
      AND (posted_header_id IN (${approved})) IS NOT FALSE`,
  },
  {
    table: "commitment_schedule",
    ...identity,
    where: `commitment_id IN (SELECT id FROM commitment WHERE ${isSettled("source_doc_id")})
      AND (paid_txn_id IN (${booked})) IS NOT FALSE`,
  },
  {
    table: "document_link",
    ...identity,
    where: `${isSettled("parent_id")} AND ${isSettled("child_id")}`,
  },
  { table: "reconciliation_group", where: `txn_id IN (${booked})` },
  {
    table: "reconciliation_item",
    where: `group_id IN (SELECT id FROM reconciliation_group WHERE txn_id IN (${booked}))`,
  },
  {
    table: "lettering_group",
    place: "pg_temp.number_of(code)",
    top: "max(pg_temp.number_of(code)) OVER (PARTITION BY account_code)",
    changed: "'code', pg_temp.code_of((place + n * top)::integer)",
  },
  {
    table: "lettering_item",
    ...identity,
    where: `entry_line_id IN (SELECT id FROM journal_entry_line WHERE header_id IN (${approved}))`,
  },
  {
    table: "audit_action",
    ...moment("action_at"),
    changed: "'action_at', to_timestamp(place - n * top)",
  },
  // Rows that are numbered have other numbers in the copies.
  {
    table: "audit_change",
    ...identity,
    where: "row_id !~ '^[0-9]+$' AND table_name !~ '^(commitment|fixed_asset)'",
  },
];

/** Codes of lettered lines go from AA to ZZ, then from AAA on. */
const codes = `
CREATE FUNCTION pg_temp.number_of(code text) RETURNS bigint LANGUAGE sql AS $$
  SELECT sum((ascii(letter) - 64) * 26 ^ (length(code) - place))::bigint - 26
  FROM regexp_split_to_table(code, '') WITH ORDINALITY AS part (letter, place) $$;
CREATE FUNCTION pg_temp.code_of(number integer) RETURNS text LANGUAGE plpgsql AS $$
DECLARE
  rest integer := number + 26;
  code text := '';
BEGIN
  WHILE rest > 0 LOOP
    code := chr(65 + (rest - 1) % 26) || code;
    rest := (rest - 1) / 26;
  END LOOP;
  RETURN code;
END $$;`;

/**
 * "¤" stands for the copy's number in six digits, "§" for the number as it is written. The zeros before "¤" keep
 * copies apart from originals: of thousands of random ids, one now and then begins with a copy's six digits.
 */
const marks: readonly (readonly [pattern: string, replacement: string])[] = [
  [
    String.raw`\m((?:ba|tp|sf|doc|fa|com|jeh|jel|btx|rg|ri|lg|act)_)[0-9a-f]{12}(?=[0-9a-f]{20}\M)`,
    "\\1000000¤",
  ],
  ['("sha256": ")[0-9a-f]{12}', "\\1000000¤"],
  [String.raw`(\mFR76\d{17})\d{6}\M`, "\\1¤"],
  [String.raw`(\m[A-Z]{2,3}-20\d\d-\d{4})\M`, "\\1-§"],
  // Names with an invoice number have the copy's in it.
  [String.raw`("storage_url": "[^"]*)(?<!-§)(\.\w+")`, "\\1 §\\2"],
  ['("(?:emetteur|counterparty)": "[^"]*)"', '\\1 §"'],
];

/**
 * Copies everything that the tools wrote and the user approved, so many times, straight in the database: 50,000 pieces
 * would take them hours. The copies have the same days and amounts, with third parties, a bank
 * account and numbers of their own, and the files of the originals under new names.
 */
export async function multiplyBooks(address: string, folder: string, times: number): Promise<void> {
  const client = new pg.Client(address);
  await client.connect();
  const triggers = (state: "ENABLE" | "DISABLE") =>
    client.query(tables.map(({ table }) => `ALTER TABLE ${table} ${state} TRIGGER USER`).join(";"));
  const files = async () => {
    const sql = "SELECT id, storage_url FROM source_file WHERE storage_url IS NOT NULL";
    return (await client.query<{ id: string; storage_url: string }>(sql)).rows;
  };
  try {
    const originals = new Map(
      (await files()).map((file) => [file.id.slice(-20), file.storage_url]),
    );
    const { rows } = await client.query<{ names: string }>(
      String.raw`SELECT string_agg(regexp_replace(name, '([.()&+*?])', '\\\1', 'g'), '|') AS names
                 FROM third_party`,
    );
    const parties = [`"(${rows[0]?.names})"`, '"\\1 §"'] as const;
    await client.query("BEGIN");
    await client.query(codes);
    await client.query(waiting);
    await triggers("DISABLE");
    for (const copied of tables) await multiply(client, copied, [...marks, parties], times);
    await client.query("COMMIT");
    await triggers("ENABLE");
    await client.query("VACUUM ANALYZE");
    for (const { id, storage_url } of await files()) {
      const original = originals.get(id.slice(-20));
      if (!original || original === storage_url) continue;
      await mkdir(dirname(join(folder, storage_url)), { recursive: true });
      await link(join(folder, original), join(folder, storage_url));
    }
  } finally {
    await client.end();
  }
}

async function multiply(
  client: pg.Client,
  { table, place = "0", top = "0", changed = "", where = "true" }: Copied,
  replaced: typeof marks,
  times: number,
): Promise<void> {
  const marked = replaced.reduce(
    (text, [pattern, replacement]) =>
      `regexp_replace(${text}, ${pg.escapeLiteral(pattern)}, ${pg.escapeLiteral(replacement)}, 'g')`,
    `to_jsonb(${table})::text`,
  );
  await client.query(
    `CREATE TEMPORARY TABLE original ON COMMIT DROP AS
     SELECT ${marked} AS row, ${place} AS place, ${top} AS top FROM ${table} WHERE ${where}`,
  );
  await client.query(
    `INSERT INTO ${table} OVERRIDING SYSTEM VALUE
     SELECT copy.* FROM generate_series(1, ${times}) AS n, original,
       jsonb_populate_record(NULL::${table},
         replace(replace(row, '¤', lpad(n::text, 6, '0')), '§', n::text)::jsonb
         || jsonb_build_object(${changed})) AS copy`,
  );
  await client.query("DROP TABLE original");
  if (changed.startsWith("'id'")) {
    await client.query(
      `SELECT setval(pg_get_serial_sequence('${table}', 'id'), (SELECT max(id) FROM ${table}))`,
    );
  }
}
