import { z } from "zod";
import { isOfOurTime, readDay } from "../records/days";
import { toCents, toEuros } from "../records/money";
import type { ValidationError } from "../records/refusals";
import { Refusal } from "./refusal";

/**
 * Arguments arrive loosely typed (numbers as text, moments where a day is meant). These
 * fields bring them into one form; everything behind them is strictly typed.
 */
const required = "Valeur obligatoire";

const orRequired = (message: string) => ({
  error: (issue: { input?: unknown }) => (isNone(issue.input) ? required : message),
});

function isNone(value: unknown): boolean {
  return value === null || value === undefined || (typeof value === "string" && !value.trim());
}

function fromText(read: (text: string) => unknown) {
  return (value: unknown) =>
    typeof value === "string" && value.trim() ? read(value.trim()) : value;
}

/** Signs that turn round whatever is written after them, such as the rest of a question. */
const turning = /[\u202a-\u202e\u2066-\u2069]/g;

/** A trimmed text that is not empty; ids are texts too. */
export const text = z.preprocess(
  (value) => {
    if (typeof value === "string") return value.replace(turning, "");
    return typeof value === "number" || typeof value === "boolean" ? String(value) : value;
  },
  z.string(orRequired("Texte attendu")).trim().min(1, required),
);

export const email = text.pipe(z.email("Adresse e-mail attendue"));

/** A text kept to the letter: file contents, paths, queries. */
export const verbatim = z.string(orRequired("Texte attendu"));

export const number = z.preprocess(
  fromText((value) => Number(value.replace(/\s/g, "").replace(",", "."))),
  // The books hold less than a thousand billion.
  z.number(orRequired("Nombre attendu")).refine((value) => Math.abs(value) < 1e12, {
    message: "Montant trop grand",
  }),
);

export const whole = z.preprocess(
  fromText((value) => Number(value)),
  z.number(orRequired("Nombre entier attendu")).int("Nombre entier attendu"),
);

/** Euros, rounded to the cent. */
export const amount = number.transform((value) => toEuros(toCents(value)));

export const positiveAmount = amount.pipe(z.number().min(0, "Montant positif attendu"));

export const amountAboveZero = amount.pipe(z.number().positive("Montant supérieur à 0 attendu"));

export const percentage = number
  .pipe(z.number().min(0, "Entre 0 et 100").max(100, "Entre 0 et 100"))
  .describe("20 for 20 %");

export const boolean = z.preprocess(
  (value) => {
    if (value === "true" || value === "1" || value === 1) return true;
    if (value === "false" || value === "0" || value === 0) return false;
    return value;
  },
  z.boolean(orRequired("Oui ou non attendu")),
);

/** A calendar day, also as people write it; of a moment the first ten characters count. */
export const day = z.preprocess(
  fromText((value) => {
    const moment = /^\d{4}-\d{2}-\d{2}(?=[T ])/.exec(value);
    return moment?.[0] ?? readDay(value, { shortYears: false }) ?? value;
  }),
  z.string(orRequired("Date attendue")).refine(isOfOurTime, "Date inconnue du calendrier").meta({
    format: "date",
  }),
);

export const month = z
  .string(orRequired("Mois attendu"))
  .regex(/^\d{4}-(0[1-9]|1[0-2])$/, "Mois attendu, par exemple 2026-03");

export function choice<const Value extends string>(values: readonly [Value, ...Value[]]) {
  return z.enum(values, orRequired("Valeur non prévue"));
}

export const record = z.record(
  z.string(),
  z.unknown(),
  orRequired("Données structurées attendues"),
);

/** The agent isn't told of it. */
export const forPages = <Schema extends z.ZodType>(schema: Schema) =>
  schema.meta({ forPages: true });

/** Null and the empty text mean that the value is left out. */
export function optional<Schema extends z.ZodType>(schema: Schema) {
  return z.preprocess((value) => (isNone(value) ? undefined : value), schema.optional());
}

/** For changes of a stored record: left out keeps the value, null or an empty text clears it. */
export function clearable<Schema extends z.ZodType>(schema: Schema) {
  return z.preprocess(
    (value) => (value !== undefined && isNone(value) ? null : value),
    schema.nullable().optional(),
  );
}

/** Forms show all that is known, and leave out what was emptied. The agent leaves out what stays as it is. */
export const stays = <Value>(given: Value | null | undefined, known: Value | null | undefined) =>
  (given === undefined ? known : given) ?? undefined;

/** "Taux de TVA inconnu" goes on a sentence; "IBAN attendu" keeps its capitals. */
const inSentence = (reason: string) =>
  reason.replace(/^\p{Lu}(?=\P{Lu})/u, (letter) => letter.toLowerCase());

/** The values of a closed list; categories are too many, and stand in the schema of their piece. */
export function allowedBy(issue: z.core.$ZodIssue | undefined): Pick<ValidationError, "allowed"> {
  if (issue?.code !== "invalid_value" || issue.values.length > 40) return {};
  return { allowed: issue.values.map(String) };
}

/** Checks loosely typed data; a refusal names each field that does not fit. */
export function parse<Schema extends z.ZodType>(schema: Schema, data: unknown): z.output<Schema> {
  const result = schema.safeParse(data, {
    error: ({ input }) => (isNone(input) ? required : "Valeur non prévue"),
  });
  if (result.success) return result.data;
  const errors = result.error.issues.map((issue) => ({
    loc: issue.path.map((step) => (typeof step === "symbol" ? String(step) : step)),
    msg: issue.message,
    ...allowedBy(issue),
  }));
  const reasons = [...new Set(errors.map((error) => inSentence(error.msg)))].join(", ");
  throw new Refusal(`Les informations transmises ne conviennent pas\u00a0: ${reasons}.`, {
    validation_errors: errors,
  });
}
