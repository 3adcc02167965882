/** As they stand in a sentence. */
export const monthNames: readonly string[] = [
  "janvier",
  "février",
  "mars",
  "avril",
  "mai",
  "juin",
  "juillet",
  "août",
  "septembre",
  "octobre",
  "novembre",
  "décembre",
];

/** As they stand alone: "Mars". */
export const monthTitles = monthNames.map((name) => name.replace(/^./, (one) => one.toUpperCase()));

/** As they stand where there is little room. */
export const shortMonthNames: readonly string[] = [
  ...["janv.", "févr.", "mars", "avr.", "mai", "juin"],
  ...["juil.", "août", "sept.", "oct.", "nov.", "déc."],
];

/** "mars 2025", of a day or of "2025-03". */
export const monthLabel = (day: string) =>
  `${monthNames[Number(day.slice(5, 7)) - 1]} ${day.slice(0, 4)}`;

/** "mars 2025", or "du 16 au 31 mars 2025" of what begins amid a month and ends with it. */
export function restOfMonthLabel(first: string, last: string): string {
  const begin = Number(first.slice(8, 10));
  if (begin <= 1) return monthLabel(first);
  return `du ${begin} au ${Number(last.slice(8, 10))} ${monthLabel(last)}`;
}
