/*
 * Turns a thrown value into text for people, following causes downwards. formatErrorChain sorts
 * each level by kind: named server errors get a translated sentence, Error objects their stack,
 * strings stay as they are and the rest becomes JSON. Only Error objects lead on to a cause. A
 * level that repeats its parent's message is shortened or left out, and the errors already told
 * are passed down so that a loop ends.
 */
import { type Fields, isRecord } from "../../foundation/values";
import type { Translate } from "../../i18n/template";

export const CHAIN_SEPARATOR = `\n${"─".repeat(40)}\n`;

interface InitError {
  readonly name: string;
  readonly data: Fields;
}

/** An error that the agent server names and describes. */
function isInitError(error: unknown): error is InitError {
  return isRecord(error) && typeof error.name === "string" && isRecord(error.data);
}

interface Issue {
  readonly message: string;
  readonly path: readonly string[];
}

/**
 * Joining the path into a dotted name relies on this check. An entry such as { message: 3, path:
 * [] } fails it and is left out of the text.
 */
function isIssue(value: unknown): value is Issue {
  return (
    isRecord(value) &&
    typeof value.message === "string" &&
    Array.isArray(value.path) &&
    value.path.every((part) => typeof part === "string")
  );
}

/** JSON for people: nothing is too odd to be shown, and no loop hangs it. */
export function safeJson(value: unknown, circular: string): string {
  // Holds each object met so far, not just the ancestors of the current one, so an object that is
  // merely shared is also replaced the second time.
  const seen = new WeakSet<object>();
  const text = JSON.stringify(
    value,
    (_key, item: unknown) => {
      // JSON.stringify throws on a bigint, so 12n is turned into "12" first.
      if (typeof item === "bigint") return item.toString();
      if (typeof item !== "object" || item === null) return item;
      if (seen.has(item)) return circular;
      seen.add(item);
      return item;
    },
    2,
  );
  // JSON.stringify gives undefined for undefined, a function or a symbol; String still yields
  // something to show.
  return text ?? String(value);
}

function formatInitError({ name, data }: InitError, t: Translate): string {
  const json = (value: unknown) => safeJson(value, t("error.page.circular"));
  // Keeps strings free of the quotes and escapes that JSON would add.
  const text = (value: unknown) => (typeof value === "string" ? value : json(value));
  const provider = typeof data.providerID === "string" ? data.providerID : t("common.unknown");
  const hasMessage = typeof data.message === "string" && data.message !== "";

  switch (name) {
    case "MCPFailed":
      return t("error.chain.mcpFailed", { name: typeof data.name === "string" ? data.name : "" });
    case "ProviderAuthError":
      return t("error.chain.providerAuthFailed", { provider, message: text(data.message) });
    case "ProviderInitError":
      return t("error.chain.providerInitFailed", { provider });
    case "APIError": {
      // The data comes unchecked, so each line has its own type test. A failed test yields false,
      // which the filter removes: status 429, isRetryable true and an empty body leave three
      // lines, namely message, status and retryable.
      const { message, statusCode, isRetryable, responseBody } = data;
      return [
        typeof message === "string" ? message : t("error.chain.apiError"),
        typeof statusCode === "number" && t("error.chain.status", { status: statusCode }),
        typeof isRetryable === "boolean" && t("error.chain.retryable", { retryable: isRetryable }),
        typeof responseBody === "string" &&
          responseBody !== "" &&
          t("error.chain.responseBody", { body: responseBody }),
      ]
        .filter((line) => line !== false)
        .join("\n");
    }
    case "ProviderModelNotFoundError": {
      // Anything but an array counts as no suggestions, which drops the "did you mean" line.
      const suggestions = Array.isArray(data.suggestions) ? data.suggestions : [];
      return [
        t("error.chain.modelNotFound", { provider: data.providerID, model: data.modelID }),
        ...(suggestions.length > 0
          ? [t("error.chain.didYouMean", { suggestions: suggestions.join(", ") })]
          : []),
        t("error.chain.checkConfig"),
      ].join("\n");
    }
    case "ConfigJsonError":
      return hasMessage
        ? t("error.chain.configJsonInvalidWithMessage", {
            path: text(data.path),
            message: data.message,
          })
        : t("error.chain.configJsonInvalid", { path: text(data.path) });
    case "ConfigDirectoryTypoError":
      return t("error.chain.configDirectoryTypo", {
        dir: text(data.dir),
        path: text(data.path),
        suggestion: text(data.suggestion),
      });
    case "ConfigFrontmatterError":
      return t("error.chain.configFrontmatterError", {
        path: text(data.path),
        message: text(data.message),
      });
    case "ConfigInvalidError": {
      const path = text(data.path);
      // Only well-formed issues get a line: "missing" at ["agent", "model"] becomes "↳ missing
      // agent.model".
      const issues = Array.isArray(data.issues) ? data.issues.filter(isIssue) : [];
      return [
        hasMessage
          ? t("error.chain.configInvalidWithMessage", { path, message: data.message })
          : t("error.chain.configInvalid", { path }),
        ...issues.map((issue) => `↳ ${issue.message} ${issue.path.join(".")}`),
      ].join("\n");
    }
    default:
      // A name without a case of its own still shows its message or, failing that, its whole data.
      return typeof data.message === "string" ? data.message : json(data);
  }
}

/** The stack of an error, without what its parent or its own header already said. */
function stackPart(error: Error, duplicate: boolean): string {
  // Built the way engines usually open a stack, so that the comparison below can tell whether the
  // stack already says it.
  const header = error.message ? `${error.name}: ${error.message}` : error.name;
  const stack = error.stack?.trim();
  if (!stack) return duplicate ? "" : header;
  // A stack that lacks the header, for instance one with frames only, gets it added unless the
  // parent has already said the message.
  if (!stack.startsWith(header)) return duplicate ? stack : `${header}\n${stack}`;
  // For a duplicate the first line goes: "Error: lost\n  at b" becomes "at b".
  return duplicate ? stack.split("\n").slice(1).join("\n").trim() : stack;
}

/**
 * Depth 0 is the thrown value itself; each cause is one deeper and is compared with the message of
 * the error directly above it.
 */
function formatErrorChain(
  error: unknown,
  t: Translate,
  depth = 0,
  parentMessage?: string,
  seen: readonly unknown[] = [],
): string {
  const prefix = depth > 0 ? `\n${CHAIN_SEPARATOR}${t("error.chain.causedBy")}\n` : "";
  const repeats = (text: string) => depth > 0 && text === parentMessage;

  // Reached at the top only, since a falsy cause isn't followed.
  if (!error) return t("error.chain.unknown");
  if (isInitError(error)) {
    const sentence = formatInitError(error, t);
    return repeats(sentence) ? "" : `${prefix}${error.name}\n${sentence}`;
  }
  if (error instanceof Error) {
    // A repeating error without a stack gives an empty part and vanishes, but its own cause is
    // still told.
    const own = stackPart(error, repeats(error.message));
    const parts = own ? [prefix + own] : [];
    // A chain that comes back to an error already told ends there.
    const met = [...seen, error];
    // The list already includes this error, so one that names itself as its cause stops here as
    // well.
    if (error.cause && !met.includes(error.cause)) {
      const cause = formatErrorChain(error.cause, t, depth + 1, error.message, met);
      // A cause that only repeats its parent comes back empty; pushing it would leave blank lines
      // at the end.
      if (cause) parts.push(cause);
    }
    return parts.join("\n\n");
  }
  if (typeof error === "string") return repeats(error) ? "" : prefix + error;
  return prefix + safeJson(error, t("error.page.circular"));
}

export const formatError = (error: unknown, t: Translate) => formatErrorChain(error, t);

/**
 * Gives a translation key, not a text. Only a strict true selects the special one.
 */
export function errorDescriptionKey(error: unknown) {
  return isRecord(error) && error.localServerStartup === true
    ? "error.page.description.localServerStartup"
    : "error.page.description";
}
