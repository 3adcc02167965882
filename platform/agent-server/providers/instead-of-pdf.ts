/*
 * Replaces PDFs in user messages with text and page pictures before a prompt is sent. The
 * middleware holds one converter, whose memory lets later turns of a conversation reuse pages
 * already read.
 */
import type { LanguageModelMiddleware } from "ai";
import { readPdfPages } from "../documents/pdf-pages";
import type { Prompt, UserContent } from "./language-model";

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
    // The promise is stored before it settles, so parts that share the same bytes share one
    // reading. Base64 text makes a new buffer each time and is not found again.
    known.set(bytes, pages);
    return pages;
  };
  return (prompt) =>
    Promise.all(
      prompt.map(async (message) => {
        if (message.role !== "user") return message;
        // `flat` puts the several parts in the place of the one PDF and keeps the order of the
        // message.
        return { ...message, content: (await Promise.all(message.content.map(convert))).flat() };
      }),
    );
}

async function readPages(pdf: Uint8Array, name: string): Promise<UserContent> {
  try {
    return await readPdfPages(pdf, name);
  } catch (error) {
    // A failure becomes text, so that one unreadable file does not stop the whole prompt.
    const reason = error instanceof Error ? error.message : String(error);
    return [{ type: "text", text: `(${name} n’a pas pu être lu : ${reason})` }];
  }
}
