/*
 * Checks that the company menu keeps its keyboard focus when the list is read again while it is
 * open. The platform is replaced by a few fixed answers, and the list of names grows during the
 * test.
 */
import type { ParentProps } from "solid-js";
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { titlebarPlaces } from "../../chrome/titlebar/places";
import { CommandProvider } from "../../foundation/commands/context";
import { UiI18nBridge } from "../../foundation/language/context";
import { SettingsProvider } from "../../foundation/settings/context";
import { announce } from "../../foundation/window-events";
import { DialogProvider } from "../../kit/dialog/stack";
import { LayoutProvider } from "../../state/layout/context";
import { NotificationProvider } from "../../state/notifications/context";
import { PermissionProvider } from "../../state/permissions/context";
import { openState } from "../../state/testing/open-state";
import { ShellProvider } from "../shell";
import { TolvoCompanyNav } from "./company-nav";

test("an open menu goes on by keyboard while a company joins the list", async () => {
  const host = document.body.appendChild(document.createElement("div"));
  const names = ["Atelier", "Boulangerie"];
  // Gives the titlebar both of its places, since the menu moves between them with the sidebar.
  const Titlebar = (props: ParentProps) => (
    <>
      <div id={titlebarPlaces.left} />
      <div id={titlebarPlaces.mainLeft} />
      <TolvoCompanyNav />
      {props.children}
    </>
  );
  await openState({
    host,
    providers: [
      ...[UiI18nBridge, DialogProvider, SettingsProvider, PermissionProvider, LayoutProvider],
      ...[NotificationProvider, CommandProvider, ShellProvider, Titlebar],
    ],
    platform: {
      dbReady: () => false,
      // Reads `names` anew at each call and builds new objects, though with equal values for the
      // companies already there: Atelier stays 123456780 and Crêperie becomes 123456782. Rows
      // drawn anew for those equal values would lose the focus.
      listCompanies: async () =>
        names.map((name, index) => ({
          siren: `12345678${index}`,
          name,
          created_at: "2026-01-01T00:00:00Z",
          workdir: `/${name}`,
          pieces_folder: null,
        })),
      getCompanyWorkingDir: async () => "/Atelier",
      getLastSessionSiren: async () => null,
      ensureDatabase: async () => {},
      windowShown: async () => null,
      checkUpdate: async () => ({ updateAvailable: false }),
    },
    use: () => undefined,
  });
  const row = (name: string) => page.getByRole("menuitem", { name });
  await page.getByRole("button", { name: "Changer de société" }).click();
  await userEvent.keyboard("{ArrowDown}");
  await expect.element(row("Atelier")).toHaveFocus();

  names.push("Crêperie");
  announce("companies-changed");
  // Waits until the new list is drawn. Without this the next key could arrive before the change
  // and prove nothing.
  await expect.element(row("Crêperie")).toBeVisible();
  await userEvent.keyboard("{ArrowDown}");
  // One step down from Atelier. Had the focus been lost, the key would not have gone on from
  // there.
  await expect.element(row("Boulangerie")).toHaveFocus();
});
