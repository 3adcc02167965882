/*
 * Runs an export with pieces from the click to its notice, once with nothing missing and once with
 * one missing piece. The books are a stub with one open exercise and a fixed tool answer, and the
 * save dialog answers at once with a path, so only the wording is at stake.
 */
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import type { OpenBooks } from "../../../data/open-books";
import { PlatformProvider } from "../../../foundation/platform/context";
import { pagePlatform } from "../../../foundation/testing/page-platform";
import { show } from "../../../kit/testing";
import { Toast } from "../../../kit/toast/toast";
import { EntriesExport } from "./entries-export";

test.each([
  [[], "298 écritures, 2 pièces."],
  [
    ["Loyer.pdf"],
    "298 écritures, 2 pièces. 1 pièce manque dans l’archive, faute de fichier : Loyer.pdf",
  ],
])("an archive without %j is told for what it is", async (pieces_missing, told) => {
  const exercise = { id: "e", label: "Exercice 2026", stage: "open", end_date: "2026-12-31" };
  const answer = { status: "OK", entries: 298, waiting: 0, pieces_included: 2, pieces_missing };
  // The directory comes from the number of missing pieces, "/books/0" and "/books/1", so the two
  // cases stand for different books.
  const books = {
    directory: `/books/${pieces_missing.length}`,
    query: async () => [exercise],
    mcpCall: async () => answer,
  } as unknown as OpenBooks;
  const platform = { ...pagePlatform, saveFilePickerDialog: async () => "/fec.zip" };
  show(() => (
    <PlatformProvider value={platform}>
      <Toast.Region />
      <EntriesExport siren="552100554" books={() => books} />
    </PlatformProvider>
  ));
  await page.getByRole("button", { name: "Exporter .zip" }).click();
  // The exact match matters for the first case: a sentence about missing pieces added to the same
  // text would make it fail.
  await expect.element(page.getByText(told, { exact: true })).toBeVisible();
});
