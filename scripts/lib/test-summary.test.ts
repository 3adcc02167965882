/*
 * Checks the closing line of a test run against small reports made by hand. A case gives file
 * statuses and an exit code; the totals are counted from those same files, so the report's numbers
 * agree with its contents.
 */
import { expect, test } from "vitest";
import { summaryOf } from "./test-summary.mjs";

const file = (status: string, ...tests: string[]) => ({
  status,
  assertionResults: tests.map((status) => ({ status })),
});

// In the second case one failed test and two failed files without a failed test make 3.
test.each([
  ["all is well", 0, [file("passed", "passed", "passed")], "2 passed, 0 failed"],
  [
    "one test and the preparation of two files fail",
    1,
    [file("failed", "passed", "failed"), file("failed", "skipped", "skipped"), file("failed")],
    "1 passed, 3 failed",
  ],
  [
    "something fails between the tests",
    1,
    [file("passed", "passed")],
    "1 passed, 0 failed, but errors came from outside the tests",
  ],
])("the last line tells it when %s", (_case, code, testResults, line) => {
  const count = (wanted: string) =>
    testResults.flatMap((file) => file.assertionResults).filter(({ status }) => status === wanted)
      .length;
  const report = {
    numPassedTests: count("passed"),
    numFailedTests: count("failed"),
    testResults,
  };
  expect(summaryOf(report, code)).toBe(line);
});
