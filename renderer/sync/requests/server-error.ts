import { type Fields, isRecord, listOf } from "../../foundation/values";
import type { TextKey } from "../../i18n/dictionary";
import { appDictEn } from "../../i18n/en";
import { resolveTemplate, type TemplateValues, type Translate } from "../../i18n/template";
import { isTransientError } from "./retry";

const toText = (value: unknown) => (typeof value === "string" ? value.trim() : "");

/** The text of a key, or its English wording where no translator has it. */
function tr(
  t: Translate | undefined,
  key: TextKey & keyof typeof appDictEn,
  values?: TemplateValues,
) {
  const text = t?.(key, values);
  return text && text !== key ? text : resolveTemplate(appDictEn[key], values);
}

/** The client reports an error answer as the cause of its rejection. */
function unwrapNamedError(error: unknown): unknown {
  const cause = error instanceof Error ? error.cause : undefined;
  return isRecord(cause) && "body" in cause ? cause.body : error;
}

function parseReadableConfigInvalidError(data: Fields, t?: Translate): string {
  const path = typeof data.path === "string" && data.path !== "" ? data.path : "config";
  const issues = listOf(data.issues)
    .filter(isRecord)
    .map((issue) => {
      const field = Array.isArray(issue.path) ? issue.path.join(".") : "";
      return [field, toText(issue.message)].filter(Boolean).join(": ");
    });
  const message = issues.filter(Boolean).join("\n") || toText(data.message);
  return message
    ? tr(t, "error.chain.configInvalidWithMessage", { path, message })
    : tr(t, "error.chain.configInvalid", { path });
}

const SUGGESTIONS_SHOWN = 5;

function parseReadableProviderModelNotFoundError(data: Fields, t?: Translate): string {
  const suggestions = listOf(data.suggestions)
    .map(toText)
    .filter(Boolean)
    .slice(0, SUGGESTIONS_SHOWN);
  const names = { provider: toText(data.providerID), model: toText(data.modelID) };
  return [
    tr(t, "error.chain.modelNotFound", names),
    ...(suggestions.length > 0
      ? [tr(t, "error.chain.didYouMean", { suggestions: suggestions.join(", ") })]
      : []),
    tr(t, "error.chain.checkConfig"),
  ].join("\n");
}

/** One readable text for whatever a call to the agent server failed with. */
export function formatServerError(error: unknown, t?: Translate): string {
  if (isTransientError(error)) return tr(t, "prompt.toast.unreachable.description");
  const body = unwrapNamedError(error);
  if (isRecord(body) && isRecord(body.data)) {
    if (body.name === "ConfigInvalidError") return parseReadableConfigInvalidError(body.data, t);
    if (body.name === "ProviderModelNotFoundError") {
      return parseReadableProviderModelNotFoundError(body.data, t);
    }
  }
  const text = error instanceof Error ? error.message : error;
  return typeof text === "string" && text ? text : tr(t, "error.chain.unknown");
}

/** What was asked about is gone. */
export const isNotFound = (error: unknown): boolean =>
  error instanceof Error && (error.cause as { status?: number } | undefined)?.status === 404;

/** What a failed request says in its own words; `fallback` where it says nothing. */
export function errorMessage<Fallback extends string | undefined>(
  error: unknown,
  fallback: Fallback,
  t?: Translate,
): string | Fallback {
  // What a browser says of a lost connection is in English, and no help.
  if (t && isTransientError(error)) return tr(t, "prompt.toast.unreachable.description");
  const body = unwrapNamedError(error);
  const data = isRecord(body) && isRecord(body.data) ? body.data : undefined;
  if (typeof data?.message === "string" && data.message !== "") return data.message;
  return error instanceof Error ? error.message : fallback;
}
