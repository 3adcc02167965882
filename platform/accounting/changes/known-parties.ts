import type { Reader } from "../core/database";
import type { Row, RowChange } from "../core/recorded";
import { placeOf, recordTexts } from "./printed-texts";

/**
 * What is known of the party that a row tells of, whatever the agent adds now: a record follows the party's own
 * papers, and an invoice the record.
 */
export async function knownOfParty(
  tx: Reader,
  change: RowChange,
  changes: readonly RowChange[],
): Promise<string> {
  const texts =
    change.table === "third_party"
      ? [
          ...(await toldByPapers(tx, change.id, {
            isPlaced: (await formerPlaces(tx, change.id)).some(([street]) => street),
          })),
          ...(await followedName(tx, change)),
        ]
      : await recordedBefore(tx, change.id, changes);
  return texts.join("\n");
}

/**
 * Anybody may write in a customer's name that he moved: once his record (for an invoice) or an invoice told
 * where he is, papers from others no longer do. What they call him is judged apart.
 */
async function toldByPapers(
  tx: Reader,
  party: string,
  { but = "", isPlaced = false } = {},
): Promise<readonly string[]> {
  const told = await tx.all<{ text: string }>(
    `WITH paper AS (
       SELECT extract_json, extract_json ? 'facture' AS is_own,
         jsonb_build_array(extract_json #> '{sender,address}', extract_json #> '{receiver,address}') AS places,
         jsonb_build_array(extract_json #> '{sender,nom}', extract_json #> '{receiver,nom}', extract_json->'emetteur') AS names
       FROM document JOIN source_file file ON file.id = source_file_id
       WHERE third_party_id = $1 AND file.id <> $2
     )
     SELECT DISTINCT text #>> '{}' AS text
     FROM paper
     CROSS JOIN jsonb_path_query(jsonb_build_array(extract_json->'sender', extract_json->'receiver',
       extract_json->'emetteur', extract_json #> '{facture,client}'), '$.** ? (@.type() == "string")') text
     WHERE is_own OR NOT names @> text
       AND (text NOT IN (SELECT jsonb_path_query(places, '$.** ? (@.type() == "string")'))
         OR NOT ($3 OR EXISTS (SELECT FROM paper WHERE concat(
           extract_json #>> '{facture,client,address,line1}', extract_json #>> '{facture,client,address,city}') <> '')))`,
    [party, but, isPlaced],
  );
  return told.map(({ text }) => text);
}

/** What a record has said before of where somebody is: clearing it makes nobody a stranger. */
async function formerPlaces(tx: Reader, party: string): Promise<readonly (readonly unknown[])[]> {
  const former = await tx.all<{ before: Row }>(
    `SELECT before FROM audit_change
     WHERE table_name = 'third_party' AND row_id = $1 AND before ? 'address'`,
    [party],
  );
  return former.map(({ before }) => placeOf(before));
}

/**
 * What the agent reads, or takes over from former books, names new parties. It may be "Dupont, chèque à Armel": that
 * is not what the user calls his Dupont, nor a name that invoices take over unasked.
 */
async function followedName(tx: Reader, change: RowChange): Promise<readonly string[]> {
  if (change.op === "delete") return [];
  const name = String(change.after.name);
  if (change.op === "insert") {
    const named = await tx.first(
      `SELECT 1 FROM document WHERE third_party_id = $1
       UNION ALL SELECT 1 FROM journal_entry_line WHERE third_party_id = $1 LIMIT 1`,
      [change.id],
    );
    return named ? [name] : [];
  }
  const { is_known, is_entered } = await namingOf(tx, change.id);
  if (is_known) return is_entered && change.before.name === name ? [name] : [];
  const read = await tx.all<{ name: string }>(
    `SELECT name FROM document JOIN source_file file ON file.id = source_file_id
     CROSS JOIN unnest(ARRAY[extract_json #>> '{sender,nom}', extract_json #>> '{receiver,nom}',
       extract_json->>'emetteur']) name
     WHERE third_party_id = $1 AND name IS NOT NULL`,
    [change.id],
  );
  return read.map(({ name }) => name);
}

interface Naming {
  /** Whether the user entered or agreed to a name, or an invoice bore one. */
  readonly is_known: boolean;
  /** Whether it is still the same. */
  readonly is_entered: boolean;
}

async function namingOf(tx: Reader, party: string): Promise<Naming> {
  const naming = await tx.first<Naming>(
    `WITH naming AS (
       SELECT id, actor = 'USER' OR op = 'insert' AND business_action = 'entity_action' AS is_entered
       FROM audit_change JOIN audit_action USING (correlation_id)
       WHERE table_name = 'third_party' AND row_id = $1 AND (actor = 'USER' OR op = 'insert' OR before ? 'name')
     )
     SELECT coalesce((SELECT is_entered FROM naming ORDER BY id DESC LIMIT 1), false) AS is_entered,
       coalesce((SELECT bool_or(is_entered) FROM naming), false) OR EXISTS (
         SELECT FROM document JOIN source_file file ON file.id = source_file_id
         WHERE third_party_id = $1 AND extract_json ? 'facture') AS is_known`,
    [party],
  );
  return naming ?? { is_known: false, is_entered: false };
}

async function recordedBefore(
  tx: Reader,
  fileId: string,
  changes: readonly RowChange[],
): Promise<readonly string[]> {
  const party = await tx.first<{ id: string; row: Row }>(
    `SELECT party.id, to_jsonb(party) AS row FROM document JOIN third_party party ON party.id = third_party_id
     WHERE source_file_id = $1`,
    [fileId],
  );
  if (!party) return [];
  const changed = changes.find((one) => one.table === "third_party" && one.id === party.id);
  const row = changed?.op === "update" ? changed.before : party.row;
  const recorded = changed?.op === "insert" ? [] : recordTexts(row);
  const isPlaced =
    changed?.op !== "insert" &&
    [placeOf(row), ...(await formerPlaces(tx, party.id))].flat().some(Boolean);
  const { is_entered } = await namingOf(tx, party.id);
  return [
    ...recorded.filter((text) => is_entered || text !== row.name),
    ...(await toldByPapers(tx, party.id, { but: fileId, isPlaced })),
  ];
}
