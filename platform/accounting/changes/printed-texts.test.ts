/*
 * Free texts of the company form and of the invoice form each get their own mark, and a mark that
 * shows up on the finished invoice must have been listed in a refusal before. The forms come from
 * the tools' JSON schemas, so a new text field is tested without any change here. Both calls are
 * made twice, first without consent to collect what is asked, then for real to get the paper.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { PDFDocument } from "@cantoo/pdf-lib";
import { PDFiumLibrary } from "@hyzyla/pdfium";
import { expect, onTestFinished, test } from "vitest";
import { toJsonSchema } from "../core/json-schema";
import { invoiceAction } from "../invoicing/invoice-action";
import { initCompany } from "../setup/init-company";
import { openBookkeeping } from "../testing/bookkeeper";

interface Field {
  readonly type?: string | readonly string[];
  readonly format?: string;
  readonly properties?: Readonly<Record<string, Field>>;
  readonly items?: Field;
}

let marks = 0;
/** "Zqab": no two begin alike. */
const mark = () => {
  marks += 1;
  // The two letters count in base 26: 1 gives ab, 26 gives ba. After 675 marks the first would
  // leave a to z, and the search for marks would miss it.
  return `Zq${String.fromCharCode(97 + Math.floor(marks / 26), 97 + (marks % 26))}`;
};

/** A mark in each text that a form takes, also in those that it will take one day. */
function marked({ properties = {} }: Field, given: Readonly<Record<string, unknown>>): object {
  // Given values win by name at every depth, which is how unit_price reaches the lines.
  const fill = (name: string, { type, format, items }: Field) => {
    if (name in given) return given[name];
    if (items) return [marked(items, given)];
    return !format && [type].flat().includes("string") ? mark() : undefined;
  };
  return Object.fromEntries(
    Object.entries(properties).map(([name, field]) => [name, fill(name, field)]),
  );
}

/** What people and programs read. */
async function printedOn(path: string): Promise<string> {
  const paper = await readFile(path);
  const library = await PDFiumLibrary.init();
  onTestFinished(() => library.destroy());
  const pages = [...(await library.loadDocument(paper)).pages()].map((page) => page.getText());
  const [half] = (await PDFDocument.load(paper)).getAttachments();
  return [...pages, new TextDecoder().decode(half?.data)].join("\n");
}

test("whatever text an invoice prints was asked about", async () => {
  const { books } = await openBookkeeping();
  onTestFinished(() => books.close());
  const company = marked(toJsonSchema(initCompany.operation.schema), { siren: "123456789" });
  const params = marked(toJsonSchema(invoiceAction.actions.CREATE.schema), {
    // Abroad, numbers may be anything.
    buyer_country_code: "CH",
    buyer_email: `${mark()}@${mark()}.example`,
    accounting_category: "prestation_services",
    unit_price: 450,
    id: null,
  });
  const context = { reason: "Essai" };
  const calls = [
    ["init_company", { ...company, context }],
    ["invoice_action", { action: "CREATE", params, context }],
  ] as const;
  let asked = "";
  let path = "";
  for (const [tool, args] of calls) {
    // The refusal has to come first: once done has written the company's data, the same call would
    // change nothing to ask about.
    const refused = await books.call(tool, args, { actor: "LLM", agreed: false });
    asked += JSON.stringify(refused.printed_changes);
    const { relative_path } = await books.done(tool, args, { actor: "LLM" });
    path = join(books.folder, String(relative_path));
  }
  const found = new Set((await printedOn(path)).match(/zq[a-z]{2}/gi));
  // An empty or unreadable paper would pass the next check, so enough marks have to be found
  // first.
  expect(found.size).toBeGreaterThan(10);
  expect([...found].filter((one) => !asked.includes(one))).toEqual([]);
});
