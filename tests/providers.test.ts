/*
 * Connects the application to a chat server that the test runs itself, and checks that its answers
 * and its failures reach the user in plain words. The server gets its reply through a function
 * that reads `answer`, so assigning that variable between two questions changes what comes next.
 * Two runs share one home: the first stores the provider, the key and a new shortcut, and the
 * second must still have the conversation and the shortcut. Between them the whole home is
 * searched for the key.
 */
import { mkdtemp, readFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import type { Page } from "playwright";
import { glob } from "tinyglobby";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { startApplication } from "./support/application";
import { type ChatServer, type ModelAnswer, startChatServer } from "./support/chat-server";
import { copyCompany } from "./support/company";

const key = "sk-atelier-5f1c9b";
const french = { LANG: "fr_FR.UTF-8", LANGUAGE: "fr" };
let home: string;
let provider: ChatServer;
let answer: ModelAnswer = "Bonjour de l’atelier.";

beforeAll(async () => {
  home = await mkdtemp(join(tmpdir(), "tolvo-providers-"));
  await copyCompany(home);
  provider = await startChatServer(() => answer);
});
afterAll(async () => {
  // The test stops the server itself on its way, so `stop` has to bear a second call here.
  await provider.stop();
  await rm(home, { recursive: true, force: true, maxRetries: 50 });
});

async function start() {
  const application = await startApplication({ home, env: french });
  // A failed test must not leave it running.
  onTestFinished(async () => void (await application.stop()));
  return application;
}

const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name });
const prompt = (page: Page) => page.getByRole("textbox", { name: /Demandez à Tolvo/ });

async function openSettings(page: Page, tab: string) {
  await prompt(page).waitFor();
  await page.keyboard.press("Control+,");
  await page.getByRole("tab", { name: tab }).click();
}

async function connectProvider(page: Page) {
  await openSettings(page, "Fournisseurs");
  await button(page, "Connecter").last().click();
  await page.getByLabel("ID du fournisseur").fill("atelier");
  await page.getByLabel("Nom d'affichage").fill("Atelier");
  await page.getByLabel("URL de base").fill(provider.address);
  await page.getByLabel("Clé API").fill(key);
  // `entries` gives 0 with `Petit` and 1 with `Grand`. The form starts with one row, so a row is
  // added only before the second model, and `nth(place)` picks the fields of the row in hand.
  for (const [place, name] of ["Petit", "Grand"].entries()) {
    if (place > 0) await button(page, "Ajouter un modèle").click();
    await page.getByLabel("ID", { exact: true }).nth(place).fill(name.toLowerCase());
    await page.getByLabel("Nom", { exact: true }).nth(place).fill(name);
  }
  await button(page, "Envoyer").click();
  await button(page, "Petit").click();
  await button(page, "Grand").click();
}

async function ask(page: Page, text: string, expected: RegExp) {
  await prompt(page).fill(text);
  await page.keyboard.press("Enter");
  // An older message with the same text would match at once, so each question of a run waits for a
  // text that hasn't been shown yet.
  await page.getByText(expected).first().waitFor();
}

async function filesWithKey() {
  const files = await glob("**", { cwd: home, absolute: true, dot: true });
  // Read as `latin1`, each byte becomes one character, so the key is found in binary files such as
  // databases too. A file that can't be read counts as empty. Names are given once for each file,
  // so two files of the same name would show up as two.
  const texts = await Promise.all(
    files.map(async (path) => [path, await readFile(path, "latin1").catch(() => "")] as const),
  );
  return texts.filter(([, text]) => text.includes(key)).map(([path]) => basename(path));
}

test("a provider of one's own answers, says what is wrong with it, and keeps its key to itself", async () => {
  const first = await start();
  const { page } = first;
  await connectProvider(page);
  await ask(page, "Bonjour", /Bonjour de l’atelier/);
  // The request names the model by the lower-case ID typed into the form, not by its display name
  // `Grand`.
  expect(provider.questions.at(-1)?.model).toBe("grand");

  // The server's message repeats the key, so logs and stored conversations are put to the test by
  // the search further down.
  answer = { status: 401, message: `Incorrect API key provided: ${key}` };
  await ask(page, "Encore", /Atelier refuse la clé enregistrée/);
  answer = { status: 402, message: "Insufficient balance" };
  await ask(page, "Encore", /Le crédit de votre compte Atelier est épuisé/);
  await provider.stop();
  await ask(page, "Encore", /Atelier ne répond pas. Son serveur est-il démarré/);

  await openSettings(page, "Raccourcis");
  await button(page, /^Nouvelle session/).click();
  await page.keyboard.press("Alt+n");
  await button(page, "Nouvelle session : Alt+N").waitFor();
  await page.keyboard.press("Escape");
  // The dialog must be gone first, so that the next key press reaches the window and not the
  // settings.
  await page.getByRole("dialog").waitFor({ state: "hidden" });
  await page.keyboard.press("Alt+n");
  await page.getByText("Échéances fiscales").waitFor();
  // Stopped before the search, so that what is written on ending is searched too. The stop
  // registered in `start` comes again later and just gets the exit code that is already there.
  await first.stop();
  expect(await filesWithKey()).toEqual(["auth.json"]);

  // Elsewhere than where the window was left: the shortcut has a way to go.
  const next = await start();
  await next.page.getByRole("treeitem", { name: /^Sessions/ }).click();
  await next.page.getByRole("treeitem", { name: "Mes premières pièces" }).click();
  await next.page.getByText("Bonjour de l’atelier").first().waitFor();
  await next.page.keyboard.press("Alt+n");
  await next.page.getByText("Échéances fiscales").waitFor();
});
