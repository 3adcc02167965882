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
