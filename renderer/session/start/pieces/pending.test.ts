/*
 * Checks which files count as outside of the open exercises, and that only well-formed digests get
 * into the SQL.
 */
import { expect, test } from "vitest";
import { countOutside, toSpan } from "./pending";
import { importedPiecesSql } from "./pending-sql";

const piece = (sha256: string, day = "2026-06-01T12:00:00Z") => ({
  path: "/depot/a.pdf",
  sha256,
  mtime_ms: Date.parse(day),
});

test("files that were changed outside of all open exercises are counted", () => {
  const exercises = [toSpan({ start_date: "2026-01-01", end_date: "2026-12-31" })];
  const times = ["2025-12-31T23:59:59Z", "2026-01-01T00:00:00Z", "2026-12-31T23:59:59Z"];
  const files = times.map((time) => piece("", time));
  // Only the file from one second before the year is outside; the last second of December still
  // belongs to it. Without exercises nothing is counted.
  expect([countOutside(files, exercises), countOutside(files, [])]).toEqual([1, 0]);
});

test("only digests are asked for", () => {
  const digest = "ab".repeat(32);
  // With no digest left there is no query at all; beside a good one, the bad text is just dropped.
  expect(importedPiecesSql([piece("') OR true --")])).toBeUndefined();
  expect(importedPiecesSql([piece(digest), piece("'")])).toMatch(`IN ('${digest}')`);
});
