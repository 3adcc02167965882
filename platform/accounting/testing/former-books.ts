import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Bookkeeping } from "./bookkeeper";

/** Day and journal, then "411 Client 1200" by line: debits count up. */
export type FormerEntry = readonly [place: string, ...lines: string[]];

/** The first line of each file in which a program hands its entries on. */
export const entriesHead =
  "JournalCode|JournalLib|EcritureNum|EcritureDate|CompteNum|CompteLib|CompAuxNum|CompAuxLib|PieceRef|PieceDate|EcritureLib|Debit|Credit|EcritureLet|DateLet|ValidDate|Montantdevise|Idevise";

/** Takes over another program's entries of the year; a newer file ("DIFF") adds those that lack. */
export async function takeOver(
  { books, done, year }: Pick<Bookkeeping, "books" | "done" | "year">,
  entries: readonly FormerEntry[],
  mode: "FULL" | "DIFF" = "FULL",
) {
  const rows = entries.flatMap(([place, ...lines], index) => {
    const [day, journal] = place.split(" ");
    const date = `${year}${day}`;
    return lines.map((line) => {
      const [account, ...rest] = line.split(" ");
      const amount = Number(rest.at(-1));
      const party = rest.slice(0, -1).join(" ");
      return [
        ...[journal, journal, index + 1, date, account, account, party, party, `P${index}`, date],
        ...["Reprise", Math.max(amount, 0), Math.max(-amount, 0), "", "", date, "", ""],
      ].join("|");
    });
  });
  const path = join(books.folder, "..", "former.txt");
  await writeFile(path, [entriesHead, ...rows].join("\r\n"));
  return done("fec_action", "IMPORT", { path, mode });
}
