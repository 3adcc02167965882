import { signsOf } from "../records/bank-texts";
import { plainWords } from "../records/names";

/** What it was for, and not whose it was. */
const purposes =
  /\b(acomptes?|arrhes|devis|commandes?|cde|remb\w*|annul\w*|retours?|avoirs?|restitution|cautions?|depots?|garanties?)\b/g;

const namesIn = (label: string) => signsOf(plainWords(label).replace(purposes, " "));

/** Banks write more of one payment than of another: "VIR HEBERT", "VIREMENT EMIS /BEN MENUISERIE HEBERT". */
export function nameTheSame(one: string, other: string): boolean {
  const [fewer = [], more = []] = [namesIn(one), namesIn(other)].toSorted(
    (a, b) => a.length - b.length,
  );
  return fewer.length > 0 && fewer.every((name) => more.includes(name));
}
