/*
 * Follows a new user from an empty home to booked pieces, then starts the application again to see
 * what was kept. The pieces come from a generated story, and the same list feeds both the scripted
 * model and the files that are sent, so the two agree. Home and model server outlive the first
 * application, since the second one needs what was stored there.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { companies } from "../scripts/company/companies";
import { writePaper } from "../scripts/company/papers";
import { tellStory } from "../scripts/company/story";
import { startApplication } from "./support/application";
import { type ChatServer, startChatServer } from "./support/chat-server";
import {
  button,
  choose,
  connectProvider,
  createCompany,
  tell,
  waitPastIban,
} from "./support/first-steps";
import { readingModel } from "./support/reading-model";

const [company] = companies;
const french = { LANG: "fr_FR.UTF-8", LANGUAGE: "fr" };
/** Invoices, a receipt and a statement of the last whole month. */
const today = new Date().toISOString().slice(0, 10);
/**
 * The seed is fixed but the day isn't, so the pieces move with the calendar. At most the last
 * eight of the story's first entry are kept, and none if it has no entry.
 */
const pieces = tellStory({ company, pieces: 20, seed: 1, today })[0]?.pieces.slice(-8) ?? [];

/**
 * Matches a folder whose name begins with the French month of the first piece, in upper or lower
 * case: "août" finds "Août 2025".
 */
const monthOfPieces = new RegExp(
  `^${new Date(pieces[0]?.day ?? today).toLocaleDateString("fr-FR", { month: "long" })}`,
  "i",
);

let home: string;
let provider: ChatServer;

beforeAll(async () => {
  home = await mkdtemp(join(tmpdir(), "tolvo-first-day-"));
  provider = await startChatServer(readingModel(pieces));
});
afterAll(async () => {
  await provider.stop();
  await rm(home, { recursive: true, force: true, maxRetries: 50 });
});

/** Opens folders of the sidebar, one after the other, and what lies in the last. */
async function open(page: Page, ...names: readonly (string | RegExp)[]) {
  // One click after the other, as a folder's content can only be clicked once the folder is open;
  // each click waits for its item to appear.
  for (const name of names) await page.getByRole("treeitem", { name }).first().click();
}

/** A paper, the movements of the bank, and how the company is doing. */
async function lookAround(page: Page) {
  const panel = page.getByRole("complementary");
  // The count beside the folder must equal the number of pieces sent before anything in it is
  // opened.
  await page
    .getByRole("treeitem", { name: /^Pièces/ })
    .getByText(String(pieces.length))
    .waitFor();
  await open(page, /^Pièces/, monthOfPieces, /-\d{4}$/);
  await panel.getByText("Facture fournisseur", { exact: true }).waitFor();
  await open(page, /^Relevé \d/);
  await panel.getByRole("button", { name: "Voir la pièce" }).click();
  await panel.getByRole("table").getByText("Libellé").waitFor();
  // In the narrow window the menu is opened and then closed by Escape; the wide size comes back
  // because the sidebar is needed next.
  await page.setViewportSize({ width: 900, height: 800 });
  await button(page, "Basculer le menu").click();
  await page.keyboard.press("Escape");
  await page.getByRole("button", { name: "Basculer le menu", expanded: false }).waitFor();
  await page.setViewportSize({ width: 1440, height: 900 });
  await page.getByRole("treeitem", { name: "Relevés bancaires" }).waitFor();
  await button(page, "Nouvelle session").click();
  await page.getByText(/^CA \d{4}$/).waitFor();
  await page.getByText("Échéances fiscales").waitFor();
}

test("from an empty machine to booked pieces, and back the next day", async () => {
  const first = await startApplication({ home, env: french, isFirstDay: true });
  // The test stops the application itself further down; this covers a test that fails before it
  // gets there.
  onTestFinished(() => void first.stop());
  const { page } = first;
  await createCompany(page, company);
  await connectProvider(page, provider.address);

  // Promise.all keeps the order of the pieces, whichever paper is finished first.
  const papers = await Promise.all(pieces.map(writePaper));
  await tell(page, "Enregistre ces pièces, s’il te plaît.", papers);
  const all = page.getByRole("radio", { name: "Oui, tous" });
  await waitPastIban(page, all);
  await choose(page, all);
  await waitPastIban(page, page.getByText("Elles concernent toutes votre activité."));

  await lookAround(page);
  // Both runs use the same home, so the first has to be gone before the next one starts.
  await first.stop();

  const next = await startApplication({ home, env: french });
  onTestFinished(() => void next.stop());
  await next.page.getByText(/^CA \d{4}$/).waitFor();
  await open(next.page, /^Sessions/, "Mes premières pièces");
  // This sentence was said in the first run, so seeing it here shows that the conversation was
  // stored and read back.
  await next.page.getByText("Elles concernent toutes votre activité.").waitFor();
  expect(await next.stop()).toBe(0);
});
