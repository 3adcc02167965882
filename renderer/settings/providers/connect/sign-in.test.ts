/*
 * Checks the pure helpers of the sign-in: which question comes next, which words of a failure are
 * shown, and how a code is cut out of instructions.
 */
import { expect, test } from "vitest";
import type { AuthPrompt } from "../../../../platform/agent-server/client";
import { confirmationCode, nextPrompt, signInError } from "./sign-in";

const prompts: AuthPrompt[] = [
  { type: "select", key: "plan", message: "Offre" },
  { type: "text", key: "host", message: "Adresse", when: { key: "plan", op: "eq", value: "pro" } },
  { type: "text", key: "team", message: "Équipe", when: { key: "host", op: "neq", value: "a" } },
];

test("a question is asked only when the answers before it call for it", () => {
  expect(nextPrompt(prompts, 0, {})).toBe(0);
  expect(nextPrompt(prompts, 1, { plan: "pro" })).toBe(1);
  // With "free" the host is skipped, and so is the team: its "neq" has no host answer to compare
  // with.
  expect(nextPrompt(prompts, 1, { plan: "free" })).toBe(-1);
  expect(nextPrompt(prompts, 2, { plan: "pro", host: "b" })).toBe(2);
});

test("a failure says its own words first", () => {
  const body = { name: "ProviderAuthError", data: { message: "Clé refusée" } };
  // The message inside the cause's body wins over the outer "HTTP 400".
  expect(signInError(new Error("HTTP 400", { cause: { body } }), "?")).toBe("Clé refusée");
  expect(signInError(new Error("fetch failed"), "?")).toBe("fetch failed");
  expect(signInError({}, "?")).toBe("?");
  // Only the last colon counts; without one the whole text is the code.
  expect([confirmationCode("Code : A: 12-3 "), confirmationCode("123")]).toEqual(["12-3", "123"]);
});
