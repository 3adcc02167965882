import type { ParentProps } from "solid-js";
import { expect, test, vi } from "vitest";
import { madeSession } from "../composer/testing/open-composer";
import { DatabaseProvider } from "../data/context";
import { base64Encode } from "../foundation/base64";
import { CommandProvider } from "../foundation/commands/context";
import { UiI18nBridge } from "../foundation/language/context";
import { SettingsProvider } from "../foundation/settings/context";
import { announce } from "../foundation/window-events";
import { DialogProvider } from "../kit/dialog/stack";
import { CommentsProvider } from "../state/comments/context";
import { FileProvider } from "../state/files/context";
import { LayoutProvider } from "../state/layout/context";
import { ModelsProvider } from "../state/models/context";
import { LocalProvider } from "../state/models/local";
import { PermissionProvider } from "../state/permissions/context";
import { PromptProvider } from "../state/prompt/context";
import { openState } from "../state/testing/open-state";
import { SDKProvider } from "../sync/bundles/contexts";
import { SessionDeskProvider, useSessionDesk } from "./desk";

const directory = "/books/552100554";
const november = { period_id: "november", label: "TVA novembre 2026", start_date: "2026-11-01" };
const sessions = [madeSession(), madeSession({ id: "ses_child", parentID: "ses_1" })];
const find = (sessionID: unknown) => sessions.find(({ id }) => id === sessionID);
const addressOf = (id: string) => `/${base64Encode(directory)}/session/${id}`;

/** The page of a session without its screens. */
function openDesk(id: string) {
  const Folder = (props: ParentProps) => (
    <SDKProvider directory={directory}>{props.children}</SDKProvider>
  );
  return openState({
    path: addressOf(id),
    platform: { dbReady: () => true, getLastSessionSiren: async () => "552100554" },
    providers: [
      ...[UiI18nBridge, DialogProvider, SettingsProvider, PermissionProvider, LayoutProvider],
      ...[ModelsProvider, CommandProvider, Folder, LocalProvider, FileProvider, PromptProvider],
      ...[DatabaseProvider, CommentsProvider, SessionDeskProvider],
    ],
    use: useSessionDesk,
    answers: {
      "session.list": () => sessions,
      "session.get": ({ sessionID }) => find(sessionID),
      "session.messages": () => [],
      "/database/mcp-call": ({ tool }) =>
        tool === "work_contexts" ? { contexts: [november] } : { presentation: {} },
      "session.update": ({ sessionID, metadata }) => ({ ...find(sessionID), metadata }),
    },
  });
}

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
});
