import { z } from "zod";
import { parse, record } from "../core/fields";
import type { ChangeCall } from "../core/tool";
import { checkedData, type Data, givesBack, natureFor, refuseLocked } from "../pieces/data";
import type { Nature } from "../records/labels";
import { isStatement } from "../records/pieces";
import { type EntityKind, unknownRecord } from "./kind";
import { isRecord } from "./known";

const patchFields = z.object({ extract_json: record });

/** The data read from a file, corrected field by field. */
export const sourceFile = { patchFields, patch } satisfies EntityKind;

async function patch(id: string, given: Data, { tx }: ChangeCall): Promise<void> {
  const { extract_json: changes } = parse(patchFields, given);
  const file = await tx.first<{ extract_json: Data | null }>(
    "SELECT extract_json FROM source_file WHERE id = $1",
    [id],
  );
  if (!file) throw unknownRecord();
  const pieces = await tx.all<{ id: string; nature: Nature }>(
    "SELECT id, nature FROM document WHERE source_file_id = $1",
    [id],
  );
  const former = file.extract_json ?? {};
  let data = mergeData(former, changes);
  for (const piece of pieces) {
    data = checkedData(piece.nature, data);
    // Statements are approved line by line: theirs are compared one by one. The account is that of all.
    if (!isStatement(piece.nature) || ("iban" in changes && data.iban !== former.iban)) {
      await refuseLocked(tx, piece.id);
    }
  }
  await tx.update("source_file", id, { extract_json: data });
  // A piece that was taken back and then corrected is booked anew.
  await tx.run(
    "UPDATE document SET stage = 'extracted' WHERE source_file_id = $1 AND stage = 'reversed'",
    [id],
  );
  if (!("is_avoir" in changes) && givesBack(data) === givesBack(former)) return;
  for (const piece of pieces) {
    const nature = natureFor(piece.nature, givesBack(data));
    if (nature !== piece.nature) await tx.update("document", piece.id, { nature });
  }
}

/** Records are merged, lists replaced whole, null takes a value away. */
export function mergeData(stored: Data, changes: Data): Data {
  const merged: Record<string, unknown> = { ...stored };
  for (const [key, value] of Object.entries(changes)) {
    if (value === null) delete merged[key];
    else if (isRecord(value) && isRecord(stored[key])) merged[key] = mergeData(stored[key], value);
    else merged[key] = value;
  }
  return withoutStaleVat(stored, merged);
}

/** The printed VAT belongs to the amounts that it was printed with. */
function withoutStaleVat(stored: Data, merged: Record<string, unknown>): Data {
  const changed = JSON.stringify(stored.detail_ht) !== JSON.stringify(merged.detail_ht);
  if (changed && merged.tva !== undefined && merged.tva === stored.tva) delete merged.tva;
  return merged;
}
