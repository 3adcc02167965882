/*
 * Turns whatever was thrown during a model call into an error record with a sentence for the user,
 * and says whether the call is worth repeating. readFailure takes the value through a fixed order:
 * errors that already carry their own message, then lost connections, then refusals with a status,
 * and at last unknown faults. Refusals go to refused, which rules out a bad key, a spent credit
 * and an overlong prompt before reasonFor words the rest. The order matters, since the same status
 * can belong to several of these cases.
 */
import type { MessageError } from "../client/records";
import type { ReadyModel } from "../providers";
import { isTooLong, type Thrown, thrown } from "../providers/thrown";
import { asRequestError } from "../request-error";

/**
 * Without retry the call must not be repeated; an empty retry allows another try but names no
 * delay.
 */
interface Failure {
  readonly error: MessageError;
  /** Worth another try, after the time that the provider asks for, if any. */
  readonly retry?: { readonly after?: number };
}

/** The answer stopped in the middle: the connection was lost, or fell silent. */
export class BrokenAnswer extends Error {}

export function readFailure(error: unknown, model?: ReadyModel): Failure {
  const known = asRequestError(error);
  if (known) {
    const { message, details, name } = known;
    return name === "ProviderAuthError"
      ? { error: { name: "ProviderAuthError", data: { ...details, message } } }
      : { error: { name: "UnknownError", data: { message } } };
  }
  // A value that doesn't fit the schema is reduced to its string form as the message, so all that
  // follows can count on one shape.
  const failure = thrown.safeParse(error).data ?? thrown.parse({ message: String(error) });
  const provider = model?.providerName ?? "Le fournisseur";
  // An error sent inside a stream may have no status of its own; one is then derived from its type
  // or code.
  const status = failure.statusCode ?? statusInStream(failure);
  // A connection lost in the middle of an answer bears the status with which the answer began.
  const isBroken =
    error instanceof BrokenAnswer ||
    /^AI_(InvalidResponseData|JSONParse)Error$/.test(failure.name ?? "") ||
    (status !== undefined && status < 300);
  // A status from 300 up goes on to refused, even when the error carries a request body. A 200 is
  // a broken answer, and no status at all needs a sign of network trouble, or the fault is taken
  // for our own.
  if (isBroken || (status === undefined && isNetworkFailure(failure))) {
    const unreachable = model?.host
      ? `${provider} ne répond pas. Son serveur est-il démarré (${model.host})\u00a0?`
      : `${provider} est injoignable. Vérifiez la connexion à Internet.`;
    const message = isBroken ? `La connexion avec ${provider} s’est interrompue.` : unreachable;
    return {
      error: { name: "APIError", data: { message, isRetryable: true } },
      retry: waitingTime(failure),
    };
  }
  if (status !== undefined) return refused(failure, status, provider, model);
  const message = `L’agent s’est arrêté sur une erreur\u00a0: ${failure.message || "cause inconnue"}`;
  return { error: { name: "UnknownError", data: { message } } };
}

function refused(
  failure: Thrown,
  status: number,
  provider: string,
  model: ReadyModel | undefined,
): Failure {
  // Comes first because a 400 with "API key not valid" would otherwise end as a request that was
  // merely refused.
  if (isKeyRefused(failure, status)) {
    const message = `${provider} refuse la clé enregistrée. Pour en donner une autre\u00a0: Paramètres, «\u00a0Fournisseurs\u00a0», «\u00a0Afficher tous les fournisseurs\u00a0», puis ${provider}.`;
    const { providerID } = model ?? {};
    return {
      error: { name: "ProviderAuthError", data: { message, ...(providerID && { providerID }) } },
    };
  }
  const isSpent = isCreditSpent(failure, status);
  // A 429 is normally repeated, but not when the credit is spent: waiting wouldn't bring it back.
  const isRetryable = !isSpent && (status === 408 || status === 429 || status >= 500);
  const message = isSpent
    ? `Le crédit de votre compte ${provider} est épuisé. Rechargez-le auprès de ce fournisseur, ou choisissez un autre modèle.`
    : isTooLong(failure)
      ? "Votre message et ses fichiers sont trop longs pour ce modèle. Envoyez-les en plusieurs fois, ou choisissez un modèle qui lit davantage."
      : reasonFor(failure, status, provider, model);
  // The body can be of any length, so at most 2000 characters of it go into the record.
  const responseBody = failure.responseBody?.slice(0, 2000);
  return {
    error: {
      name: "APIError",
      data: { message, statusCode: status, isRetryable, ...(responseBody && { responseBody }) },
    },
    ...(isRetryable && { retry: waitingTime(failure) }),
  };
}

function reasonFor(
  { message, responseBody = "" }: Thrown,
  status: number,
  provider: string,
  model: ReadyModel | undefined,
): string {
  if (status === 429) return `La limite de votre compte ${provider} est atteinte.`;
  if (status === 404) {
    // Without a host, a 404 is read as a model that the account can't use. With one, the text
    // decides between a missing model and a wrong address.
    if (!model?.host) return "Votre compte n’a pas accès à ce modèle. Choisissez-en un autre.";
    return /model/i.test(`${message} ${responseBody}`)
      ? `${provider} n’a pas ce modèle. Choisissez-en un autre.`
      : `Aucun modèle ne répond à l’adresse de ${provider}, qui finit souvent par «\u00a0/v1\u00a0». Pour la changer\u00a0: Paramètres, «\u00a0Fournisseurs\u00a0», déconnectez ${provider}, puis ajoutez-le de nouveau.`;
  }
  // An empty message stays empty, so no colon is left hanging at the end of the sentence.
  const reason = message && `\u00a0: ${message}`;
  if (status === 403) {
    return `${provider} refuse l’accès (403)${reason}. Votre pays ou votre réseau en est peut-être la cause.`;
  }
  const isDown = status === 408 || status >= 500;
  return `${provider} ${isDown ? "est surchargé ou en panne" : "a refusé la demande"} (${status})${reason}`;
}

/** Some providers take a wrong key for a badly formed request; a 403 has other causes too. */
function isKeyRefused({ message, responseBody = "" }: Thrown, status: number): boolean {
  // For a 403 the text must speak of authentication: "Country not supported" isn't taken for a
  // wrong key and gets the sentence about country or network instead.
  const told = `${message} ${responseBody}`;
  if (status === 403) return /authenticat|unauthori[sz]ed|api.?key/i.test(told);
  return status === 401 || (status === 400 && /api.?key.{0,9}(not valid|invalid)/i.test(told));
}

/** Only the user can help then. A limit that passes by itself says when to come back. */
function isCreditSpent(failure: Thrown, status: number): boolean {
  const { message, responseBody = "", code, type } = failure;
  // Absent fields become the word "undefined" here, which matches none of the patterns.
  const told = `${message} ${responseBody} ${code} ${type}`;
  if (status === 402 || /insufficient_quota|credit balance is too low/i.test(told)) return true;
  // "exceeded your current quota, retry in 9s" is no spent credit, because the provider itself
  // says when to come back.
  return /exceeded your current quota/i.test(told) && !/retry in|retryDelay/i.test(told);
}

/** The status that the same failure would have had before the first word of the answer. */
function statusInStream({ type, code }: Thrown): number | undefined {
  const kind = `${type} ${code}`;
  if (/overloaded|unavailable/i.test(kind)) return 529;
  if (/rate_limit|exhausted/i.test(kind)) return 429;
  if (/api_error|server_error|internal|timeout/i.test(kind)) return 500;
  // The 429 doesn't lead to another try: isCreditSpent finds the same insufficient_quota in type
  // or code and rules it out.
  if (/insufficient_quota/i.test(kind)) return 429;
  return /invalid_request/i.test(kind) ? 400 : undefined;
}

/** A request without an answer, or a connection that broke. */
function isNetworkFailure({ requestBodyValues, message, cause }: Thrown): boolean {
  // Asked only when no status is known, so a request body here means that the request went without
  // an answer.
  return (
    requestBodyValues !== undefined ||
    cause !== undefined ||
    /^(fetch failed|terminated)$/.test(message)
  );
}

function waitingTime({ responseHeaders = {} }: Thrown): { after?: number } {
  // A missing header parses to NaN, which fails the comparison and lets the next form be tried.
  // Milliseconds win over retry-after, where "7" gives 7000; a date gives the time left until
  // then, and 0 if it has passed.
  const milliseconds = Number.parseFloat(responseHeaders["retry-after-ms"] ?? "");
  if (milliseconds >= 0) return { after: milliseconds };
  const wanted = responseHeaders["retry-after"] ?? "";
  const seconds = /^\d/.test(wanted) ? Number.parseFloat(wanted) : Number.NaN;
  if (seconds >= 0) return { after: seconds * 1000 };
  const date = Date.parse(wanted);
  return Number.isNaN(date) ? {} : { after: Math.max(0, date - Date.now()) };
}
