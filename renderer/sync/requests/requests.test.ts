/*
 * Checks the helpers around requests: the wording of server errors, the repeating of lost
 * requests, and the cutting of paths.
 */
import { expect, test } from "vitest";
import { getDirectory, getFilename, getFilenameTruncated } from "./path-names";
import { retry } from "./retry";
import { formatServerError } from "./server-error";

/**
 * Built as the client rejects: the server's answer is in the cause, while the message says little.
 */
const refusal = (name: string, data: unknown) =>
  new Error("refused", { cause: { status: 400, body: { name, data } } });

// The blank suggestion is dropped before the list is cut to five, so "5" is still shown and "6" is
// not. An error name without a wording of its own falls back to the message of the Error, not to
// that in its data.
test.each([
  [
    refusal("ConfigInvalidError", {
      path: "config",
      issues: [
        { path: ["agent", "model"], message: " missing " },
        { path: [], message: "too old" },
      ],
    }),
    "Config file at config is invalid: agent.model: missing\ntoo old",
  ],
  [
    refusal("ProviderModelNotFoundError", {
      providerID: "a ",
      modelID: "b",
      suggestions: ["1", " ", "2", "3", "4", "5", "6"],
    }),
    "Model not found: a/b\nDid you mean: 1, 2, 3, 4, 5\nCheck your config (ferrolin.json) provider/model names",
  ],
  [refusal("BusyError", { message: "busy" }), "refused"],
  ["lost", "lost"],
  [undefined, "Unknown error"],
])("tells %o", (error, told) => {
  // A translator that returns the key counts as having no text, so the English wording is used.
  expect(formatServerError(error, (key) => key)).toBe(told);
});

test("only lost connections are tried again, three times in all", async () => {
  const runs = async (message: string) => {
    let count = 0;
    const failing = () => {
      count++;
      return Promise.reject(new Error(message));
    };
    await expect(retry(failing, { delay: 1 })).rejects.toThrow(message);
    return count;
  };
  expect(await runs("Failed to fetch")).toBe(3);
  expect(await runs("connect ETIMEDOUT")).toBe(3);
  expect(await runs("session not found")).toBe(1);
});

test("paths of both kinds give their names", () => {
  expect([getFilename("C:\\a\\b.pdf"), getFilename("/a/b/"), getFilename("")]).toEqual([
    "b.pdf",
    "b",
    "",
  ]);
  expect([getDirectory("a\\b\\c"), getDirectory("c")]).toEqual(["a/b/", "/"]);
  // The extension takes 4 of the 14 characters and the ellipsis 1, which leaves 9 for "facture-2".
  expect(getFilenameTruncated("facture-2026-fournis.pdf", 14)).toBe("facture-2….pdf");
  expect(getFilenameTruncated("x".repeat(30))).toBe(`${"x".repeat(19)}…`);
});
