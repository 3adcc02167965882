import type { IncomingMessage } from "node:http";
import { isRecord } from "../../unknown";
import { RequestError } from "../request-error";

/** Images travel in messages as data URLs. */
const largestBody = 64 * 1024 * 1024;

export async function readBody(request: IncomingMessage): Promise<Record<string, unknown>> {
  const chunks: Buffer[] = [];
  let size = 0;
  // Read to its end even when it is too large: a caller that is still sending hears no answer.
  for await (const chunk of request) {
    size += chunk.length;
    if (size <= largestBody) chunks.push(chunk);
    else chunks.length = 0;
  }
  if (size > largestBody) {
    throw new RequestError("BadRequestError", "Cet envoi est trop grand\u00a0: 64 Mo au plus.");
  }
  if (size === 0) return {};
  let body: unknown;
  try {
    body = JSON.parse(Buffer.concat(chunks).toString());
  } catch {
    throw new RequestError("BadRequestError", "Cet envoi n’est pas du JSON.");
  }
  if (isRecord(body)) return body;
  throw new RequestError("BadRequestError", "Cet envoi n’est pas un enregistrement.");
}

/** The folder of the request: as it stands, or encoded when a header could not carry it. */
export function readDirectory(request: IncomingMessage): string | undefined {
  const value = request.headers["x-ferrolin-directory"];
  if (typeof value !== "string" || value === "") return undefined;
  const directory = isAbsolute(value) ? value : decoded(value);
  if (isAbsolute(directory) && !directory.includes("\0")) return directory;
  throw new RequestError("BadRequestError", "Le dossier doit être donné par son chemin complet.");
}

function isAbsolute(path: string): boolean {
  return /^([/\\]|[a-z]:)/i.test(path);
}

function decoded(value: string): string {
  try {
    return decodeURIComponent(value);
  } catch {
    return "";
  }
}
