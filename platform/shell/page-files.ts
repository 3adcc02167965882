import { createHash } from "node:crypto";
import { readFile } from "node:fs/promises";
import { extname, isAbsolute, relative, resolve } from "node:path";
import { PAGE_ORIGIN } from "./messages";

export interface PageAnswer {
  readonly status: number;
  readonly headers: Record<string, string>;
  readonly body: Uint8Array;
}

const contentTypes: Record<string, string> = {
  ".aac": "audio/aac",
  ".css": "text/css; charset=utf-8",
  ".gif": "image/gif",
  ".html": "text/html; charset=utf-8",
  ".ico": "image/x-icon",
  ".jpeg": "image/jpeg",
  ".jpg": "image/jpeg",
  ".js": "text/javascript; charset=utf-8",
  ".json": "application/json",
  ".mjs": "text/javascript; charset=utf-8",
  ".mp3": "audio/mpeg",
  ".ogg": "audio/ogg",
  ".otf": "font/otf",
  ".pdf": "application/pdf",
  ".png": "image/png",
  ".svg": "image/svg+xml",
  ".ttf": "font/ttf",
  ".txt": "text/plain; charset=utf-8",
  ".wasm": "application/wasm",
  ".wav": "audio/wav",
  ".webmanifest": "application/manifest+json",
  ".webp": "image/webp",
  ".woff": "font/woff",
  ".woff2": "font/woff2",
};

/**
 * What pages may load and run: their own files, and documents and pictures that they show. A picture
 * from any other address would tell somebody there that it was looked at.
 */
const contentPolicy = (scripts: readonly string[], pictures: readonly string[]) =>
  [
    "default-src 'self'",
    ["script-src 'self' 'wasm-unsafe-eval'", ...scripts].join(" "),
    "worker-src 'self'",
    "style-src 'self' 'unsafe-inline'",
    "font-src 'self' data:",
    "connect-src 'self' http: https: data: blob:",
    ["img-src 'self' data: blob:", ...pictures].join(" "),
    ["media-src 'self' data: blob:", ...pictures].join(" "),
    "frame-src blob:",
    "object-src blob:",
    "base-uri 'self'",
    "form-action 'none'",
  ].join("; ");

/** The scripts that stand in a page's own file, by which the browser tells them from any others. */
const scriptsIn = (html: string) =>
  Array.from(html.matchAll(/<script[^>]*>(.*?)<\/script>/gs), ([, script = ""]) => {
    const digest = createHash("sha256").update(script).digest("base64");
    return `'sha256-${digest}'`;
  });

const notFound: PageAnswer = {
  status: 404,
  headers: { "content-type": "text/plain" },
  body: Buffer.from("Not found"),
};

/**
 * Answers a request to the application's origin from the page folder, and from nowhere else. Pages get
 * pictures from these addresses too.
 */
export async function answerPageRequest(
  folder: string,
  url: string,
  pictures: readonly string[] = [],
): Promise<PageAnswer> {
  const path = pageFile(folder, url);
  if (path === null) return notFound;
  try {
    const type = contentTypes[extname(path).toLowerCase()] ?? "application/octet-stream";
    const body = await readFile(path);
    // Without it the page reads and parses a sprite of icons again for each new icon.
    const more: Record<string, string> = type.startsWith("text/html")
      ? { "content-security-policy": contentPolicy(scriptsIn(body.toString()), pictures) }
      : { "cache-control": "max-age=600" };
    return { status: 200, headers: { "content-type": type, ...more }, body };
  } catch {
    return notFound;
  }
}

function pageFile(folder: string, url: string): string | null {
  const { origin, pathname } = new URL(url);
  if (origin !== PAGE_ORIGIN) return null;
  try {
    const path = resolve(folder, `.${decodeURIComponent(pathname)}`);
    const inside = relative(folder, path);
    return inside.startsWith("..") || isAbsolute(inside) ? null : path;
  } catch {
    return null;
  }
}
