import { decode } from "../../texts";

/** Old programs fill fields with zeros, and write a sign behind the last line. */
const signsOfPrograms = /[^\P{Cc}\s]+/gu;

/** The text of another program's file, without the marks that its way here left in it. */
export function readText(content: Buffer): string {
  const text = mendTwiceRead(decode(content).text.replace(/^\ufeff/, ""));
  return text.replace(signsOfPrograms, "");
}

/** "Ã©" is an é that was read as two letters, and written again. */
function mendTwiceRead(text: string): string {
  if (/[\u0100-\uffff]/.test(text) || !/[ÃÂ][\u0080-\u00bf]/.test(text)) return text;
  const once = decode(Buffer.from(text, "latin1"));
  return once.utf8 ? once.text : text;
}
