import { checksum } from "../../foundation/storage/targets";

/** Longer texts are drawn in part, and known by samples. */
export const VIRTUALIZE_BYTES = 500_000;

const WINDOW = 4096;

/** Names a text for caches. Above the limit, equal keys don't prove equal texts. */
export function sampledChecksum(text: string, limit = VIRTUALIZE_BYTES): string | undefined {
  if (text.length <= limit) return checksum(text);
  const last = text.length - WINDOW;
  const places = [0, 0.25, 0.5, 0.75].map((part) => Math.floor(text.length * part));
  const samples = [...places, last].map((place) => {
    const start = Math.min(Math.max(0, place - WINDOW / 2), last);
    return checksum(text.slice(start, start + WINDOW));
  });
  return [text.length, ...samples].join(":");
}
