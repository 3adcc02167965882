/*
 * Takes two companies through the French interface with the keyboard, then stops the application
 * and starts it again on the same home to see that the company, its draft and its tree of pieces
 * are back. `start` sets the shared `application` and `page`, and the small locator helpers read
 * `page` at each call, so they serve the second run too. The agent's replies come from a JSON file
 * in the home, which has to be rewritten before a prompt that needs them is sent.
 */
import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright";
import { glob } from "tinyglobby";
import { afterAll, beforeAll, expect, test } from "vitest";
import { companies } from "../scripts/company/companies";
import { firstScreen, type RunningApplication, startApplication } from "./support/application";
import { press, reach } from "./support/keys";

const [first, second = first] = companies;

let home: string;
let application: RunningApplication;
let page: Page;
const answers = () => join(home, "answers.json");
/**
 * Runs once before the test and once in its middle. It replaces both variables, so `afterAll`
 * stops the run that is current by then.
 */
const start = async () => {
  const env = { LANG: "fr_FR.UTF-8", LANGUAGE: "fr", FERROLIN_TEST_PROVIDER: answers() };
  application = await startApplication({ home, env });
  page = application.page;
};

beforeAll(async () => {
  home = await mkdtemp(join(tmpdir(), "tolvo-keyboard-"));
  await writeFile(answers(), JSON.stringify({ answers: [] }));
  await start();
});
afterAll(async () => {
  await application.stop();
  await rm(home, { recursive: true, force: true, maxRetries: 50 });
});

const button = (name: string) => page.getByRole("button", { name, exact: true });
const prompt = () => page.getByRole("textbox", { name: /Demandez à Tolvo/ });
const item = (name: RegExp) => page.getByRole("menuitem", { name });
const type = (text: string) => page.keyboard.type(text);

async function createCompany({ siren, name }: typeof first) {
  await press(button("Continuer sans préremplissage"));
  await reach(page.getByLabel("SIREN"));
  await type(siren);
  await page.keyboard.press("Tab");
  await type(name);
  await press(button("Suivant"));
  await page.getByText("Paramètres fiscaux").waitFor();
  await press(button("Suivant"));
  await press(button("Terminer"));
  await page.getByRole("heading", { name }).waitFor();
}

async function switchTo({ name }: typeof first) {
  await press(button("Changer de société"));
  await press(item(new RegExp(`^${name}`)), "ArrowDown");
  await page.getByRole("heading", { name }).waitFor();
}

/** The agent brings a piece in, so that there is one to find. */
async function importPiece() {
  // The folder is looked up by its SIREN, so the test needn't know where under the home the
  // application keeps its companies.
  const [folder = ""] = await glob(`**/companies/${first.siren}/`, {
    cwd: home,
    absolute: true,
    onlyDirectories: true,
  });
  const path = join(folder, "facture-mars.txt");
  await writeFile(path, "Facture 12, 120 euros");
  const context = { reason: "Demande de l’utilisateur" };
  const input = { action: "IMPORT", params: { path }, context };
  const call = [{ tool: "document_action", input }];
  // One prompt uses up both answers: first the list with the tool call, then the closing sentence.
  // Waiting for that sentence therefore also waits for the call before it.
  await writeFile(answers(), JSON.stringify({ title: "Facture", answers: [call, "C’est fait."] }));
  await reach(prompt());
  await type("Importe la facture");
  await page.keyboard.press("Enter");
  await page.getByText("C’est fait.").waitFor();
}

test("two companies are kept by keyboard alone, and the next day all is where it was", async () => {
  await press(firstScreen(page));
  await createCompany(first);
  await importPiece();

  await page.keyboard.press("Control+k");
  await page.getByRole("dialog").waitFor();
  await type("facture-mars");
  await page.getByRole("option", { name: "facture-mars" }).waitFor();
  await page.keyboard.press("Enter");
  await page.getByRole("tab", { name: "facture-mars.txt" }).waitFor();

  await press(page.getByRole("main").getByRole("button", { name: "Plus d'options" }).first());
  await press(item(/^Renommer/), "ArrowDown");
  // Typed keys go to whatever has the focus, so the name field must have it before `type` runs.
  await page.locator("input:focus").waitFor();
  await type("Mars");
  await page.keyboard.press("Enter");
  await page.getByRole("heading", { name: "Mars", exact: true }).waitFor();
  await page.keyboard.press("Control+Shift+Backspace");
  await page.getByText("Session archivée").waitFor();

  await press(button("Tolvo menu"));
  await reach(item(/^File/), "ArrowDown");
  await page.keyboard.press("ArrowRight");
  await press(item(/^Open Project/), "ArrowDown");
  await createCompany(second);
  await switchTo(first);
  await reach(prompt());
  // Typed but not sent: from here on the text is a draft that must outlive two switches and then a
  // restart.
  await type("À suivre");
  await switchTo(second);
  await switchTo(first);
  // Polled, because the heading that `switchTo` waits for may be there before the draft is.
  await expect.poll(() => prompt().innerText()).toBe("À suivre");

  expect(await application.stop()).toBe(0);
  // `startApplication` keeps a home that it was given, so this run finds what the first one
  // stored. Nothing is typed again before the checks.
  await start();
  await page.getByRole("heading", { name: first.name }).waitFor();
  await expect.poll(() => prompt().innerText()).toBe("À suivre");
  await page.getByRole("treeitem", { name: /^Pièces/ }).waitFor();
});
