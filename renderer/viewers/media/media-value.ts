/*
 * Decides whether a file can be shown as a picture, a sound or a drawing, and turns its contents
 * into a data URL. A string is taken for a finished data URL and judged by its prefix; a record is
 * judged by its normalized MIME type, and its URL is put together here. Drawings take a branch of
 * their own, since their contents may be text as well as base64. What doesn't fit the requested
 * kind gives undefined instead of an error.
 */
import type { FileContents } from "../../../platform/agent-server/client/records";
import { fileTypeOf, type PreviewKind } from "../../../platform/file-types";
import { bytesFromBase64 } from "../../foundation/base64";

export type MediaKind = Extract<PreviewKind, "image" | "audio" | "svg">;

/** A file's content as the agent server read it, or a data URL. */
export type MediaValue = string | FileContents;

/** Names that browsers don't play, though they know the format. */
const aliases: Readonly<Record<string, string>> = {
  "audio/x-aac": "audio/aac",
  "audio/x-m4a": "audio/mp4",
};

const SVG_TYPE = "image/svg+xml";

export function mediaKindFromPath(path: string | undefined): MediaKind | undefined {
  const kind = path && fileTypeOf(path)?.kind;
  return kind === "image" || kind === "audio" || kind === "svg" ? kind : undefined;
}

/**
 * Parameters go first, then spaces and capitals: `Audio/X-M4A; codecs=mp4a` becomes `audio/x-m4a`,
 * and by its alias `audio/mp4`. A blank type gives undefined, as a missing one does.
 */
export function normalizeMimeType(type: string | undefined): string | undefined {
  const plain = type?.split(";", 1)[0]?.trim().toLowerCase();
  return plain ? (aliases[plain] ?? plain) : undefined;
}

export const isBinaryContent = (value: MediaValue | undefined) =>
  typeof value === "object" && value.type === "binary";

/** A picture whose name says something else. */
export const pictureKind = (value: MediaValue | undefined): MediaKind | undefined =>
  typeof value === "object" && value.type === "binary" && value.mimeType.startsWith("image/")
    ? "image"
    : undefined;

export const isEmptyValue = (value: MediaValue | undefined) =>
  !(typeof value === "object" ? value.content : value);

function validDataUrl(text: string, kind: MediaKind): string | undefined {
  if (kind === "svg") return text.startsWith(`data:${SVG_TYPE}`) ? text : undefined;
  if (!text.startsWith(`data:${kind}/`)) return undefined;
  const [name] = text.slice("data:".length).split(";", 1);
  const alias = name && aliases[name];
  // A string pattern replaces the first match alone, which is the name right behind `data:`, so
  // the payload stays untouched.
  return alias ? text.replace(name, alias) : text;
}

const encodingOf = (value: FileContents) => ("encoding" in value ? value.encoding : undefined);

/** What a picture or a player can show. */
export function dataUrlFromMediaValue(
  value: MediaValue | undefined,
  kind: MediaKind,
): string | undefined {
  if (!value || typeof value === "string") return value && validDataUrl(value, kind);
  const type = normalizeMimeType(value.mimeType);
  const isBase64 = encodingOf(value) === "base64";
  if (!value.content || !type) return undefined;
  if (kind === "svg") {
    if (type !== SVG_TYPE) return undefined;
    return isBase64
      ? `data:${SVG_TYPE};base64,${value.content}`
      : `data:${SVG_TYPE};charset=utf-8,${encodeURIComponent(value.content)}`;
  }
  const isOfKind = type.startsWith(`${kind}/`);
  // Text under an image or audio type is refused: its content isn't base64 and couldn't be decoded
  // as such.
  return isOfKind && isBase64 ? `data:${type};base64,${value.content}` : undefined;
}

/** The source text of a drawing. */
export function svgTextFromValue(value: MediaValue | undefined): string | undefined {
  if (typeof value !== "object" || normalizeMimeType(value.mimeType) !== SVG_TYPE) return undefined;
  if (encodingOf(value) !== "base64") return value.content;
  try {
    // Bad base64 throws and ends in undefined. Bytes that aren't UTF-8 don't throw; they become
    // replacement characters.
    return new TextDecoder().decode(bytesFromBase64(value.content));
  } catch {
    return undefined;
  }
}
