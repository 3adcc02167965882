import { bytesFromBase64 } from "../../foundation/base64";

/** The bytes of a data URI, whose content counts as base64; nothing for what doesn't decode. */
export function blobFromDataUri(uri: string): Blob | undefined {
  const [header, payload] = uri.split(",", 2);
  if (!header || !payload) return undefined;
  const type = /:([^;]*);/.exec(header)?.[1] || "application/pdf";
  try {
    return new Blob([bytesFromBase64(payload)], { type });
  } catch {
    return undefined;
  }
}

/** Whether the mark of a PDF stands near the beginning, as readers ask. */
export function holdsPdf(uri: string): boolean {
  try {
    return atob(uri.split(",", 2)[1]?.slice(0, 1368) ?? "").includes("%PDF-");
  } catch {
    return false;
  }
}
