import { APICallError } from "ai";
import { expect, test } from "vitest";
import { readFailure } from "./failure";

function refusal(statusCode?: number, responseHeaders?: Record<string, string>): APICallError {
  return new APICallError({
    message: "no",
    url: "https://provider",
    requestBodyValues: {},
    ...(statusCode && { statusCode }),
    ...(responseHeaders && { responseHeaders }),
  });
}

test.each<[what: string, thrown: unknown, name: string, retry: object | undefined]>([
  ["an unreachable provider", refusal(), "APIError", {}],
  ["a broken connection", new TypeError("terminated"), "APIError", {}],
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
  expect(failure.error.data.message).not.toMatch(/undefined\)|\[object/);
});
