/*
 * Checks at which hour after the start of 2026 stored settings make a backup due.
 */
import { expect, test } from "vitest";
import { isBackupDue, readSettings } from "./auto-backup";

// The unknown frequency "never" counts as weekly, so 167 hours are too few. An unreadable date is
// due at once, as is one ten years ahead, but not one a day ahead.
test.each([
  [{ enabled: true, frequency: "daily", lastBackup: "2026-01-01T00:00:00Z" }, 23, false],
  [{ enabled: true, frequency: "daily", lastBackup: "2026-01-01T00:00:00Z" }, 24, true],
  [{ enabled: true, frequency: "never", lastBackup: "2026-01-01T00:00:00Z" }, 24 * 7 - 1, false],
  [{ enabled: true, lastBackup: "yesterday" }, 0, true],
  [{ enabled: true, lastBackup: "2026-01-02T00:00:00Z" }, 0, false],
  [{ enabled: true, lastBackup: "2036-01-01T00:00:00Z" }, 0, true],
  [{ enabled: false }, 0, false],
  // Of a new company.
  [undefined, 0, true],
])("settings %j are due after %d hours: %s", (stored, hours, due) => {
  const now = Date.parse("2026-01-01T00:00:00Z") + hours * 3_600_000;
  expect(isBackupDue(readSettings(stored), now)).toBe(due);
});
