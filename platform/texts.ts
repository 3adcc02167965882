import { isUtf8 } from "node:buffer";
import iconv from "iconv-lite";

interface DecodedText {
  readonly text: string;
  /** Otherwise writing it back would change its encoding. */
  readonly utf8: boolean;
}

/**
 * How all programs read texts that others wrote. Banks still export in old encodings, and spreadsheets
 * "Unicode text" in UTF-16.
 */
export function decode(data: Buffer): DecodedText {
  const wide = wideEncoding(data);
  if (wide) return { text: iconv.decode(data, wide), utf8: false };
  if (isUtf8(data)) return { text: data.toString(), utf8: true };
  const latin = data.toString("latin1");
  const accent = latin.search(/[\x80-\xff]/);
  const sample = data.subarray(Math.max(0, accent - 1), accent + telling);
  // In UTF-8, a label that was shortened by bytes may end in half a letter.
  if (isShortened(sample)) {
    return { text: data.toString().replaceAll("\ufffd", ""), utf8: false };
  }
  const encoding = oldEncoding(sample);
  // What most files are in differs in a few signs alone: several times as quick.
  const text =
    encoding === "win1252"
      ? latin.replace(/[\x80-\x9f]/g, (sign) => iconv.decode(Buffer.from(sign, "latin1"), encoding))
      : iconv.decode(data, encoding);
  return { text, utf8: false };
}

/** So many bytes from the first accent on tell the encoding; whole years of entries would take seconds. */
const telling = 256 * 1024;

const count = (text: string, signs: RegExp) => text.match(signs)?.length ?? 0;

function isShortened(sample: Buffer): boolean {
  const text = sample.toString();
  return count(text, /\ufffd/g) < count(text, /[\u0080-\ufffc]/g);
}

/** In the order in which they are met: Windows, other systems, programs of the DOS time, old Macs. */
const encodings = ["win1252", "iso-8859-15", "cp858", "macintosh"];
/** French letters with accents, each beside one that is as large, and amounts with their hard spaces and euros. */
const french =
  /[a-z][àâçèéêëîïôùûüœ]|[àâçèéêëîïôùûüœ][a-z]|[A-Z][ÀÂÇÈÉÊËÎÏÔÙÛÜŒ]|[ÀÂÇÈÉÊËÎÏÔÙÛÜŒ][A-Z]|\d[ \u00a0]?€|\d\u00a0(?=\d)/g;

/** None of them says what it is: read wrongly, words have other signs than accents in them. */
function oldEncoding(sample: Buffer): string {
  let best = { encoding: "", words: -1 };
  for (const encoding of encodings) {
    const words = count(iconv.decode(sample, encoding), french);
    if (words > best.words) best = { encoding, words };
  }
  return best.encoding;
}

/** Texts hold no zeros, but for the empty halves of UTF-16 letters. */
export function isText(data: Buffer): boolean {
  return !data.subarray(0, 8192).includes(0) || wideEncoding(data) !== undefined;
}

function wideEncoding(data: Buffer): "utf-16le" | "utf-16be" | undefined {
  if (data[0] === 0xff && data[1] === 0xfe) return "utf-16le";
  if (data[0] === 0xfe && data[1] === 0xff) return "utf-16be";
  const start = data.subarray(0, 512);
  const empty = [0, 0];
  for (const [index, byte] of start.entries())
    if (byte === 0) empty[index % 2] = 1 + (empty[index % 2] ?? 0);
  const [even = 0, odd = 0] = empty;
  // Almost every second byte, as in a text of Latin letters.
  const enough = start.length * 0.4;
  if (start.length > 3 && odd > enough && even === 0) return "utf-16le";
  return start.length > 3 && even > enough && odd === 0 ? "utf-16be" : undefined;
}
