import { heavyWork, type PageRange } from "./heavy-work";

type PagePart =
  | { readonly type: "text"; readonly text: string }
  | { readonly type: "file"; readonly mediaType: "image/png"; readonly data: Uint8Array };

/** More text than this would leave no room in a usual window. */
const longest = 100_000;

/** A PDF as text and pictures of its pages, for models that take none, or only some pages of it. */
export async function readPdfPages(
  pdf: Uint8Array,
  name: string,
  range?: PageRange,
): Promise<PagePart[]> {
  const { total, pages, fields } = await heavyWork("pdf", pdf, range);
  const { default: sharp } = await import("sharp");
  const parts: PagePart[] = [];
  const tell = (text: string) => parts.push({ type: "text", text });
  if (fields.length > 0) {
    const typed = fields.map(({ name, value }) => `${name} : ${value}`).join("\n");
    tell(`${name}, champs remplis :\n${typed}`);
  }
  let told = 0;
  let next = range?.first ?? 1;
  for (const { text, image } of pages) {
    told += text.length;
    if (told > longest && !image) break;
    tell(`${name}, page ${next} :\n${text}`);
    next += 1;
    if (!image) continue;
    const { width, height, data } = image;
    const picture = sharp(data, { raw: { width, height, channels: 1 } }).png();
    parts.push({ type: "file", mediaType: "image/png", data: await picture.toBuffer() });
  }
  if (next <= total && next <= (range?.last ?? total)) {
    tell(`[${name} compte ${total} pages. Lisez la suite avec read, dès \`offset\` ${next}.]`);
  }
  return parts;
}
