import { setImmediate as pause } from "node:timers/promises";
import type { LanguageModelMiddleware } from "ai";
import type { Prompt, UserContent } from "./language-model";

/** Further pages come as text alone. */
const mostImages = 20;

const resolution = 150 / 72;
/** No model sees more than this of a page, and a plan would fill the memory. */
const longestSide = 2200;

/**
 * Most endpoints that speak like OpenAI refuse a PDF, and some drop it without a word. They get its
 * text and pictures of its pages.
 */
export function pagesInsteadOfPdf(): LanguageModelMiddleware {
  const convert = pdfConverter();
  return {
    specificationVersion: "v3",
    transformParams: async ({ params }) => ({ ...params, prompt: await convert(params.prompt) }),
  };
}

export function pdfConverter(): (prompt: Prompt) => Promise<Prompt> {
  const known = new WeakMap<Uint8Array, Promise<UserContent>>();
  const convert = async (part: UserContent[number]): Promise<UserContent> => {
    if (part.type !== "file" || part.mediaType !== "application/pdf") return [part];
    const { data } = part;
    if (data instanceof URL) return [part];
    const bytes = typeof data === "string" ? Buffer.from(data, "base64") : data;
    const pages = known.get(bytes) ?? readPages(bytes, part.filename ?? "document.pdf");
    known.set(bytes, pages);
    return pages;
  };
  return (prompt) =>
    Promise.all(
      prompt.map(async (message) => {
        if (message.role !== "user") return message;
        return { ...message, content: (await Promise.all(message.content.map(convert))).flat() };
      }),
    );
}

async function readPages(pdf: Uint8Array, name: string): Promise<UserContent> {
  const { PDFiumLibrary } = await import("@hyzyla/pdfium");
  const { encode } = await import("fast-png");
  const library = await PDFiumLibrary.init();
  try {
    const document = await library.loadDocument(pdf);
    const content: UserContent = [];
    for (const page of document.pages()) {
      const text = page.getText().trim();
      content.push({ type: "text", text: `${name}, page ${page.number + 1} :\n${text}` });
      if (page.number >= mostImages) continue;
      const { originalWidth, originalHeight } = page.getOriginalSize();
      const scale = Math.min(resolution, longestSide / Math.max(originalWidth, originalHeight));
      const { width, height, data } = await page.render({ scale, colorSpace: "Gray" });
      const image = encode({ width, height, data, channels: 1, depth: 8 });
      content.push({ type: "file", mediaType: "image/png", data: image });
      // Other conversations stream on in between.
      await pause();
    }
    document.destroy();
    return content;
  } catch {
    return [{ type: "text", text: `(${name} est un PDF illisible ou protégé.)` }];
  } finally {
    library.destroy();
  }
}
