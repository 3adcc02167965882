import type { FileContents } from "../../../platform/agent-server/client";

/** A PDF's contents as its viewer takes them; empty for anything else. */
export function pdfDataUrl(content: FileContents | undefined): string {
  const isPdf = content?.type === "binary" && content.mimeType === "application/pdf";
  return isPdf && content.content ? `data:application/pdf;base64,${content.content}` : "";
}
