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
          ...(await broughtName(tx, change)),
        ]
      : await recordedBefore(tx, change.id, changes);
  return texts.join("\n");
}

/**
 * Anybody may write in a customer's name that he moved: once his record (for an invoice) or an invoice told
 * where he is, papers from others no longer do.
 */
async function toldByPapers(
  tx: Reader,
  party: string,
  { but = "", isPlaced = false, isNamed = true } = {},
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
     WHERE is_own OR ($4 OR NOT names @> text)
       AND (text NOT IN (SELECT jsonb_path_query(places, '$.** ? (@.type() == "string")'))
         OR NOT ($3 OR EXISTS (SELECT FROM paper WHERE concat(
           extract_json #>> '{facture,client,address,line1}', extract_json #>> '{facture,client,address,city}') <> '')))`,
    [party, but, isPlaced, isNamed],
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

/** Balances and former books bring names alone; so do payslips and contracts. */
async function broughtName(tx: Reader, change: RowChange): Promise<readonly string[]> {
  if (change.op !== "insert") return [];
  const named = await tx.first(
    `SELECT 1 FROM document WHERE third_party_id = $1
     UNION ALL SELECT 1 FROM journal_entry_line WHERE third_party_id = $1 LIMIT 1`,
    [change.id],
  );
  return named ? [String(change.after.name)] : [];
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
  const isNamed = await hasEnteredName(tx, party.id);
  return [
    ...recorded.filter((text) => isNamed || text !== row.name),
    ...(await toldByPapers(tx, party.id, { but: fileId, isPlaced, isNamed })),
  ];
}

/**
 * What the agent reads, or takes over from former books, may call a new party "Dupont, chèque à Armel": that is no
 * word of the Dupont whom the user means. A record that the agent wrote as such was told or agreed to.
 */
const hasEnteredName = async (tx: Reader, party: string): Promise<boolean> =>
  (await tx.first(
    `SELECT 1 FROM audit_change JOIN audit_action USING (correlation_id)
     WHERE table_name = 'third_party' AND row_id = $1
       AND (actor = 'USER' OR op = 'insert' AND business_action = 'entity_action')`,
    [party],
  )) !== undefined;
