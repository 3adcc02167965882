import type { Columns, Transaction } from "../core/database";
import { type Cents, negate, toEuros } from "../money";
import type { Entry } from "./entry";

export interface GeneratedPiece {
  readonly entry: Entry;
  /** A code of the kinds of entries written by hand. */
  readonly kind: string;
  readonly justification: string;
  readonly metadata?: Columns;
}

/** A piece for an entry that no file stands behind, so that people can open and approve it. */
export async function addGeneratedPiece(
  tx: Transaction,
  { entry, kind, justification, metadata }: GeneratedPiece,
): Promise<string> {
  const { label, date, lines } = entry;
  const parties = await tx.all<{ id: string; name: string }>(
    "SELECT id, name FROM third_party WHERE id = ANY ($1)",
    [lines.flatMap(({ thirdPartyId }) => thirdPartyId ?? [])],
  );
  const side = (amount: Cents) => toEuros(amount > 0 ? amount : (0 as Cents));
  const source_file_id = await tx.insert("source_file", {
    filename: label,
    type: "OTHER",
    extract_json: {
      type_od: kind,
      date_piece: date,
      libelle: label,
      justification,
      lignes: lines.map((line) => ({
        compte: line.account,
        libelle: line.label ?? label,
        debit: side(line.amount),
        credit: side(negate(line.amount)),
        tiers_name: parties.find(({ id }) => id === line.thirdPartyId)?.name ?? null,
      })),
    },
    metadata: { generated: true },
  });
  return tx.insert("document", {
    source_file_id,
    nature: "OD",
    label,
    doc_date: date,
    metadata: { type_od: kind, libelle: label, justification, ...metadata },
  });
}
