import iconv from "iconv-lite";

interface DecodedText {
  readonly text: string;
  /** Otherwise writing it back would change its encoding. */
  readonly utf8: boolean;
}

/** Banks still export in old encodings, and spreadsheets "Unicode text" in UTF-16. */
export function decode(data: Buffer): DecodedText {
  const wide = wideEncoding(data);
  if (wide) return { text: iconv.decode(data, wide), utf8: false };
  try {
    const text = new TextDecoder("utf-8", { fatal: true, ignoreBOM: true }).decode(data);
    return { text, utf8: true };
  } catch {
    return { text: decodeOld(data), utf8: false };
  }
}

/**
 * In the order in which they are met: Windows, programs of the DOS time, old Macs. In UTF-8, a label that
 * was shortened by bytes may end in half a letter.
 */
const encodings = ["win1252", "cp858", "macintosh", "utf8"];
/** French letters with accents, each beside one that is as large. */
const accents =
  /[a-z][àâçèéêëîïôùûü]|[àâçèéêëîïôùûü][a-z]|[A-Z][ÀÂÇÈÉÊËÎÏÔÙÛÜ]|[ÀÂÇÈÉÊËÎÏÔÙÛÜ][A-Z]/g;

/** None of them says what it is: read wrongly, words have other signs than accents in them. */
function decodeOld(data: Buffer): string {
  let best = { text: "", words: -1 };
  for (const encoding of encodings) {
    const text = iconv.decode(data, encoding);
    const words = text.match(accents)?.length ?? 0;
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
