/*
 * Takes recorded row changes back inside the caller's transaction. Foreign keys are deferred while
 * the changes are replayed backwards, since rows may return before those they refer to. Third
 * parties need more than a replay: one that returns may meet a newer record of the same party and
 * is merged into it, and one that the action created goes only if nothing names it any more. The
 * merge has to come before the constraints are checked again, and the removal comes last, when the
 * references are final.
 */
import { quote, type Transaction } from "../core/database";
import { changedColumns, type RecordedChange, type Row } from "../core/recorded";
import { isUnnamed } from "../pieces/renewed-parties";
import { matching, type PartyRecord } from "../pieces/third-parties";
import { stands } from "../records/undo-obstacles";

/**
 * Puts rows back as they were, the last change first. What a deletion took along was recorded
 * after it, so references only hold again at the end.
 */
export async function restoreRows(
  tx: Transaction,
  changes: readonly RecordedChange[],
): Promise<void> {
  const references = await referenceNames(tx);
  await tx.run(`SET CONSTRAINTS ${references} DEFERRED`);
  // Undoing these inserts would delete the rows at once, though later pieces may refer to them.
  // removeParties decides about third parties afterwards; sales sources simply stay.
  await restoreEach(
    tx,
    changes.filter((change) => !bringsParty(change) && !bringsSource(change)),
  );
  await joinParties(tx, changes);
  // PostgreSQL checks everything deferred so far at this statement. A broken reference therefore
  // fails here, where the caller can still turn it into a refusal, and not at commit.
  await tx.run(`SET CONSTRAINTS ${references} IMMEDIATE`);
  await removeParties(tx, changes);
}

const bringsParty = ({ table_name, before }: RecordedChange) =>
  table_name === "third_party" && !before;

/** Papers that came since may name the same till: who has none left does no harm. */
const bringsSource = ({ table_name, before }: RecordedChange) =>
  table_name === "sales_source" && !before;

interface ReturnedParty extends PartyRecord {
  readonly id: string;
}

/** Whose record went with his last piece got a new one with the next: what comes back is his there. */
async function joinParties(tx: Transaction, changes: readonly RecordedChange[]): Promise<void> {
  // A change without a row after it was a deletion, so undoing it has just brought that third
  // party back.
  const returned = changes.flatMap(({ table_name, row_id, after }) =>
    table_name === "third_party" && !after ? row_id : [],
  );
  if (returned.length === 0) return;
  const parties = await tx.all<ReturnedParty>("SELECT * FROM third_party WHERE id = ANY ($1)", [
    returned,
  ]);
  for (const { id, name, registration_number, vat_number, country_code } of parties) {
    // Candidates are the parties inserted after this one was first deleted, oldest first. Those
    // returning in the same undo are left out, so two returning records are never merged into each
    // other.
    const since = await tx.all<ReturnedParty>(
      `SELECT party.* FROM third_party party
       JOIN audit_change came ON came.table_name = 'third_party' AND came.row_id = party.id AND came.op = 'insert'
       WHERE party.id <> ALL ($2) AND came.id > (
         SELECT min(id) FROM audit_change WHERE table_name = 'third_party' AND row_id = $1 AND op = 'delete')
       ORDER BY created_at, party.id`,
      [id, returned],
    );
    const [same] = matching(since, {
      name,
      registrationNumber: registration_number ?? undefined,
      vatNumber: vat_number ?? undefined,
      country: country_code,
      address: {},
    });
    // Without a match the returned record stays as it is.
    if (!same) continue;
    // The rows restored a moment ago are moved along with newer ones. Anything still pointing to
    // the old id would stand in the way of the DELETE below.
    for (const table of ["document", "commitment", "journal_entry_line", "lettering_group"]) {
      await tx.run(`UPDATE ${table} SET third_party_id = $2 WHERE third_party_id = $1`, [
        id,
        same.id,
      ]);
    }
    // The surviving record keeps its own email and phone and takes the former ones only where it
    // has none. Two different roles become BOTH. This reads the former row, so it must run before
    // that is deleted.
    await tx.run(
      `UPDATE third_party party SET email = coalesce(party.email, former.email),
         phone = coalesce(party.phone, former.phone),
         role = CASE WHEN party.role = former.role THEN party.role ELSE 'BOTH' END
       FROM third_party former WHERE party.id = $2 AND former.id = $1`,
      [id, same.id],
    );
    await tx.run("DELETE FROM third_party WHERE id = $1", [id]);
  }
}

/** A third party stays as long as other pieces name it, and goes with the last one. */
async function removeParties(tx: Transaction, changes: readonly RecordedChange[]): Promise<void> {
  const brought = changes.flatMap((change) => (bringsParty(change) ? change.row_id : []));
  // Parties named in any changed row, before or after: undoing this action may have removed the
  // last piece that kept them.
  const named = changes.flatMap(({ before, after }) =>
    [before, after].flatMap((row) => row?.third_party_id ?? []),
  );
  // A party goes if this action created it, or if the action that created it was undone earlier
  // and the party stayed for other pieces. In both cases nothing may name it now. Another action
  // still standing that changed the record also keeps it, except for parties that this action
  // created.
  await tx.run(
    `DELETE FROM third_party party
     WHERE (id = ANY ($1) OR id = ANY ($2) AND EXISTS (
         SELECT FROM audit_change JOIN audit_action undo ON undo.undo_of = audit_change.correlation_id
         WHERE table_name = 'third_party' AND row_id = party.id AND op = 'insert'))
       AND ${isUnnamed}
       AND NOT EXISTS (SELECT FROM audit_change change JOIN audit_action later USING (correlation_id)
                       WHERE table_name = 'third_party' AND row_id = party.id AND ${stands("later")}
                         AND row_id <> ALL ($1))`,
    [brought, named],
  );
}

async function referenceNames(tx: Transaction): Promise<string> {
  // SET CONSTRAINTS fails on a constraint that isn't deferrable, so only deferrable ones are
  // listed; those deferred from the start need no switching. Names may recur on several tables,
  // hence DISTINCT.
  const references = await tx.all<{ name: string }>(
    `SELECT DISTINCT conname::text AS name FROM pg_constraint
     WHERE contype = 'f' AND connamespace = 'public'::regnamespace
       AND condeferrable AND NOT condeferred`,
  );
  return references.map(({ name }) => quote(name)).join(", ");
}

async function restoreEach(tx: Transaction, changes: readonly RecordedChange[]): Promise<void> {
  const keys = await primaryKeys(tx);
  // A row that went from A to B and then to C returns to B first, then to A. toReversed copies, so
  // the caller's list keeps its order.
  for (const { table_name, before, after } of changes.toReversed()) {
    const table = quote(table_name);
    const key = (keys.get(table_name) ?? ["id"]).map(quote).join(", ");
    // Lets PostgreSQL turn the recorded JSON into the table's own column types, so no column needs
    // a conversion here.
    const recorded = (parameter: string, columns: string) =>
      `(SELECT ${columns} FROM jsonb_populate_record(NULL::${table}, ${parameter}::jsonb))`;
    // Both states mean an update, only the earlier one a deletion to reinsert, only the later one
    // an insert to delete.
    if (before && after) {
      await updateBack(tx, table, key, before, after, recorded);
    } else if (before) {
      const row = table_name === "journal_entry_header" ? await inExercise(tx, before) : before;
      // The row must return under its old id, which an identity column that is always generated
      // would otherwise reject.
      await tx.run(`INSERT INTO ${table} OVERRIDING SYSTEM VALUE ${recorded("$1", "*")}`, [row]);
    } else if (after) {
      await tx.run(`DELETE FROM ${table} WHERE (${key}) = ${recorded("$1", key)}`, [after]);
    }
  }
}

/** An entry comes back into the exercise that holds its day now: the closing month may have changed since. */
async function inExercise(tx: Transaction, entry: Row): Promise<Row> {
  const exercise = await tx.first<{ exercise_id: string }>(
    "SELECT id AS exercise_id FROM period WHERE type = 'EXERCICE' AND $1 BETWEEN start_date AND end_date",
    [entry.entry_date],
  );
  // If no exercise holds the day, nothing is spread over the entry and it keeps the exercise it
  // was recorded with.
  return { ...entry, ...exercise };
}

async function updateBack(
  tx: Transaction,
  table: string,
  key: string,
  before: Row,
  after: Row,
  recorded: (parameter: string, columns: string) => string,
): Promise<void> {
  // Only columns that this change altered are written, so later edits to other columns of the row
  // survive.
  const columns = changedColumns(before, after).map(quote).join(", ");
  // An empty column list would not be valid SQL.
  if (!columns) return;
  // The row is looked up by the key it had after the change, as the key itself may be among the
  // columns that are put back.
  await tx.run(
    `UPDATE ${table} SET (${columns}) = ${recorded("$1", columns)}
     WHERE (${key}) = ${recorded("$2", key)}`,
    [before, after],
  );
}

async function primaryKeys(tx: Transaction): Promise<Map<string, string[]>> {
  // Key columns come in table order, which needn't be the order of the index; both sides of each
  // comparison use the same list, so they still match.
  const rows = await tx.all<{ table: string; columns: string[] }>(
    `SELECT class.relname::text AS table, array_agg(attname::text ORDER BY attnum) AS columns
     FROM pg_index JOIN pg_class class ON class.oid = indrelid
     JOIN pg_attribute ON attrelid = indrelid AND attnum = ANY (indkey)
     WHERE indisprimary AND relnamespace = 'public'::regnamespace GROUP BY class.relname`,
  );
  return new Map(rows.map(({ table, columns }) => [table, columns]));
}
