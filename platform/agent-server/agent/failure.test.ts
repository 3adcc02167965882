/*
 * Checks how readFailure sorts thrown values by name, by whether another try is worthwhile, and by
 * the sentence the user reads. The first table runs without a model and looks at name and retry;
 * the second passes a model with a host, which brings out the sentences meant for a server of the
 * user's own. refusal builds the errors for both.
 */
import { APICallError } from "ai";
import { expect, test } from "vitest";
import type { ReadyModel } from "../providers";
import { BrokenAnswer, readFailure } from "./failure";

/**
 * Without a status this stands for a request that got no answer: the request body is set in any
 * case, and by it isNetworkFailure recognises such an error.
 */
function refusal(
  statusCode?: number,
  responseHeaders?: Record<string, string>,
  message = "no",
): APICallError {
  return new APICallError({
    message,
    url: "https://provider",
    requestBodyValues: {},
    ...(statusCode && { statusCode }),
    ...(responseHeaders && { responseHeaders }),
  });
}

test("the provider's own reason is told while it is asked again", () => {
  // 529 counts as a failure worth repeating, and its sentence ends with the provider's message.
  expect(readFailure(refusal(529, {}, "Overloaded")).error.data.message).toContain("Overloaded");
});

// In the last column, {} means try again without a known delay, and undefined means don't try
// again. The two quota rows differ only in "retry in 9s", which turns a spent credit into a limit
// that passes.
test.each<[what: string, thrown: unknown, name: string, retry: object | undefined]>([
  ["an unreachable provider", refusal(), "APIError", {}],
  ["a broken connection", new TypeError("terminated"), "APIError", {}],
  ["a connection lost in the middle of an answer", refusal(200), "APIError", {}],
  ["an answer without its end", new BrokenAnswer(), "APIError", {}],
  ["a spent credit", refusal(429, {}, "You exceeded your current quota."), "APIError", undefined],
  [
    "a limit that passes",
    refusal(429, {}, "exceeded your current quota, retry in 9s"),
    "APIError",
    {},
  ],
  ["a wrong key", refusal(401), "ProviderAuthError", undefined],
  ["a request too large", refusal(413), "APIError", undefined],
  ["too many requests", refusal(429, { "retry-after": "7" }), "APIError", { after: 7000 }],
  ["an overload in an answer", { type: "overloaded_error", message: "" }, "APIError", {}],
  ["a gateway's failure", Object.assign(new Error("x"), { statusCode: 503 }), "APIError", {}],
  ["a fault of our own", new Error("x is undefined"), "UnknownError", undefined],
])("%s", (_what, thrown, name, retry) => {
  const failure = readFailure(thrown);
  expect(failure.error.name).toBe(name);
  expect(failure.retry).toEqual(retry);
  // Absent fields and plain objects are put into strings on the way, and mustn't show in what the
  // user reads.
  expect(failure.error.data.message).not.toMatch(/undefined\)|\[object/);
});

/**
 * The cast is enough because readFailure uses just these three fields of a model.
 */
const own = { providerID: "bureau", providerName: "Bureau", host: "10.0.0.2:8080" } as ReadyModel;

test.each([
  ["a wrong key", refusal(401), /refuse la clé .* Paramètres/],
  ["a wrong key, taken for a bad request", refusal(400, {}, "API key not valid."), /refuse la clé/],
  ["an address without a server", refusal(), /ne répond pas.*démarré \(10\.0\.0\.2:8080\)/],
  [
    "a message that no summary makes short enough",
    refusal(400, {}, "prompt is too long: 250000 tokens > 200000 maximum"),
    /trop longs.*en plusieurs fois/,
  ],
  [
    "a model of its own server that reads too little",
    refusal(400, {}, "the request exceeds the available context size"),
    /trop longs/,
  ],
  ["an account without credit", refusal(402, {}, "Insufficient balance"), /épuisé\. Rechargez-le/],
  ["a limit", refusal(429, {}, "Rate limit reached in organisation"), /^La limite .* est atteinte/],
  ["a country", refusal(403, {}, "Country not supported"), /refuse l’accès.*Votre pays/],
  ["a forbidden key", refusal(403, {}, "authentication_error"), /refuse la clé/],
  ["an address that lacks its end", refusal(404, {}, "404 page not found"), /\/v1.*déconnectez/],
  ["a missing model", refusal(404, {}, "model `petit` not found"), /n’a pas ce modèle/],
])("%s is told with what the user can do", (_what, thrown, message) => {
  expect(readFailure(thrown, own).error.data.message).toMatch(message);
});
