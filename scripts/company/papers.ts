/*
 * Turns a piece into the bytes of a file. A csv piece becomes semicolon-separated text; the others
 * go through linesOf, which picks title and lines, and printed, which sets them on one PDF page. A
 * photo takes one step more: its narrow page is rendered to grey pixels and encoded as PNG. Only
 * the PDFium library is kept between calls.
 */
import { PDFDocument, StandardFonts } from "@cantoo/pdf-lib";
import type { PDFiumLibrary } from "@hyzyla/pdfium";
import { encode } from "fast-png";
import { formatDay } from "../../platform/accounting/records/days";
import type { Piece } from "./pieces";

/** The file in which a piece came, with what its data tell. */
export async function writePaper(piece: Piece): Promise<{ name: string; content: Uint8Array }> {
  switch (piece.paper) {
    case "csv":
      return { name: `${piece.name}.csv`, content: Buffer.from(statementText(piece)) };
    case "pdf":
      return { name: `${piece.name}.pdf`, content: await printed(piece, 595) };
    case "photo":
      return { name: `${piece.name}.png`, content: await photographed(await printed(piece, 260)) };
  }
}

interface Operation {
  readonly date_operation: string;
  readonly libelle: string;
  readonly sens: string;
  readonly montant: number;
}

function statementText({ data }: Piece): string {
  // The sign comes from sens and the size from montant: a DEBIT of 63.4 is written as -63.40.
  // Balance lines pass here too, so an overdrawn balance stays negative.
  const lines = (data.operations as readonly Operation[]).map(
    ({ date_operation, libelle, sens, montant }) =>
      [date_operation, libelle, (sens === "DEBIT" ? -montant : montant).toFixed(2)].join(";"),
  );
  return `Date;Libellé;Montant\n${lines.join("\n")}\n`;
}

/** A line, or a name and what stands at the right of it. */
type Line = string | readonly [string, string];

interface Amounts {
  readonly ttc: number;
  readonly detail_ht?: readonly { readonly montant_ht: number; readonly taux_tva: string }[];
}

function linesOf({ nature, name, day, data }: Piece): { title: string; lines: readonly Line[] } {
  const text = (key: string) => String(data[key] ?? "");
  // A missing key gives an empty string, which ?? would let through.
  const currency = text("devise") || "EUR";
  const money = (amount: unknown) => `${Number(amount).toFixed(2).replace(".", ",")} ${currency}`;
  const date = `Le ${formatDay(day)}`;
  // Tax is the total less the net, not net times rate: 240 on 190 prints 50,00 EUR beside TVA 20
  // %. This fits a single entry of detail_ht, as amountsOf makes it; without detail_ht only the
  // total is printed.
  const sums = ({ ttc, detail_ht = [] }: Amounts): Line[] => [
    ...detail_ht.flatMap(({ montant_ht, taux_tva }): Line[] => [
      ["Total HT", money(montant_ht)],
      [`TVA ${Number(taux_tva)} %`, money(ttc - montant_ht)],
    ]),
    ["Total à payer", money(ttc)],
  ];
  if (data.sender) {
    const [sender, receiver] = [data.sender, data.receiver] as readonly { nom: string }[];
    const lines = [`Facture ${text("numero_facture")}`, date, "", `À : ${receiver?.nom}`, ""];
    return {
      title: sender?.nom ?? "",
      lines: [...lines, text("description"), "", ...sums(data.montants as Amounts)],
    };
  }
  if (nature === "FRAIS") {
    const lines = [`Ticket ${text("numero_ticket")}`, date, "", text("description"), ""];
    return { title: text("emetteur"), lines: [...lines, ...sums(data.montants as Amounts)] };
  }
  // Every number is taken for money: salaire_brut with 2100 is printed as Salaire brut, 2100,00
  // EUR. A count or a rate would have to come as a string.
  const told = Object.entries(data).map(([key, value]): Line => {
    const label = key.replaceAll("_", " ");
    return [
      label.charAt(0).toUpperCase() + label.slice(1),
      typeof value === "number" ? money(value) : String(value),
    ];
  });
  return { title: name, lines: [date, "", ...told] };
}

async function printed(piece: Piece, width: number): Promise<Uint8Array> {
  const { title, lines } = linesOf(piece);
  const paper = await PDFDocument.create();
  const font = await paper.embedFont(StandardFonts.Helvetica);
  const bold = await paper.embedFont(StandardFonts.HelveticaBold);
  const margin = width / 12;
  const page = paper.addPage([width, width * 1.41]);
  let y = page.getHeight() - margin * 1.5;
  const shown = { size: 9, lineHeight: 13, maxWidth: width - 2 * margin };
  page.drawText(title, { ...shown, x: margin, y, size: 12, font: bold });
  // PDF heights count from the bottom, so y shrinks. drawText wraps at maxWidth, and the floor
  // estimates the extra lines: a title 600 wide on 495.8 takes 22 + 13.
  y -= 22 + 13 * Math.floor(bold.widthOfTextAtSize(title, 12) / shown.maxWidth);
  for (const line of lines) {
    const [left, right = ""] = typeof line === "string" ? [line] : line;
    page.drawText(left, { ...shown, x: margin, y, font });
    page.drawText(right, {
      x: width - margin - font.widthOfTextAtSize(right, 9),
      y,
      size: 9,
      font,
    });
    y -= 14 + 13 * Math.floor(font.widthOfTextAtSize(left, 9) / shown.maxWidth);
  }
  return paper.save({ useObjectStreams: false });
}

/** Takes a moment to start, and serves all photos. */
let camera: Promise<PDFiumLibrary> | undefined;

async function photographed(pdf: Uint8Array): Promise<Uint8Array> {
  // The promise itself is kept, so calls that come during the start wait for the same library.
  camera ??= import("@hyzyla/pdfium").then(({ PDFiumLibrary }) => PDFiumLibrary.init());
  const document = await (await camera).loadDocument(pdf);
  // Scale 2 makes 520 pixels of 260 points. Gray gives one byte per pixel, hence one channel of
  // depth 8 below. The document may be destroyed only after this.
  const picture = await document.getPage(0).render({ scale: 2, colorSpace: "Gray" });
  document.destroy();
  return encode({ ...picture, channels: 1, depth: 8 });
}
