/*
 * Reduces an event to known fields with short values before it is queued. sanitizeFields hands
 * each entry to sanitizeField, which picks the check by the field's name; undefined from a check
 * means that the field is dropped, not that the event fails. Only a bad event name rejects the
 * whole. A stack is redacted first and then hashed, so its fingerprint rests on the text that is
 * sent.
 */
import { createHash } from "node:crypto";
import { homedir } from "node:os";

/** Only these fields leave the machine, as short plain values. */
const textFields = new Set(
  `event where screen feature tool action status errorCode errorClass durationBucket countBucket
  provider model stopReason documentKind viewOrigin declarationType declarationForm exportKind
  stackFingerprint`.split(/\s+/),
);
const numberFields = new Set(
  `count durationSeconds openCount documentsTotal viewsCreated viewsModified viewsDeleted
  declarationsPrepared declarationsValidated declarationsSubmitted exportsGenerated runsCompleted
  runsFailed runsWithQuestion actionsAccepted actionsRejected calls callsSucceeded callsFailed
  inputTokens outputTokens cacheReadTokens cacheWriteTokens reasoningTokens estimatedCostCents
  retryCount`.split(/\s+/),
);
const breadcrumbFields = {
  type: 64,
  status: 32,
  tool: 64,
  action: 64,
  durationBucket: 32,
  errorCode: 64,
};

export type UsageFields = Readonly<Record<string, unknown>>;

/** The fields of an event that may be sent; nothing without a valid event name. */
export function sanitizeFields(input: UsageFields): UsageFields | undefined {
  if (!sanitizeText(input.event, 64)) return undefined;
  const fields: Record<string, unknown> = {};
  for (const [name, value] of Object.entries(input)) {
    const kept = sanitizeField(name, value);
    if (kept === undefined) continue;
    fields[name] = kept;
    // A valid fingerprint from the input wins, whether it comes before or after the stack.
    if (name === "stack") fields.stackFingerprint ??= fingerprint(String(kept));
  }
  return fields;
}

function sanitizeField(name: string, value: unknown): unknown {
  if (name === "breadcrumbs") return sanitizeBreadcrumbs(value);
  if (name === "stack") return redactStack(value);
  if (textFields.has(name)) return sanitizeText(value, name === "model" ? 96 : 64);
  if (numberFields.has(name)) return sanitizeCount(value);
  // A new field stays out until its name is in one of the sets.
  return undefined;
}

function sanitizeText(value: unknown, limit: number): string | undefined {
  if (typeof value !== "string") return undefined;
  const text = value
    .trim()
    .replace(/[/\\]+/g, ":")
    .slice(0, limit);
  // The cut comes before this test, so what lies past the limit cannot fail it. A blank inside or
  // an empty text does: "a/b" passes as "a:b", "a b" does not.
  return /^[A-Za-z0-9._:+-]+$/.test(text) ? text : undefined;
}

function sanitizeCount(value: unknown): number | undefined {
  if (typeof value !== "number" || !Number.isFinite(value) || value < 0) return undefined;
  // 2.9 becomes 2; larger numbers stop at the cap instead of being dropped.
  return Math.min(Math.floor(value), 100_000_000);
}

function sanitizeBreadcrumbs(list: unknown): UsageFields[] | undefined {
  if (!Array.isArray(list)) return undefined;
  const crumbs = list.slice(0, 10).flatMap((item: unknown) => {
    if (typeof item !== "object" || item === null) return [];
    const values: UsageFields = { ...item };
    const crumb = Object.entries(breadcrumbFields).flatMap(([name, limit]) => {
      const text = sanitizeText(values[name], limit);
      return text ? [[name, text] as const] : [];
    });
    // Entries follow the order of breadcrumbFields, where type is first, so a crumb without a
    // valid type starts with another field, or is empty, and is dropped.
    return crumb[0]?.[0] === "type" ? [Object.fromEntries(crumb)] : [];
  });
  return crumbs.length > 0 ? crumbs : undefined;
}

/** Takes paths, addresses and user names out of a stack. */
export function redactStack(value: unknown, home = homedir()): string | undefined {
  if (typeof value !== "string") return undefined;
  // A user name with a blank in it would end the patterns too early.
  const plainHome = home.includes("\\") ? "C:\\Users\\user" : "/Users/user";
  const stack = value.slice(0, 3000);
  // URLs go before the path patterns, which would otherwise eat their slashes. A home of one
  // character is skipped, as replacing "/" would hit each slash.
  const text = (home.length > 1 ? stack.replaceAll(home, plainHome) : stack)
    .replace(/file:\/\/[^\s)]+/g, "file://<redacted>")
    .replace(/https?:\/\/[^\s)]+/g, "<url>")
    .replace(/\/Users\/[^/\s)]+/g, "/Users/<redacted>")
    .replace(/C:\\Users\\[^\\\s)]+/gi, "C:\\Users\\<redacted>")
    .replace(/(?:\/[^/\s)]+){2,}/g, "/<path>")
    .replace(/[A-Za-z]:\\[^\s)]+/g, "<path>")
    .trim()
    .slice(0, 1200);
  return text || undefined;
}

function fingerprint(stack: string): string {
  return createHash("sha256").update(stack).digest("base64url").slice(0, 32);
}
