/** Upper half of the letters that DOS programs write. */
const dosLetters =
  "ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜø£Ø×ƒáíóúñÑªº¿®¬½¼¡«»░▒▓│┤ÁÂÀ©╣║╗╝¢¥┐└┴┬├─┼ãÃ╚╔╩╦╠═╬¤ðÐÊËÈıÍÎÏ┘┌█▄¦Ì▀ÓßÔÒõÕµþÞÚÛÙýÝ¯´\u00ad±‗¾¶§÷¸°¨·¹³²■\u00a0";

/** The text of a file that another program wrote, in whichever letters. */
export function decode(content: Uint8Array): string {
  const text =
    readWide(content) ?? readUtf8(content) ?? readShortenedUtf8(content) ?? readOldLetters(content);
  return mendTwiceRead(text.replace(/^\ufeff/, ""));
}

/** Spreadsheets save "Unicode text" with two bytes for each letter, and a mark before them. */
function readWide(content: Uint8Array): string | undefined {
  const isWide = content[0] === 0xff && content[1] === 0xfe;
  return isWide ? new TextDecoder("utf-16le").decode(content) : undefined;
}

function readUtf8(content: Uint8Array): string | undefined {
  try {
    return new TextDecoder("utf-8", { fatal: true }).decode(content);
  } catch {
    return undefined;
  }
}

/** Labels that were shortened by bytes may end in half a letter. */
function readShortenedUtf8(content: Uint8Array): string | undefined {
  const text = new TextDecoder().decode(content);
  const count = (letters: RegExp) => text.match(letters)?.length ?? 0;
  const isUtf8 = count(/\ufffd/g) < count(/[\u0080-\ufffc]/g);
  return isUtf8 ? text.replaceAll("\ufffd", "") : undefined;
}

function readOldLetters(content: Uint8Array): string {
  if (!content.some((byte) => byte >= 0x80 && byte <= 0x9f)) {
    return new TextDecoder("iso-8859-15").decode(content);
  }
  const windows = new TextDecoder("windows-1252").decode(content);
  const dos = Array.from(content, (byte) =>
    byte < 0x80 ? String.fromCharCode(byte) : (dosLetters[byte - 0x80] ?? ""),
  ).join("");
  const french = (text: string) => text.match(/[éèêëàâçîïôùûÉÈÊÀÇ°œ]/g)?.length ?? 0;
  return french(dos) > french(windows) ? dos : windows;
}

/** "Ã©" is an é that was read as two letters, and written again. */
function mendTwiceRead(text: string): string {
  const isOneByte = [...text].every((letter) => letter <= "\u00ff");
  if (!isOneByte || !/[ÃÂ][\u0080-\u00bf]/.test(text)) return text;
  return readUtf8(Buffer.from(text, "latin1")) ?? text;
}
