import { setImmediate as pause } from "node:timers/promises";
import type { LanguageModelMiddleware } from "ai";
import type { LanguageModelV3 } from "./catalogue";

type Prompt = Parameters<LanguageModelV3["doStream"]>[0]["prompt"];
type Content = Extract<Prompt[number], { role: "user" }>["content"];

/** Further pages come as text alone. */
const mostImages = 20;

const resolution = 150 / 72;

/**
 * Most endpoints that speak like OpenAI refuse a PDF, and some drop it without a word. They get its
 * text and pictures of its pages.
 */
export function pagesInsteadOfPdf(): LanguageModelMiddleware {
  const known = new WeakMap<Uint8Array, Promise<Content>>();
  const convert = async (part: Content[number]): Promise<Content> => {
    if (part.type !== "file" || part.mediaType !== "application/pdf") return [part];
    const { data } = part;
    if (data instanceof URL) return [part];
    const bytes = typeof data === "string" ? Buffer.from(data, "base64") : data;
    const pages = known.get(bytes) ?? readPages(bytes, part.filename ?? "document.pdf");
    known.set(bytes, pages);
    return pages;
  };
  return {
    specificationVersion: "v3",
    async transformParams({ params }) {
      const prompt: Prompt = [];
      for (const message of params.prompt) {
        if (message.role !== "user") {
          prompt.push(message);
          continue;
        }
        const content = await Promise.all(message.content.map(convert));
        prompt.push({ ...message, content: content.flat() });
      }
      return { ...params, prompt };
    },
  };
}

async function readPages(pdf: Uint8Array, name: string): Promise<Content> {
  const { PDFiumLibrary } = await import("@hyzyla/pdfium");
  const { encode } = await import("fast-png");
  const library = await PDFiumLibrary.init();
  try {
    const document = await library.loadDocument(pdf);
    const content: Content = [];
    for (const page of document.pages()) {
      const text = page.getText().trim();
      content.push({ type: "text", text: `${name}, page ${page.number + 1} :\n${text}` });
      if (page.number >= mostImages) continue;
      const { width, height, data } = await page.render({ scale: resolution, colorSpace: "Gray" });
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
