/*
 * Runs the local sidebar in a real browser page against made-up sessions and a platform that has
 * next to nothing to say. A helper mounts it among the providers it needs and returns the window's
 * controls together with a setter for the search text. One test carries the stored items from a
 * first window to a second; the other searches beyond the listed sessions and then sends server
 * events to change what was found.
 */
import { createSignal, type ParentProps } from "solid-js";
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import type { Session } from "../../../platform/agent-server/client";
import { madeSession } from "../../composer/testing/open-composer";
import { CommandProvider } from "../../foundation/commands/context";
import { UiI18nBridge } from "../../foundation/language/context";
import { SettingsProvider } from "../../foundation/settings/context";
import { DialogProvider } from "../../kit/dialog/stack";
import { LayoutProvider } from "../../state/layout/context";
import { NotificationProvider } from "../../state/notifications/context";
import { PermissionProvider } from "../../state/permissions/context";
import { openState } from "../../state/testing/open-state";
import { ShellProvider } from "../shell";
import { TolvoLocalWorkspace } from "./company-sidebar";

/**
 * Newest first: age 0 becomes ses_1000 with time 1000, and age 180 becomes ses_820 with time 820.
 * Only that one bears the name searched for, so a first page of 180 sessions or fewer leaves it
 * out.
 */
const sessions = Array.from({ length: 200 }, (_, age) =>
  madeSession({
    id: `ses_${1000 - age}`,
    title: age === 180 ? "Facture Guillou" : `Relevé ${age}`,
    time: { created: 1000 - age, updated: 1000 - age },
  }),
);

/**
 * Items taken from an earlier window let the new one start from what that one had stored.
 */
async function openSidebar(items: Record<string, string> = {}) {
  const [filter, setFilter] = createSignal("");
  const host = document.createElement("div");
  document.body.append(host);
  // Takes children because it stands in the list of providers, and draws the sidebar ahead of
  // them.
  const Sidebar = (props: ParentProps) => (
    <>
      <TolvoLocalWorkspace worktree={sessions[0]?.directory ?? ""} filter={filter()} />
      {props.children}
    </>
  );
  const window = await openState({
    host,
    items,
    providers: [
      ...[UiI18nBridge, DialogProvider, SettingsProvider, PermissionProvider, LayoutProvider],
      ...[NotificationProvider, CommandProvider, ShellProvider, Sidebar],
    ],
    platform: {
      dbReady: () => false,
      isFurnished: () => false,
      listCompanies: async () => [],
      getLastSessionSiren: async () => null,
      windowShown: async () => null,
      checkUpdate: async () => ({ updateAvailable: false }),
    },
    use: () => undefined,
    answers: {
      "session.list": ({ limit }) => sessions.slice(0, Number(limit ?? sessions.length)),
    },
  });
  return { ...window, setFilter };
}

test("what was opened in the sidebar is open when the window is loaded anew", async () => {
  const { items, close } = await openSidebar();
  await page.getByRole("treeitem", { name: /Sessions/ }).click();
  // The opening has to reach the storage before the window closes, or the second window might have
  // nothing to restore.
  await expect.poll(() => JSON.stringify(items)).toContain("openRows");
  close();
  const again = await openSidebar(items);
  await expect.element(page.getByText("Relevé 0")).toBeVisible();
  again.close();
});

test("a search finds conversations that the sidebar hasn't listed, with what they ask, until they are deleted", async () => {
  const { emit, setFilter } = await openSidebar();
  await page.getByRole("treeitem", { name: /Sessions/ }).click();
  await expect.element(page.getByText("Relevé 0")).toBeVisible();
  // The offer to load more proves that the list is partial, so the search below has to look
  // further than the rows on screen.
  await expect.element(page.getByText("Charger plus")).toBeVisible();
  setFilter("guillou");
  const found = page.getByText("Facture Guillou");
  await expect.element(found).toBeVisible();

  const info = sessions[180] as Session;
  // The questions can stay empty, since the mark is about a request waiting in this session and
  // not about its text.
  const question = { id: "que_1", sessionID: info.id, questions: [] };
  emit({
    directory: info.directory,
    payload: { type: "question.asked", properties: question },
  });
  await expect.element(page.getByRole("img", { name: "Attend votre réponse" })).toBeVisible();

  // The filter is left as it was, so the row can only go because of the deletion.
  emit({ directory: info.directory, payload: { type: "session.deleted", properties: { info } } });
  await expect.element(found).not.toBeInTheDocument();
});
