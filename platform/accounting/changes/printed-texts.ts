import type { Row, RowChange } from "../core/recorded";

/** What stands together on an invoice: who the customer is, a line, a line of the notes. */
interface Passage {
  readonly what: "client" | "texte";
  readonly texts: readonly string[];
}

/** What invoices take over, as it was written, from the row that a change left. */
export function passagesAfter(change: RowChange): readonly Passage[] {
  return change.op === "delete" ? [] : passagesOf(change.table, change.after);
}

/** All that invoices took over from the row before. */
export function textsBefore(change: RowChange): readonly string[] {
  if (change.op === "insert") return [];
  return passagesOf(change.table, change.before).flatMap(({ texts }) => texts);
}

function passagesOf(table: string, row: Row): readonly Passage[] {
  const passages =
    table === "third_party" && row.role !== "SUPPLIER"
      ? [customer(row.name, row)]
      : table === "source_file"
        ? passagesIn(recordOf(recordOf(row.extract_json).facture))
        : [];
  return passages.filter(({ texts }) => texts.length > 0);
}

function passagesIn({ client, lignes, metadata, sequence }: Row): Passage[] {
  const lines = textsIn([lignes, metadata, recordOf(sequence).prefix]).flatMap((text) =>
    text.split("\n"),
  );
  return [
    customer(recordOf(client).nom, recordOf(client)),
    ...lines.map((line): Passage => ({ what: "texte", texts: [line] })),
  ];
}

function customer(
  name: unknown,
  { address, registration_number, vat_number, email }: Row,
): Passage {
  const { line1, line2, postal_code, city } = recordOf(address);
  const told = [name, line1, line2, postal_code, city, registration_number, vat_number, email];
  return { what: "client", texts: textsIn(told) };
}

const recordOf = (value: unknown): Row => Object(value);

function textsIn(value: unknown): string[] {
  if (typeof value === "string") return value.trim() ? [value] : [];
  return typeof value === "object" && value ? Object.values(value).flatMap(textsIn) : [];
}
