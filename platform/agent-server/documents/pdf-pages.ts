import { heavyWork, type PageRange, type Pixels } from "./heavy-work";
import { piecesOf } from "./pictures";

export type PagePart =
  | { readonly type: "text"; readonly text: string }
  | { readonly type: "file"; readonly mediaType: string; readonly data: Uint8Array };

/** More text than this would leave no room in a usual window. */
const longest = 100_000;
/** Scans are heavier than this as PNG, and lose nothing that can be read as JPEG. */
const heavy = 200 * 1024;

/** A PDF as text and pictures of its pages, for models that take none, or only some pages of it. */
export async function readPdfPages(
  pdf: Uint8Array,
  name: string,
  range?: PageRange,
): Promise<PagePart[]> {
  const { total, pages, fields } = await heavyWork("pdf", pdf, range);
  const parts: PagePart[] = [];
  const tell = (text: string) => parts.push({ type: "text", text });
  if (fields.length > 0) {
    const typed = fields.map(({ name, value }) => `${name} : ${value}`).join("\n");
    tell(`${name}, champs remplis :\n${typed}`);
  }
  let told = 0;
  let isTextAlone = false;
  const first = range?.first ?? 1;
  let next = first;
  for (const { text, image } of pages) {
    told += text.length;
    // Further pages come without picture: of a scan nothing would be left.
    if (!image && (told > longest || !text)) break;
    if (!image && !isTextAlone) tell(textAlone(next));
    isTextAlone = !image;
    tell(`${name}, page ${next} :\n${text}`);
    next += 1;
    if (image) parts.push(...(await encoded(image)));
  }
  const rest = unread(name, { total, first, next });
  if (rest) tell(rest);
  return parts;
}

/** An electronic invoice bears what its pages say once more, for programs. */
const ownData = /^(factur-x|zugferd-invoice|xrechnung)\.xml$/i;

/** Names the files within a PDF: no model sees them, also where it takes the PDF as it is. */
export async function filesWithin(pdf: Uint8Array, name: string): Promise<string | undefined> {
  const bytes = Buffer.from(pdf.buffer, pdf.byteOffset, pdf.byteLength);
  // Taking apart a heavy scan for nothing would cost seconds.
  if (!bytes.includes("/EmbeddedFile")) return undefined;
  const attached = await heavyWork("attached", pdf).catch(() => []);
  const names = attached.filter((file) => !ownData.test(file));
  if (names.length === 0) return undefined;
  return `${name}, fichiers joints : ${names.join(", ")}. Enregistre-les, puis lis-les.`;
}

/** Whether a bank's movement is a debit or a credit, its column alone tells. */
const textAlone = (page: number) =>
  `[Dès la page ${page}, voici le texte seul : les colonnes s’y perdent. Pour voir ces pages, read avec \`offset\` ${page}.]`;

async function encoded({ width, height, data }: Pixels): Promise<PagePart[]> {
  const { default: sharp } = await import("sharp");
  const whole = sharp(data, { raw: { width, height, channels: 1 } });
  return Promise.all(
    piecesOf({ width, height }).map(async (piece) => {
      const picture = whole.clone().extract(piece);
      const png = await picture.clone().png().toBuffer();
      if (png.length <= heavy) return { type: "file", mediaType: "image/png", data: png };
      const jpeg = await picture.jpeg({ quality: 85 }).toBuffer();
      return { type: "file", mediaType: "image/jpeg", data: jpeg };
    }),
  );
}

/** Says that a file has more pages than were read, or none where they were looked for. */
export function unread(
  name: string,
  { total, first, next }: { total: number; first: number; next: number },
): string | undefined {
  if (next <= total) {
    return `[${name} compte ${total} pages. Lis la suite avec read, dès \`offset\` ${next}.]`;
  }
  return next === first ? `[${name} ne compte que ${total} pages.]` : undefined;
}
