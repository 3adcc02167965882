/**
 * The fields of each line, also of blank ones. A quote opens a quoted text only where a field begins,
 * and only if another one closes it: else it is a letter, such as the inches of a screen.
 */
export function readLines(text: string, delimiter: string): string[][] {
  const end = delimiter === "|" ? "\\|" : delimiter;
  const quoted = '(?: *"([^"]*(?:""[^"]*)*)"(?!"))?';
  const field = new RegExp(`${quoted}([^${end}\\r\\n]*)(${end}|\\r\\n?|\\n|$)`, "gy");
  let line: string[] = [];
  const lines = [line];
  for (const [, inside, rest = "", next] of text.matchAll(field)) {
    line.push(inside === undefined ? rest : inside.replaceAll('""', '"') + rest);
    if (next === delimiter) continue;
    line = [];
    lines.push(line);
  }
  return lines;
}

export const parseRecords = (text: string, delimiter: string) =>
  readLines(text, delimiter).filter((record) => record.some((field) => field.trim()));
