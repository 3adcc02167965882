import { Refusal } from "../core/refusal";
import type { Day } from "../records/days";
import { formatDay } from "../records/days";
import { groupBy } from "../records/group";
import { abs, add, type Cents, formatAmount, noCents } from "../records/money";
import type { FileLine } from "./read-entries";

export interface FileEntry {
  /** Undefined where the file's numbers are of no use. */
  readonly number: string | undefined;
  readonly lines: readonly FileLine[];
}

/** One by one: a year of entries has more lines than a call may have arguments. */
export function sumOf(lines: readonly Pick<FileLine, "amount">[]): Cents {
  return lines.reduce((sum, { amount }) => add(sum, amount), noCents);
}

function isEntry(lines: readonly FileLine[]): boolean {
  return sumOf(lines) === 0 && new Set(lines.map(({ date }) => date)).size === 1;
}

/**
 * Opening balances are known by their journal, wherever they stand. "Achats divers" are none, nor is the
 * journal of a "nouveau magasin".
 */
export function isOpening({ journal, journalLabel }: FileLine): boolean {
  if (journal === "AD" && /achat/i.test(journalLabel)) return false;
  const isNamed = /(^|\W)[aà]\W*nouveau|nouveaux?\W*\d*$/i.test(journalLabel);
  return isNamed || /^(AN|ANO|RAN|AD|OUV)$/.test(journal);
}

/** Opening balances often keep the days on which their pieces were written. */
export function datedAtOpening(lines: readonly FileLine[], firstDay: Day): FileLine[] {
  return lines.map((line) =>
    isOpening(line)
      ? {
          ...line,
          journal: "AN",
          journalLabel: "À-nouveaux",
          date: firstDay,
          pieceDate: line.pieceDate ?? line.date,
        }
      : line,
  );
}

/** Finds the entries of a file again, whatever its program did to their numbers. */
export function groupEntries(lines: readonly FileLine[]): FileEntry[] {
  const ways: readonly ((line: FileLine) => string)[] = [
    ({ journal, number }) => `${journal}\n${number}`,
    ({ journal, number, date }) => `${journal}\n${number}\n${date}`,
    ({ journal, date, reference }) => `${journal}\n${date}\n${reference}`,
  ];
  for (const [way, key] of ways.entries()) {
    const groups = [...groupBy(lines, key).values()];
    if (!groups.every(isEntry)) continue;
    const numbered = way === 0 && groups.every(([first]) => first?.number);
    return groups.map((group) => ({
      number: numbered ? group[0]?.number : undefined,
      lines: group,
    }));
  }
  return [...groupBy(lines, ({ journal, date }) => `${journal}\n${date}`).values()].flatMap(
    cutWhereBalanced,
  );
}

function cutWhereBalanced(lines: readonly FileLine[]): FileEntry[] {
  const entries: FileEntry[] = [];
  let open: FileLine[] = [];
  let rest: Cents = noCents;
  for (const line of lines) {
    open.push(line);
    rest = add(rest, line.amount);
    if (rest !== 0) continue;
    entries.push({ number: undefined, lines: open });
    open = [];
  }
  const [first] = open;
  if (first) {
    throw new Refusal(
      `Les écritures du journal ${first.journal} au ${formatDay(first.date)} ne sont pas équilibrées\u00a0: il y a ${formatAmount(abs(rest))} de trop au ${rest > 0 ? "débit" : "crédit"} (à partir de la ligne ${first.at} du fichier). Rien n’a été importé.`,
    );
  }
  return entries;
}
