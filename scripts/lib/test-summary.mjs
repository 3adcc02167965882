/**
 * @typedef {{ status: string, assertionResults: { status: string }[] }} TestedFile
 * @typedef {{ numPassedTests: number, numFailedTests: number, testResults: TestedFile[] }} TestReport
 */

/**
 * The last line of a run. A file whose preparation failed has no failed test, and counts as one.
 * @param {TestReport} report as vitest writes it
 * @param {number} code with which the run ended
 */
export function summaryOf({ numPassedTests, numFailedTests, testResults }, code) {
  const unprepared = testResults.filter(
    ({ status, assertionResults }) =>
      status === "failed" && !assertionResults.some(({ status }) => status === "failed"),
  );
  const failed = numFailedTests + unprepared.length;
  const outside = code !== 0 && failed === 0 ? ", but errors came from outside the tests" : "";
  return `${numPassedTests} passed, ${failed} failed${outside}`;
}
