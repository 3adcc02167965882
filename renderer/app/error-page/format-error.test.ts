/*
 * Pins the exact text that formatError builds for single errors, causes, loops and server errors,
 * and the fallbacks of safeJson. The translator is a stub that echoes keys, so the expectations
 * don't depend on any language.
 */
import { expect, test } from "vitest";
import { CHAIN_SEPARATOR, formatError, safeJson } from "./format-error";

/**
 * Status 429 comes out as "error.chain.status 429".
 */
const t = (key: string, values?: Readonly<Record<string, unknown>>) =>
  values ? `${key} ${Object.values(values).join(" ")}` : key;

/**
 * The stack is set by hand, because a real one would hold paths that differ from machine to
 * machine.
 */
function failure(message: string, stack?: string, cause?: unknown) {
  const error = new Error(message, { cause });
  error.stack = stack;
  return error;
}

/**
 * Two line breaks come from joining the parts and the third from the start of the cause's prefix.
 */
const causedBy = `\n\n\n${CHAIN_SEPARATOR}error.chain.causedBy\n`;

test.each([
  ["nothing", undefined, "error.chain.unknown"],
  ["an error without a stack", failure("disk full"), "Error: disk full"],
  [
    "a cause that repeats its parent",
    failure("lost", "Error: lost\n  at a", failure("lost", "Error: lost\n  at b")),
    `Error: lost\n  at a${causedBy}at b`,
  ],
  ["a text cause that repeats its parent", failure("lost", undefined, "lost"), "Error: lost"],
  [
    "a provider's refusal",
    {
      name: "APIError",
      data: { message: "slow down", statusCode: 429, isRetryable: true, responseBody: "" },
    },
    "APIError\nslow down\nerror.chain.status 429\nerror.chain.retryable true",
  ],
  [
    "an invalid configuration",
    {
      name: "ConfigInvalidError",
      data: {
        path: "a.json",
        issues: [
          { message: "missing", path: ["agent", "model"] },
          { message: 3, path: [] },
        ],
      },
    },
    "ConfigInvalidError\nerror.chain.configInvalid a.json\n↳ missing agent.model",
  ],
])("tells %s", (_what, error, told) => {
  expect(formatError(error, t)).toBe(told);
});

test("a chain that loops ends at the error already told", () => {
  // The two errors cause each other, so the walk must stop when second leads back to first.
  const first = failure("first");
  first.cause = failure("second", undefined, first);
  expect(formatError(first, t)).toBe(`Error: first${causedBy}Error: second`);
});

test("odd values still show as JSON", () => {
  // The repeated object is no loop, yet its second appearance gets the marker too.
  const shared = { amount: 12n };
  expect(JSON.parse(safeJson([shared, shared], "[Circular]"))).toEqual([
    { amount: "12" },
    "[Circular]",
  ]);
  expect(safeJson(undefined, "")).toBe("undefined");
});
