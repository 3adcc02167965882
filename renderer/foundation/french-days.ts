/** Days in French words, whose first of a month is "1er": `Intl` writes "1 décembre". */
export function frenchDays(options: Intl.DateTimeFormatOptions): (moment: Date | number) => string {
  const words = new Intl.DateTimeFormat("fr-FR", options);
  return (moment) => words.format(moment).replace(/\b1(?= \p{L})/u, "1er");
}
