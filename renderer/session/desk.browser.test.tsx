import { expect, test, vi } from "vitest";
import { announce } from "../foundation/window-events";
import { addressOf, openDesk } from "./testing/open-desk";

test("what a sub-agent's session is asked to show opens in its parent, and only once", async () => {
  const { state, go } = await openDesk("ses_child");
  const { shown } = state;
  await vi.waitFor(() => expect(shown.isChild()).toBe(true));
  announce("tolvo-open-view", { name: "balance" });
  await vi.waitFor(() => expect(shown.tabs().all()).toEqual(["view://balance"]));
  expect(shown.id()).toBe("ses_1");

  shown.tabs().close("view://balance");
  go(addressOf("ses_child"));
  await vi.waitFor(() => expect(shown.isChild()).toBe(true));
  expect(shown.tabs().all()).toEqual([]);
  go(addressOf("ses_1"));
  await vi.waitFor(() => expect(shown.isChild()).toBe(false));
  await Promise.resolve();
  expect(shown.tabs().all()).toEqual([]);
});

test("a session keeps its period when the user goes on to another company", async () => {
  const { state } = await openDesk("ses_1");
  const { scope } = state;
  await vi.waitFor(() => expect(scope.restoring()).toBe(false));
  await scope.switchTo({ kind: "period", periodId: "november" });
  expect(scope.context()).toMatchObject({ label: "TVA novembre 2026" });

  // Its books are forgotten at once, before the page goes.
  announce("tolvo-company-scope-changed", { mode: "company", siren: "732829320" });
  expect(scope.selectedPeriodId()).toBe("november");
  expect(localStorage.getItem("tolvo-work-context:ses_1")).toContain("november");

  // The same company again: its database was opened anew.
  announce("tolvo-company-scope-changed", { mode: "company", siren: "552100554" });
  await vi.waitFor(() => expect(scope.restoring()).toBe(false));
  expect(scope.context()).toMatchObject({ label: "TVA novembre 2026" });
});
