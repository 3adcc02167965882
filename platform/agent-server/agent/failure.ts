import type { MessageError } from "../client/records";
import type { ReadyModel } from "../providers";
import { RequestError } from "../request-error";

export interface Failure {
  readonly error: MessageError;
  /** Worth another try, after the time that the provider asks for, if any. */
  readonly retry?: { readonly after?: number };
}

/** Reads a provider's failure by its shape, so that the model library need not be loaded. */
export function readFailure(error: unknown, model?: ReadyModel): Failure {
  const provider = model?.providerName ?? "Le fournisseur";
  if (error instanceof RequestError) {
    const { message, details } = error;
    if (error.name === "ProviderAuthError") {
      return { error: { name: "ProviderAuthError", data: { ...details, message } } };
    }
    return { error: { name: "UnknownError", data: { message } } };
  }
  const text = error instanceof Error ? error.message : String(error);
  const call = error instanceof Error && "url" in error && "requestBodyValues" in error;
  const status = call && "statusCode" in error ? Number(error.statusCode) || undefined : undefined;
  const after = call && "responseHeaders" in error ? waitingTime(error.responseHeaders) : undefined;
  const retry = after === undefined ? {} : { after };
  if (status === undefined) {
    if (!call && !isNetworkFailure(error)) {
      return { error: { name: "UnknownError", data: { message: `Le tour a échoué : ${text}` } } };
    }
    const message = `${provider} est injoignable. Vérifiez la connexion à Internet.`;
    return { error: { name: "APIError", data: { message, isRetryable: true } }, retry };
  }
  if (status === 401 || status === 403) {
    const message = `${provider} refuse la clé enregistrée. Corrigez-la dans les réglages, rubrique « Fournisseurs ».`;
    const providerID = model?.providerID;
    return {
      error: { name: "ProviderAuthError", data: { message, ...(providerID && { providerID }) } },
    };
  }
  const isRetryable = status === 408 || status === 429 || status >= 500;
  return {
    error: {
      name: "APIError",
      data: {
        message: isRetryable
          ? `${provider} est surchargé ou en panne (${status}).`
          : `${provider} a refusé la demande (${status}) : ${text}`,
        statusCode: status,
        isRetryable,
        ...(call &&
          "responseBody" in error &&
          typeof error.responseBody === "string" && {
            responseBody: error.responseBody.slice(0, 2000),
          }),
      },
    },
    ...(isRetryable && { retry }),
  };
}

function isNetworkFailure(error: unknown): boolean {
  if (!(error instanceof Error)) return false;
  const { cause } = error;
  return (
    /^(fetch failed|terminated)$/.test(error.message) || (cause instanceof Error && "code" in cause)
  );
}

function waitingTime(headers: unknown): number | undefined {
  if (typeof headers !== "object" || headers === null) return undefined;
  const read = (name: string) => String((headers as Record<string, unknown>)[name] ?? "");
  const milliseconds = Number.parseFloat(read("retry-after-ms"));
  if (milliseconds >= 0) return milliseconds;
  const after = read("retry-after");
  const seconds = Number.parseFloat(after);
  if (seconds >= 0) return seconds * 1000;
  const date = Date.parse(after);
  return Number.isNaN(date) ? undefined : Math.max(0, date - Date.now());
}
