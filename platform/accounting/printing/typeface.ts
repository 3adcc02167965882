import { readFile } from "node:fs/promises";
import type { PDFDocument, PDFFont } from "@cantoo/pdf-lib";
import { printable } from "./letters";

const files = {
  Regular: new URL("./fonts/Arimo-Regular.ttf", import.meta.url),
  Bold: new URL("./fonts/Arimo-Bold.ttf", import.meta.url),
};

/** A typeface that goes into the document with the letters it uses. */
export class Typeface {
  private readonly letters: ReadonlySet<number>;
  /** By letter, at size 1: asking the font for whole texts takes most of the time of a long table. */
  private readonly widths = new Map<string, number>();

  private constructor(readonly font: PDFFont) {
    this.letters = new Set(font.getCharacterSet());
  }

  static async embedIn(pdf: PDFDocument, weight: keyof typeof files): Promise<Typeface> {
    const bytes = await readFile(files[weight]);
    const font = await pdf.embedFont(bytes, {
      subset: true,
      // Parts of a typeface are named so.
      customName: `TOLVOA+Arimo-${weight}`,
      // A text is as wide as its letters.
      features: { liga: false },
    });
    return new Typeface(font);
  }

  /** The text as this typeface can show it. */
  printable(text: string): string {
    return printable(text, (letter) => this.letters.has(letter.codePointAt(0) ?? 0));
  }

  /** Letters that would be printed as "?". */
  missingIn(text: string): readonly string[] {
    return [...new Set(text)].filter((letter) => letter !== "?" && this.printable(letter) === "?");
  }

  widthOf(text: string, size: number): number {
    let width = 0;
    for (const letter of text) {
      let own = this.widths.get(letter);
      if (own === undefined) {
        own = this.font.widthOfTextAtSize(letter, 1);
        this.widths.set(letter, own);
      }
      width += own;
    }
    return width * size;
  }
}
