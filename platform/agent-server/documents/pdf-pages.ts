import { heavyWork, type PageRange, type Pixels } from "./heavy-work";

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
  const { total, pages, fields, attached } = await heavyWork("pdf", pdf, range);
  const parts: PagePart[] = [];
  const tell = (text: string) => parts.push({ type: "text", text });
  if (fields.length > 0) {
    const typed = fields.map(({ name, value }) => `${name} : ${value}`).join("\n");
    tell(`${name}, champs remplis :\n${typed}`);
  }
  if (attached.length > 0) tell(`${name}, fichiers joints : ${attached.join(", ")}`);
  let told = 0;
  const first = range?.first ?? 1;
  let next = first;
  for (const { text, image } of pages) {
    told += text.length;
    // Further pages come without picture: of a scan nothing would be left.
    if (!image && (told > longest || !text)) break;
    tell(`${name}, page ${next} :\n${text}`);
    next += 1;
    if (image) parts.push({ type: "file", ...(await encoded(image)) });
  }
  const rest = unread(name, { total, first, next });
  if (rest) tell(rest);
  return parts;
}

async function encoded({ width, height, data }: Pixels) {
  const { default: sharp } = await import("sharp");
  const picture = sharp(data, { raw: { width, height, channels: 1 } });
  const png = await picture.clone().png().toBuffer();
  if (png.length <= heavy) return { mediaType: "image/png", data: png };
  return { mediaType: "image/jpeg", data: await picture.jpeg({ quality: 85 }).toBuffer() };
}

/** Says that a file has more pages than were read, or none where they were looked for. */
export function unread(
  name: string,
  { total, first, next }: { total: number; first: number; next: number },
): string | undefined {
  if (next <= total) {
    return `[${name} compte ${total} pages. Lisez la suite avec read, dès \`offset\` ${next}.]`;
  }
  return next === first ? `[${name} ne compte que ${total} pages.]` : undefined;
}
