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
  try {
    const text = new TextDecoder("utf-8", { fatal: true, ignoreBOM: true }).decode(data);
    return { text, utf8: true };
  } catch {
    return { text: decodeShortened(data) ?? decodeOld(data), utf8: false };
  }
}

const count = (text: string, signs: RegExp) => text.match(signs)?.length ?? 0;

/** In UTF-8, a label that was shortened by bytes may end in half a letter. */
function decodeShortened(data: Buffer): string | undefined {
  const text = data.toString();
  const isUtf8 = count(text, /\ufffd/g) < count(text, /[\u0080-\ufffc]/g);
  return isUtf8 ? text.replaceAll("\ufffd", "") : undefined;
}

/** In the order in which they are met: Windows, other systems, programs of the DOS time, old Macs. */
const encodings = ["win1252", "iso-8859-15", "cp858", "macintosh"];
/** French letters with accents, each beside one that is as large, and amounts in euros. */
const french =
  /[a-z][àâçèéêëîïôùûüœ]|[àâçèéêëîïôùûüœ][a-z]|[A-Z][ÀÂÇÈÉÊËÎÏÔÙÛÜŒ]|[ÀÂÇÈÉÊËÎÏÔÙÛÜŒ][A-Z]|\d ?€/g;

/** None of them says what it is: read wrongly, words have other signs than accents in them. */
function decodeOld(data: Buffer): string {
  let best = { text: "", words: -1 };
  for (const encoding of encodings) {
    const text = iconv.decode(data, encoding);
    const words = count(text, french);
    if (words > best.words) best = { text, words };
  }
  return best.text;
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
