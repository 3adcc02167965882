/** Writes numbers the French way. Without options of its own, what rounds to zero has no sign. */
export function frenchNumbers(options: Intl.NumberFormatOptions): (value: number) => string {
  const french = new Intl.NumberFormat("fr-FR", { signDisplay: "negative", ...options });
  // Among tabular figures a hyphen stands off its number, and screen readers pass it over.
  return (value) => french.format(value).replace("-", "\u2212");
}

const written = frenchNumbers({
  minimumFractionDigits: 2,
  maximumFractionDigits: 2,
  signDisplay: "auto",
});

/** `Number` alone would also read "0x10" and "Infinity". */
const decimal = /^[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i;

const readDecimal = (text: string) => (decimal.test(text) ? Number(text) : Number.NaN);

function toNumber(value: unknown): number {
  if (typeof value === "string") return value.trim() === "" ? 0 : readDecimal(value.trim());
  return value === null || typeof value === "boolean" || typeof value === "number"
    ? Number(value)
    : Number.NaN;
}

/** "1 234,50", as every screen writes an amount; empty for what isn't one. */
export function formatAmount(value: unknown): string {
  const amount = toNumber(value);
  return Number.isNaN(amount) ? "" : written(amount);
}

/** "1 500": thresholds and the like are read without their cents, unless they have some. */
export const formatRoundAmount = (value: number) => formatAmount(value).replace(/,00$/, "");

const exact = frenchNumbers({
  minimumFractionDigits: 2,
  maximumFractionDigits: 10,
  signDisplay: "auto",
});

/** As an amount, where it may be a rate: "0,9123" loses nothing. */
export function formatFigure(value: unknown): string {
  const figure = toNumber(value);
  return Number.isNaN(figure) ? "" : exact(figure);
}

/** Only at the end: "12€50" isn't 1250. */
const withoutSigns = (text: string) =>
  text
    .replace(/\s/g, "")
    .replace(/(€|eur(os?)?)$/i, "")
    .replace("\u2212", "-");

function readNumber(plain: string): number | undefined {
  const number = readDecimal(plain.replace(",", "."));
  return Number.isFinite(number) ? number : undefined;
}

/** A number as people type or paste it, such as a rate: "1 234,56", "-12.3", ",5", "80 %". */
export const parseTypedNumber = (text: string) => readNumber(withoutSigns(text).replace(/%$/, ""));

const thousands = /^[+-]?[1-9]\d{0,2}(\.\d{3})+(,\d*)?$/;

/** An amount in whole cents: these have two digits, so that "12.500" can only mean thousands. */
export function parseTypedAmount(text: string): number | undefined {
  const plain = withoutSigns(text);
  return readNumber(thousands.test(plain) ? plain.replaceAll(".", "") : plain);
}

/** Prices, litres and kilometres may have three decimals: "2.000" could be either, and is asked about. */
export const isDoubtful = (text: string) => /^[1-9]\d{0,2}\.\d{3}$/.test(withoutSigns(text));

export const parseUndoubted = (text: string) =>
  isDoubtful(text) ? undefined : parseTypedAmount(text);

/** What was typed, the way every screen writes an amount; what is none stays as it is. */
export function asWritten(text: string): string {
  const amount = parseTypedAmount(text);
  return amount !== undefined && amount === Math.round(amount * 100) / 100
    ? formatAmount(amount)
    : text;
}
