const DELIMITER_CANDIDATES = [";", "\t", ",", "|"];
const SAMPLE_LINES = 20;

/** Two quotes in a quoted text are one that belongs to it: they close and open again. */
function countDelimiterOutsideQuotes(line: string, delimiter: string): number {
  return line
    .split('"')
    .filter((_, index) => index % 2 === 0)
    .reduce((count, part) => count + part.split(delimiter).length - 1, 0);
}

/** Many columns in many lines speak for a delimiter, lines of different lengths against it. */
function scoreDelimiter(lines: readonly string[], delimiter: string): number {
  const counts = lines
    .map((line) => countDelimiterOutsideQuotes(line, delimiter))
    .filter((count) => count > 0);
  if (counts.length === 0) return Number.NEGATIVE_INFINITY;
  const total = counts.reduce((sum, count) => sum + count, 0);
  const average = total / counts.length;
  const spread = counts.reduce((sum, count) => sum + Math.abs(count - average), 0);
  return 10 * counts.length + total - 4 * spread;
}

function firstLines(text: string): string[] {
  const lines: string[] = [];
  for (const [line] of text.matchAll(/[^\r\n]+/g)) {
    if (line.trim()) lines.push(line.trim());
    if (lines.length === SAMPLE_LINES) break;
  }
  return lines;
}

export function detectCsvDelimiter(text: string): string {
  const lines = firstLines(text);
  let best = { delimiter: ",", score: Number.NEGATIVE_INFINITY };
  for (const delimiter of DELIMITER_CANDIDATES) {
    const score = scoreDelimiter(lines, delimiter);
    if (score > best.score) best = { delimiter, score };
  }
  return best.delimiter;
}
