/*
 * Checks for five updater states which label the button shows and what a press would run.
 */
import { expect, test } from "vitest";
import { updaterAction } from "./updater-action";

test.each([
  [undefined, "checkNow", undefined],
  [{ status: "disabled" }, "checkNow", undefined],
  [{ status: "downloading" }, "downloading", undefined],
  [{ status: "ready" }, "installRestart", "install"],
  [{ status: "error", message: "no network" }, "checkNow", "check"],
] as const)("an updater that says %o offers %s", (state, label, run) => {
  const action = updaterAction(state);
  // Compares only the last part of the key, so "toast.update.action.installRestart" counts as
  // "installRestart".
  expect([action.label.split(".").at(-1), action.run]).toEqual([label, run]);
});
