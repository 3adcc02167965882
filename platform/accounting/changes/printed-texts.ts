import type { Row, RowChange } from "../core/recorded";
import { accountingCategories } from "../records/accounting-categories";
import { usualPrefix } from "../records/invoice-mentions";
import { sirenIn, vatNumberIn } from "../records/names";

/** What stands together on an invoice: who the customer is, a line, a line of the notes, how its number begins, that it was paid. */
interface Passage {
  readonly what: "client" | "texte" | "début du numéro" | "mention";
  readonly texts: readonly string[];
  /** Of a customer. */
  readonly name?: string;
}

/** What invoices take over, as it was written, from the row that a change left. */
export function passagesAfter(change: RowChange, isReading: boolean): readonly Passage[] {
  if (change.op === "delete") return [];
  const { table, after } = change;
  if (table === "third_party") return filled([recordOf(after)]);
  if (table !== "source_file") return [];
  return filled([...passagesIn(after), ...(isReading ? [] : correctedPassages(change))]);
}

/** All that invoices could take over from the row before. */
export function textsBefore(change: RowChange): readonly string[] {
  if (change.op === "insert") return [];
  const { table, before } = change;
  if (table === "third_party") return recordTexts(before);
  return table === "source_file" ? textsOf([...passagesIn(before), ...followed(before)]) : [];
}

/** What the record of a third party has for an invoice to him. Nobody minded what a supplier is called. */
export const recordTexts = (row: Row) =>
  customer(row.role === "SUPPLIER" ? null : row.name, row).texts;

/** Its words are those of one paper, others come back with each invoice. */
export const isOwnInvoice = (change: RowChange) =>
  change.op !== "delete" && Boolean(fieldsOf(change.after.extract_json).facture);

const textsOf = (passages: readonly Passage[]) => passages.flatMap(({ texts }) => texts);

const filled = (passages: readonly Passage[]) => passages.filter(({ texts }) => texts.length > 0);

/** A supplier may buy one day. His name is then typed on the invoice, the rest comes from here. */
const recordOf = (row: Row): Passage =>
  row.role === "SUPPLIER" ? contact(row) : customer(row.name, row);

/** What is read from a paper is its own word, what is changed of it later isn't. */
const correctedPassages = (change: RowChange): readonly Passage[] =>
  change.op === "update" && change.before.extract_json ? followed(change.after) : [];

/** Records follow the parties of their papers, and an invoice names the one whose place it takes. */
function followed({ extract_json }: Row): readonly Passage[] {
  const { sender, receiver, facture, numero_facture } = fieldsOf(extract_json);
  if (facture) return [{ what: "texte", texts: textsIn(numero_facture) }];
  return [sender, receiver]
    .map(fieldsOf)
    .map(({ tax_id: vat_number, ...party }) => contact({ vat_number, ...party }));
}

/** All that the form of an own invoice holds, by whatever name: its next paper may print it. */
function passagesIn({ extract_json }: Row): Passage[] {
  const { client, sequence, is_paid, ...others } = fieldsOf(fieldsOf(extract_json).facture);
  const { prefix, ...place } = fieldsOf(sequence);
  const party = customer(fieldsOf(client).nom, fieldsOf(client));
  const more = printable(client).filter((text) => !party.texts.includes(text));
  const lines = printable([others, place]).flatMap((text) => text.split("\n"));
  return [
    { ...party, texts: [...party.texts, ...more] },
    ...lines.map((line): Passage => ({ what: "texte", texts: [line] })),
    { what: "début du numéro", texts: prefix === usualPrefix ? [] : textsIn(prefix) },
    { what: "mention", texts: is_paid ? ["Facture acquittée"] : [] },
  ];
}

/** A country, a day and the code of what is sold ask nobody for money. */
const printable = (value: unknown) =>
  textsIn(value).filter(
    (text) =>
      !/^([A-Z]{2}|\d{4}-\d\d-\d\d)$/.test(text) && !Object.hasOwn(accountingCategories, text),
  );

function customer(name: unknown, row: Row): Passage {
  const texts = textsIn([name, placeOf(row), numbersOf(row), row.email]);
  return { what: "client", texts, ...(typeof name === "string" && { name }) };
}

/** Where somebody is reached, and numbers that are none. */
function contact(row: Row): Passage {
  const others = textsIn(numbersOf(row)).filter((text) => !sirenIn(text) && !vatNumberIn(text));
  return { what: "client", texts: textsIn([placeOf(row), others, row.email]) };
}

export function placeOf({ address }: Row): readonly unknown[] {
  const { line1, line2, postal_code, city } = fieldsOf(address);
  return [line1, line2, postal_code, city];
}

const numbersOf = ({ registration_number, vat_number }: Row) => [registration_number, vat_number];

const fieldsOf = (value: unknown): Row => Object(value);

function textsIn(value: unknown): string[] {
  if (typeof value === "string") return value.trim() ? [value] : [];
  return typeof value === "object" && value ? Object.values(value).flatMap(textsIn) : [];
}
