import type { ChangeCall } from "../core/tool";
import { findPiece } from "../pieces/data";

interface Line {
  readonly compte: string;
  readonly libelle?: string | undefined;
  readonly third_party_id?: string | undefined;
  readonly tiers_name?: string | undefined;
}

/** Forms send back whom a line is about and what it is called. The agent tells accounts and amounts anew. */
export async function asBefore<Told extends Line>(
  { tx, caller }: ChangeCall,
  id: string,
  lines: readonly Told[],
): Promise<Told[]> {
  if (caller.actor !== "LLM") return [...lines];
  const { extract_json } = await findPiece(tx, id);
  const stored: readonly Told[] = Object(extract_json).lignes ?? [];
  return lines.map((line) => {
    const former = stored.find(({ compte }) => compte === line.compte);
    const isNamed = line.tiers_name ?? line.third_party_id;
    return {
      ...line,
      libelle: line.libelle ?? former?.libelle,
      tiers_name: isNamed ? line.tiers_name : (former?.tiers_name ?? undefined),
    };
  });
}
