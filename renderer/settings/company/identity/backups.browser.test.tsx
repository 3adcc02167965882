/*
 * Mounts the backup section in a real browser page over a stubbed platform and walks through a
 * restore twice: once cancelled, once carried through a refused safety copy. The platform stubs
 * record their calls, so the test can tell what the user was shown from what was really asked of
 * the platform.
 */
import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import type { RestoreOutcome } from "../../../../bridge/companies";
import { PlatformProvider } from "../../../foundation/platform/context";
import { pagePlatform } from "../../../foundation/testing/page-platform";
import { DialogProvider } from "../../../kit/dialog/stack";
import { show } from "../../../kit/testing";
import { Backups } from "./backups";

const button = (name: string) => page.getByRole("button", { name, exact: true });

test("no backup replaces the books before its user agrees, nor without a copy before he does again", async () => {
  const siren = "552100554";
  const openFilePickerDialog = vi.fn(async () => "/backups/mars.zip");
  // Answers "uncopied" to both calls, so the flow never gets to "restored", which would reload the
  // page the test itself runs in.
  const importBackup = vi.fn(
    async (): Promise<RestoreOutcome> => ({ status: "uncopied", reason: "Le disque est plein." }),
  );
  const platform = {
    ...pagePlatform,
    openFilePickerDialog,
    importBackup,
    getBackupsFolder: async () => "/backups",
    readBackup: async () => ({ siren, name: null, date: "2026-03-14T09:30:00" }),
  };
  show(() => (
    <PlatformProvider value={platform}>
      <DialogProvider>
        <Backups siren={siren} />
      </DialogProvider>
    </PlatformProvider>
  ));
  await button("Importer").click();
  await expect.element(page.getByText(/^Elle date du 14 mars 2026/)).toBeVisible();
  expect(openFilePickerDialog).toHaveBeenCalledWith(
    expect.objectContaining({ defaultPath: "/backups" }),
  );
  await button("Annuler").click();
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
  // The archive has been picked and read by now, yet importing waits for the answer to the
  // question.
  expect(importBackup).not.toHaveBeenCalled();

  await button("Importer").click();
  await button("Restaurer").click();
  await expect.element(page.getByRole("alert")).toHaveTextContent("Le disque est plein.");
  await button("Restaurer sans copie").click();
  // The second import starts after the click has resolved, hence the wait. Comparing the whole
  // list of calls also fixes their order and rules out a third.
  await vi.waitFor(() =>
    expect(importBackup.mock.calls).toEqual([
      ["/backups/mars.zip", true],
      ["/backups/mars.zip", false],
    ]),
  );
});
