/**
 * French sets some signs and all units off by a blank, and groups its thousands by one: no line may
 * end there. A minus is as long as a plus.
 */
export const frenchSigns = (text: string) =>
  text
    .replace(/ (?=[:;!?»%€])|(?<=«) /g, "\u00a0")
    .replace(/(?<!\d)\d{1,3}(?: \d{3})+(?!\d)/g, (amount) => amount.replaceAll(" ", "\u00a0"))
    .replace(/(?<=^|[\s(])-(?=\d[\d\s]*(?:,\d+)?(?:\s?[€%]|$))/g, "\u2212");
