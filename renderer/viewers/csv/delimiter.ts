import { readLines } from "./records";

const DELIMITER_CANDIDATES = [";", "\t", ",", "|"];
const SAMPLE_LINES = 20;

/** Many columns in many lines speak for a delimiter, lines of different lengths against it. */
function scoreDelimiter(sample: string, delimiter: string): number {
  const counts = readLines(sample, delimiter)
    .map((record) => record.length - 1)
    .filter((count) => count > 0);
  if (counts.length === 0) return Number.NEGATIVE_INFINITY;
  const total = counts.reduce((sum, count) => sum + count, 0);
  const average = total / counts.length;
  const spread = counts.reduce((sum, count) => sum + Math.abs(count - average), 0);
  return 10 * counts.length + total - 4 * spread;
}

function firstLines(text: string): string {
  const lines: string[] = [];
  for (const [line] of text.matchAll(/[^\r\n]+/g)) {
    if (line.trim()) lines.push(line.trim());
    if (lines.length === SAMPLE_LINES) break;
  }
  return lines.join("\n");
}

const count = (line: string, sign: RegExp) => line.match(sign)?.length ?? 0;

/** Beside as many of the others, a comma is mostly that of an amount or of a sentence. */
const withoutOtherCommas = (sample: string) =>
  sample.replace(/^.*[;\t|].*$/gm, (line) =>
    count(line, /[;\t|]/g) < count(line, /,(?! )/g)
      ? line
      : line.replace(/(?<=\d),(?=\d\d(?!\d))|,(?= )/g, "."),
  );

export function detectCsvDelimiter(text: string): string {
  const sample = withoutOtherCommas(firstLines(text));
  let best = { delimiter: ",", score: Number.NEGATIVE_INFINITY };
  for (const delimiter of DELIMITER_CANDIDATES) {
    const score = scoreDelimiter(sample, delimiter);
    if (score > best.score) best = { delimiter, score };
  }
  return best.delimiter;
}
