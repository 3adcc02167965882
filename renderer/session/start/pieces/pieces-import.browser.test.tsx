/*
 * Takes PiecesImport through a folder that is missing, back but empty, missing again, and back
 * with one piece. A fake platform stands in for the watcher: it throws, or announces its files.
 * Each step needs a focus event, since that is what makes the drop folder start its watch again.
 */
import type { ParentProps } from "solid-js";
import { expect, onTestFinished, test, vi } from "vitest";
import { page } from "vitest/browser";
import type { PieceFile } from "../../../../bridge/companies";
import { announce } from "../../../foundation/window-events";
import { openDesk } from "../../testing/open-desk";
import { PiecesImport } from "./pieces-import";

const siren = "552100554";

test("a drop folder that is gone is told, and found again with what came meanwhile once it is back", async () => {
  // This and the files are read anew at each start of the watcher, so a change shows after the
  // next focus.
  let isThere = false;
  let files: PieceFile[] = [];
  const stopPiecesWatcher = vi.fn(async () => {});
  const Import = (props: ParentProps) => (
    <>
      <PiecesImport siren={siren} onImport={() => {}} />
      {props.children}
    </>
  );
  const { close } = await openDesk("ses_1", {
    screens: Import,
    platform: {
      listCompanies: async () => [{ siren, pieces_folder: "/depot" }] as never,
      stopPiecesWatcher,
      async startPiecesWatcher() {
        if (!isThere) throw new Error("Dossier introuvable: /depot");
        announce("tolvo-pieces-detected", { siren, folder: "/depot", files });
      },
    },
  });
  onTestFinished(close);
  await expect.element(page.getByText("Dossier introuvable")).toBeVisible();
  isThere = true;
  window.dispatchEvent(new FocusEvent("focus"));
  await expect.element(page.getByText("Dossier de pièces vide")).toBeVisible();
  const look = () => window.dispatchEvent(new FocusEvent("focus"));
  isThere = false;
  look();
  await expect.element(page.getByText("Dossier introuvable")).toBeVisible();
  isThere = true;
  // The digest "a" is not 64 hex digits, so the look-up in the books leaves it out and the piece
  // counts as new.
  files = [{ path: "/depot/a.pdf", filename: "a.pdf", sha256: "a", size: 1, mtime_ms: Date.now() }];
  look();
  await expect.element(page.getByText("Importer 1 pièce")).toBeVisible();
  // Another window may show the same folder.
  close();
  // The watcher is stopped only when no folder is chosen; closing the view just removes its
  // listeners.
  expect(stopPiecesWatcher).not.toHaveBeenCalled();
});
