/*
 * Turns a PrintedDocument into the bytes of an A4 PDF. One Press writes the parts in their order:
 * its sections move a cursor down the current sheet, and a new page begins where too little room
 * is left. Texts are first put into letters the typeface has, then measured, then wrapped or cut,
 * so that widths match what is drawn. Heads and feet come last, since they tell the number of
 * pages, and only then is the file finished as PDF/A or given its electronic invoice.
 */
import type { PDFDocument, PDFPage } from "@cantoo/pdf-lib";
import { columnWidths, fitIn, gap } from "./columns";
import type { PrintedDocument, PrintedParty, Section, Table, TableRow } from "./document";
import { wrap } from "./letters";
import { Typeface } from "./typeface";

/**
 * A4 in points, 72 to the inch. Heights count from the lower edge of the sheet, as PDF does, so
 * going down the page lowers y.
 */
const page = { width: 595.28, height: 841.89 };
const margin = 42;
const width = page.width - 2 * margin;
const top = page.height - 74;
/**
 * Text stops here, which leaves room for the foot written at 30.
 */
const bottom = 54;

interface Ink {
  readonly face: Typeface;
  readonly size: number;
  /**
   * 0 is black and 1 is white; left out, write takes 0.1.
   */
  readonly grey?: number;
}

async function openPaper() {
  const { PDFDocument } = await import("@cantoo/pdf-lib");
  const pdf = await PDFDocument.create();
  // Must come before a typeface is embedded: pdf-lib reads font files of one's own only through a
  // registered fontkit.
  pdf.registerFontkit(await import("@cantoo/fontkit"));
  return { pdf, regular: await Typeface.embedIn(pdf, "Regular") };
}

/** Letters that no paper can show. */
export async function unprintableIn(text: string): Promise<readonly string[]> {
  // Most texts need no look at the typeface.
  return /[\u0250-\u1fff\u2070-\uffff]/.test(text)
    ? (await openPaper()).regular.missingIn(text)
    : [];
}

/**
 * Lays a document out on A4 pages, as many as it takes. The law wants accounts kept for ten years:
 * PDF/A can still be read then, and lets an invoice hold its electronic half.
 */
export async function print(
  document: PrintedDocument,
  electronicInvoice?: string,
): Promise<Uint8Array> {
  const { embedFacturX, rgb } = await import("@cantoo/pdf-lib");
  const { pdf, regular } = await openPaper();
  const bold = await Typeface.embedIn(pdf, "Bold");
  const press = new Press(pdf, regular, bold, (grey) => rgb(grey, grey, grey));
  for (const part of document.parts) {
    // Also gives the press its first sheet: until then there is none, and what is written would be
    // dropped silently.
    press.turnPage();
    for (const section of part) press.add(section);
  }
  press.finish(document);
  pdf.setTitle(document.title);
  pdf.setAuthor(document.company.name);
  pdf.setCreator("Tolvo");
  pdf.setProducer("Tolvo");
  pdf.setLanguage("fr-FR");
  if (electronicInvoice) {
    const made = new Date();
    await embedFacturX(pdf, new TextEncoder().encode(electronicInvoice), {
      conformanceLevel: "BASIC",
      description: "Facture électronique",
      creationDate: made,
      modificationDate: made,
    });
  } else {
    pdf.convertToPDFA();
  }
  return pdf.save();
}

/**
 * Holds the place of writing: sheet is the page in work, y the height down to which it is filled.
 * Sections lower y by what they used, and the next one starts there.
 */
class Press {
  private sheet: PDFPage | undefined;
  private y = top;

  constructor(
    private readonly pdf: PDFDocument,
    private readonly regular: Typeface,
    private readonly bold: Typeface,
    private readonly shade: (grey: number) => ReturnType<typeof import("@cantoo/pdf-lib").rgb>,
  ) {}

  turnPage(): PDFPage {
    this.sheet = this.pdf.addPage([page.width, page.height]);
    this.y = top;
    return this.sheet;
  }

  add(section: Section): void {
    switch (section.kind) {
      case "heading": {
        const size = [15, 12, 10][section.level - 1] ?? 10;
        // A heading is never the last line of a page.
        this.need(size * 5);
        // The space above a heading sets it off from what precedes; at the top of a page there is
        // nothing to set it off from.
        if (this.y < top) this.y -= size * 0.8;
        this.flow(section.text, { face: this.bold, size });
        this.y -= 4;
        return;
      }
      case "paragraph": {
        const notice = section.tone === "notice";
        const before = this.y;
        const sheet = this.sheet;
        this.flow(section.text, { face: this.regular, size: 9.5 }, notice ? 10 : 0);
        // The bar beside a notice spans the height from before to y. After a page turn these two
        // belong to different sheets and their difference says nothing, so no bar is drawn.
        if (notice && sheet === this.sheet) {
          const height = before - this.y;
          sheet?.drawRectangle({
            ...at(margin, this.y),
            width: 2,
            height,
            color: this.shade(0.45),
          });
        }
        this.y -= 6;
        return;
      }
      case "figures":
        this.addFigures(section.items);
        return;
      case "parties":
        this.addParties(section.parties);
        return;
      case "table":
        this.addTable(section);
    }
  }

  private addFigures(items: readonly { label: string; value: string }[]): void {
    // Four figures share one line; other counts go in rows of three, so five give three and two.
    const columns = items.length === 4 ? 4 : 3;
    const share = width / columns;
    for (let first = 0; first < items.length; first += columns) {
      this.need(34);
      for (const [index, { label, value }] of items.slice(first, first + columns).entries()) {
        const x = margin + index * share;
        const room = share - gap;
        this.write(label, x, this.y - 9, { face: this.regular, size: 8, grey: 0.4 }, room);
        this.write(value, x, this.y - 23, { face: this.bold, size: 12 }, room);
      }
      this.y -= 36;
    }
  }

  private addParties(parties: readonly PrintedParty[]): void {
    // The added gap makes up for the last column needing none after it: two parties get 259.64
    // points each, of which the text may fill 235.64.
    const share = (width + gap) / parties.length;
    const columns = parties.map(({ label, name, lines }) => {
      const told = [
        { text: label, ink: { face: this.regular, size: 8, grey: 0.4 } },
        { text: name, ink: { face: this.bold, size: 10.5 } },
        ...lines.map((text) => ({ text, ink: { face: this.regular, size: 9 } })),
      ];
      return told.flatMap(({ text, ink }) =>
        wrap(ink.face.printable(text), share - gap * 3, (part) =>
          ink.face.widthOf(part, ink.size),
        ).map((line) => ({ line, ink })),
      );
    });
    const leading = 13;
    const height = leading * Math.max(...columns.map(({ length }) => length));
    // The tallest column decides, and room is asked for once before anything is written, so the
    // parties stay side by side on one page.
    this.need(height + 6);
    this.y -= 6;
    for (const [index, column] of columns.entries()) {
      for (const [number, { line, ink }] of column.entries()) {
        this.write(line, margin + index * share, this.y - ink.size - number * leading, ink);
      }
    }
    this.y -= height + 12;
  }

  private addTable({ columns, rows }: Table): void {
    const size = columns.length > 7 ? 7 : 8.5;
    const leading = size * 1.3;
    // Without a row this is the ink of the column names, which are bold like headings and totals.
    const inkOf = (index: number, row?: TableRow): Ink => ({
      face: row && !row.style ? this.regular : this.bold,
      size: columns[index]?.quiet ? size - 1.5 : size,
      ...(columns[index]?.quiet && { grey: 0.45 }),
    });
    const indent = (index: number, row?: TableRow) => (index === 0 ? (row?.depth ?? 0) * 8 : 0);
    // The width each column needs for its cells. Headings count as 0, because their first text may
    // run over the whole line and would otherwise widen the first column for nothing.
    const content = columns.map((_, index) =>
      Math.max(
        0,
        ...rows.map((row) =>
          row.style === "heading"
            ? 0
            : this.widthOf(row.cells[index] ?? "", inkOf(index, row)) + indent(index, row),
        ),
      ),
    );
    const withNames = (partsOf: (name: string) => readonly string[]) =>
      content.map((needed, index) => {
        const name = inkOf(index).face.printable(columns[index]?.label ?? "");
        return Math.max(needed, ...partsOf(name).map((part) => this.widthOf(part, inkOf(index))));
      });
    // Where there is little room, long names of columns are set in lines; amounts never are, and words may be.
    const whole = withNames((name) => [name]);
    const hasWords = (index: number) => columns[index]?.align !== "right";
    // For this choice a column of words counts at most a third of the line, 170.43 points, since
    // its texts can wrap. With words of 400 and three amounts of 60, 350.43 fits into 487.28: the
    // names stay whole, and columnWidths then narrows the words to 307.28.
    const least = whole.map((one, index) => (hasWords(index) ? Math.min(one, width / 3) : one));
    const widths = columnWidths(
      fitIn(least, width) ? whole : withNames((name) => name.split(" ")),
      width,
      hasWords,
    );
    // Left edges: widths of 100 and 200 put the first three columns at 42, 150 and 358.
    const places = widths.map(
      (_, index) => margin + widths.slice(0, index).reduce((sum, one) => sum + one + gap, 0),
    );

    // Draws one row, or the names of the columns when no row is given. Names skip the page check
    // below, so the call to itself after a page turn goes one level deep and ends.
    const draw = (cells: readonly string[], row?: TableRow, next?: TableRow) => {
      const isHeading = row?.style === "heading";
      const lines = cells.map((text, index) => {
        const room = isHeading && index === 0 ? width : (widths[index] ?? 0);
        const { face, size } = inkOf(index, row);
        return wrap(face.printable(text), room - indent(index, row), (part) =>
          face.widthOf(part, size),
        );
      });
      const height = Math.max(...lines.map(({ length }) => length)) * leading + 3;
      // A total is never alone on a page.
      const kept = next?.style === "total" ? leading + 3 : 0;
      // A row moves to the next page as a whole. At y 79.44 a row of 14.05 would end at 65.39 and
      // stay; with a total after it, the two would end at 51.34, below 54, so the page turns
      // first.
      if (row && this.y - height - kept < bottom) {
        this.turnPage();
        draw(columns.map(({ label }) => label));
      }
      for (const [index, texts] of lines.entries()) {
        const ink = inkOf(index, row);
        for (const [number, text] of texts.entries()) {
          const right = columns[index]?.align === "right";
          const x = right
            ? (places[index] ?? 0) + (widths[index] ?? 0) - this.widthOf(text, ink)
            : (places[index] ?? 0) + indent(index, row);
          // Uses the size of the table, not of the ink, so that smaller quiet texts stand on the
          // same baseline as their neighbours.
          this.write(text, x, this.y - size - 1 - number * leading, ink);
        }
      }
      this.y -= height;
      const strong = !row || row.style === "total";
      this.rule(strong ? 0.55 : 0.88);
    };

    const hasNames = columns.some(({ label }) => label !== "");
    // The names do not check for room themselves, so it is asked for here, with some left for rows
    // below them.
    this.need(leading * 4);
    if (hasNames) draw(columns.map(({ label }) => label));
    for (const [index, row] of rows.entries()) draw(row.cells, row, rows[index + 1]);
    this.y -= 10;
  }

  /** Text over the whole width, in as many lines and pages as it takes. */
  private flow(text: string, ink: Ink, indent = 0): void {
    const lines = wrap(ink.face.printable(text), width - indent, (part) =>
      ink.face.widthOf(part, ink.size),
    );
    // Room is asked for line by line, so a long text may go on over the page.
    for (const line of lines) {
      this.need(ink.size * 1.35);
      this.write(line, margin + indent, this.y - ink.size, ink);
      this.y -= ink.size * 1.35;
    }
  }

  /**
   * Call it before writing: it may change both sheet and y, so positions worked out earlier no
   * longer hold.
   */
  private need(height: number): void {
    if (this.y - height < bottom) this.turnPage();
  }

  private widthOf(text: string, { face, size }: Ink): number {
    return face.widthOf(face.printable(text), size);
  }

  /**
   * Leaves y alone: moving on is up to the caller. With a room given, the text is cut until it
   * fits: "Facture" becomes "Factu…", then "Fact…", as each later pass drops the mark and one
   * letter.
   */
  private write(text: string, x: number, y: number, ink: Ink, room?: number): void {
    const { face, size, grey = 0.1 } = ink;
    let shown = face.printable(text);
    while (room && shown.length > 1 && this.widthOf(shown, ink) > room) {
      shown = `${shown.slice(0, -2).trimEnd()}…`;
    }
    this.sheet?.drawText(shown, {
      ...at(x, y),
      font: face.font,
      size,
      color: this.shade(grey),
    });
  }

  private rule(grey: number): void {
    const y = this.y;
    const ends = { start: at(margin, y), end: at(page.width - margin, y) };
    this.sheet?.drawLine({ ...ends, thickness: 0.5, color: this.shade(grey) });
  }

  /** Head and foot of every page, once their number is known. */
  finish({ title, company, period, madeOn }: PrintedDocument): void {
    const pages = this.pdf.getPages();
    const quiet = { face: this.regular, size: 8, grey: 0.4 };
    for (const [index, sheet] of pages.entries()) {
      // Every page becomes the current sheet once more, so sections can no longer be added after
      // this.
      this.sheet = sheet;
      const head = page.height - 44;
      const owner = { face: this.bold, size: 9 };
      // The name has what the title leaves free.
      const taken = Math.min(this.widthOf(title, quiet), width * 0.55);
      this.write(company.name, margin, head, owner, width - taken - 12);
      this.write(`SIREN ${company.siren}`, margin, head - 11, quiet);
      this.atRight(title, head, { ...quiet, grey: 0.2 }, width * 0.55);
      this.atRight(period, head - 11, quiet, width * 0.55);
      // rule draws at y. This lands at 779.89, 12 points above where the text begins.
      this.y = head - 18;
      this.rule(0.7);
      this.write(`Établi le ${madeOn}`, margin, 30, quiet);
      this.atRight(`Page ${index + 1} / ${pages.length}`, 30, quiet, width / 2);
    }
  }

  /**
   * Cuts the text before placing it, because the left edge follows from the width of what is
   * finally shown.
   */
  private atRight(text: string, y: number, ink: Ink, room: number): void {
    let shown = ink.face.printable(text);
    while (shown.length > 1 && this.widthOf(shown, ink) > room) {
      shown = `${shown.slice(0, -2).trimEnd()}…`;
    }
    this.write(shown, page.width - margin - this.widthOf(shown, ink), y, ink);
  }
}

/**
 * Stands below its users, which works because they run only once the whole module is loaded.
 */
const at = (x: number, y: number) => ({ x, y });
