import iconv from "iconv-lite";

/** What stands in these belongs to the layout. Those that came later are marked by a star. */
const silent = new Set(["fonttbl", "colortbl", "stylesheet", "info", "pict", "fldinst"]);

const signs: Readonly<Record<string, string>> = {
  par: "\n",
  line: "\n",
  row: "\n",
  sect: "\n",
  page: "\n",
  tab: "\t",
  cell: "\t",
  lquote: "‘",
  rquote: "’",
  ldblquote: "“",
  rdblquote: "”",
  endash: "–",
  emdash: "—",
  bullet: "•",
  "~": "\u00a0",
  _: "-",
  "\\": "\\",
  "{": "{",
  "}": "}",
  "\r": "\n",
  "\n": "\n",
};

const tokens =
  /(?<brace>[{}])|\\(?<word>[a-z]+)(?<value>-?\d+)? ?|(?<codes>(?:\\'[\da-f]{2})+)|\\(?<sign>[^a-z])|(?<plain>[^\\{}\r\n]+)/gis;

export const isRtf = (data: Buffer) => data.subarray(0, 5).equals(Buffer.from("{\\rtf"));

/** The words of a letter or contract, without its layout; the cells of its tables are parted by tabs. */
export function readRtf(data: Buffer): string {
  const source = data.toString("latin1");
  const page = `win${/\\ansicpg(\d+)/.exec(source)?.[1]}`;
  const encoding = iconv.encodingExists(page) ? page : "win1252";
  const outer: { isSilent: boolean; spare: number }[] = [];
  let group = { isSilent: false, spare: 1 };
  let text = "";
  /** So many signs repeat the one before, for programs that don't know it. */
  let repeated = 0;
  function add(piece: string) {
    if (!group.isSilent) text += piece.slice(repeated);
    repeated = Math.max(0, repeated - piece.length);
  }

  const reader = new RegExp(tokens);
  for (let found = reader.exec(source); found; found = reader.exec(source)) {
    const { brace, word, value, codes, sign, plain } = found.groups ?? {};
    if (brace) {
      repeated = 0;
      if (brace === "{") outer.push({ ...group });
      else group = outer.pop() ?? group;
    } else if (plain && group.isSilent) continue;
    else if (plain) add(iconv.decode(Buffer.from(plain, "latin1"), encoding));
    else if (codes) add(iconv.decode(Buffer.from(codes.replaceAll("\\'", ""), "hex"), encoding));
    else if (sign === "*" || silent.has(word ?? "")) group.isSilent = true;
    else if (word === "uc") group.spare = Number(value);
    else if (word === "u") {
      add(String.fromCharCode(Number(value) & 0xffff));
      repeated = group.spare;
    } else if (word === "bin") reader.lastIndex += Number(value);
    else add(signs[word ?? sign ?? ""] ?? "");
  }
  return text.trim();
}
