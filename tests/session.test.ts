/*
 * Checks that the tabs, the scope and the unsent draft of a conversation stay its own through
 * switches, reloads and further windows. The agent is scripted: `ask` writes its answers to a
 * file, sends the prompt, waits for the closing sentence and reads the tool's result from a log of
 * calls. All tests share one application and run in order, and the second one needs the
 * conversations `Facture` and `Accueil` that the first one made.
 */
import { appendFile, copyFile, mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright";
import { glob } from "tinyglobby";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type RunningApplication, startApplication } from "./support/application";
import { copyCompany } from "./support/company";

let home: string;
let application: RunningApplication;
let page: Page;
/**
 * These two paths are functions because `home` has no value until `beforeAll` has run.
 */
const script = () => join(home, "answers.json");
const calls = () => join(home, "calls.jsonl");

beforeAll(async () => {
  home = await mkdtemp(join(tmpdir(), "tolvo-session-"));
  await copyCompany(home);
  await writeFile(script(), JSON.stringify({ answers: [] }));
  application = await startApplication({
    home,
    env: { LANG: "fr_FR.UTF-8", LANGUAGE: "fr", FERROLIN_TEST_PROVIDER: script() },
  });
  page = application.page;
});
afterAll(async () => {
  await application?.stop();
  await rm(home, { recursive: true, force: true, maxRetries: 50 });
});

const prompt = () => page.getByRole("textbox", { name: /Demandez à Tolvo/ });
const panel = () => page.getByRole("complementary", { name: "Revue et fichiers" });
const scope = () => page.getByRole("button", { name: /^Périmètre de travail/ });

interface Call {
  readonly tool: string;
  readonly input: object;
}

/** Has the agent make a call and say that it has, and gives what the call answered. */
async function ask(text: string, call?: Call, title?: string) {
  // Carries the text of the question, so that each wait is for its own answer. Asking the same
  // text twice in a conversation would match the older one.
  const done = `Fait : ${text}`;
  // With a call the script is `[[call], done]`, a tool call and then a sentence; without one it is
  // just `[done]`.
  const answers = [...(call ? [[call]] : []), done];
  await writeFile(script(), JSON.stringify({ title, answers, calls: calls() }));
  await prompt().fill(text);
  await page.keyboard.press("Enter");
  await page.getByText(done).waitFor();
  // The log has one JSON object on each line. The last one is the request for the closing
  // sentence, and its prompt ends with the result of the call. Without a call there is no `output`
  // there, and `ask` gives undefined.
  const last = (await readFile(calls(), "utf8")).trim().split("\n").at(-1) ?? "";
  const output = JSON.parse(last).prompt.at(-1).content[0].output?.value;
  return output ? JSON.parse(output) : undefined;
}

/** A paper that the books don't know, in the company's folder. */
async function newPaper(): Promise<string> {
  const [known = ""] = await glob("**/pieces/**/*.pdf", { cwd: home, absolute: true });
  // Cuts the path at its `pieces` folder: a paper at `/c/pieces/a.pdf` leads to `/c/nouvelle.pdf`.
  const path = join(known.split("/pieces/")[0] ?? "", "nouvelle.pdf");
  await copyFile(known, path);
  // One more byte makes the content differ from the known paper. In a PDF `%` begins a comment, so
  // the document itself stays the same.
  await appendFile(path, "%");
  return path;
}

/** What must not get from one session into another. */
const shown = async () => ({
  tabs: await panel().getByRole("tab").allInnerTexts(),
  scope: await scope().innerText(),
  draft: await prompt().innerText(),
});

test("the panel follows the agent, and each session keeps its tabs, scope and draft", async () => {
  const context = { reason: "Demande de l’utilisateur" };
  const path = await newPaper();
  const { id } = await ask(
    "Importe la facture",
    { tool: "document_action", input: { action: "IMPORT", params: { path }, context } },
    "Facture",
  );
  await ask("Montre la facture", { tool: "document_detail", input: { doc_id: id } });
  await panel().locator("header").getByText("nouvelle.pdf").waitFor();
  await ask("Montre la balance", { tool: "view", input: { name: "balance" } });
  await panel().getByRole("heading", { name: "Balance générale" }).waitFor();

  const { contexts } = await ask("Quelles périodes ?", { tool: "work_contexts", input: {} });
  const { period_id, label } = contexts[0];
  const input = { mode: "period", period_id };
  await ask("Change de période", { tool: "set_work_context", input });
  // The button must show the label of the period that the agent set. Only then does the user's own
  // choice of `Global` below replace something.
  await expect.poll(() => scope().innerText()).toBe(label);

  // The user goes elsewhere; what the agent did before doesn't lead back.
  await scope().click();
  await page.getByRole("menuitemradio", { name: "Global" }).click();
  await panel()
    .getByRole("tab", { name: /^Activité/ })
    .click();
  await panel().getByRole("button", { name: "nouvelle.pdf", exact: true }).click();
  await panel().getByRole("tab", { name: "nouvelle.pdf" }).waitFor();
  // A paper stands before what the agent shows.
  await ask("Remontre la balance", { tool: "view", input: { name: "balance" } });
  // The mark stands for a view that the agent showed behind the open paper. It goes once the user
  // turns to the `Revue` tab.
  const news = panel().getByRole("img", { name: "Montré par l’agent" });
  await news.waitFor();
  await panel()
    .getByRole("tab", { name: /^Revue/ })
    .click();
  await news.waitFor({ state: "detached" });
  await panel().getByRole("tab", { name: "nouvelle.pdf" }).click();
  await prompt().fill("Brouillon");
  const first = await shown();
  // Makes sure that the snapshot holds something worth keeping. The comparisons below would pass
  // just as well on two empty panels.
  expect(first).toMatchObject({ scope: "Global", draft: "Brouillon" });
  expect(first.tabs.join()).toContain("nouvelle.pdf");

  await page.reload();
  // Polled as a whole, since tabs, scope and draft needn't be back at the same moment after the
  // reload.
  await expect.poll(shown).toEqual(first);

  await page.getByText("Nouvelle session", { exact: true }).click();
  // The second conversation gets a period where the first has `Global`, and another draft, so a
  // mix-up between them would show.
  await ask("Bonjour", { tool: "set_work_context", input }, "Accueil");
  await prompt().fill("Autre brouillon");
  await expect.poll(() => scope().innerText()).toBe(label);
  // Comes once the period's returns are read.
  await panel().getByRole("tab", { name: "Déclarations" }).waitFor();
  // Taken only after the late tab has come; a snapshot without it would never match again.
  const second = await shown();
  await page.getByRole("treeitem", { name: /^Sessions/ }).click();
  // Even turns open `Facture` and odd ones `Accueil`, with no wait for either to load. Turn 19 is
  // the last and odd, so `Accueil` must be left showing, whatever slower loads come in behind it.
  for (let turn = 0; turn < 20; turn++) {
    await page.getByRole("treeitem", { name: turn % 2 ? "Accueil" : "Facture" }).click();
  }
  await expect.poll(shown).toEqual(second);
  await page.getByRole("treeitem", { name: "Facture" }).click();
  await expect.poll(shown).toEqual(first);
});

test("a window that is loaded anew comes back to its own conversation", async () => {
  const heading = (window: Page, name: string) =>
    window.getByRole("heading", { name, exact: true }).waitFor();
  await heading(page, "Facture");
  // The wait is set up before the keys are pressed, or the new window could open unnoticed.
  const opening = page.context().waitForEvent("page");
  await page.keyboard.press("Control+Shift+N");
  const second = await opening;
  await heading(second, "Facture");
  // Its sidebar has open what the first window's had.
  await second.getByRole("treeitem", { name: "Accueil" }).click();
  await heading(second, "Accueil");
  // By now the second window is at `Accueil`. The first one must come back to `Facture`, not to
  // what was opened last.
  await page.reload();
  await heading(page, "Facture");
  await second.close();
});

test("a window whose conversation is archived in another one shows the next", async () => {
  await page.getByText("Nouvelle session", { exact: true }).click();
  await ask("Bonsoir", undefined, "Ancienne");
  const opening = page.context().waitForEvent("page");
  await page.keyboard.press("Control+Shift+N");
  const second = await opening;
  const heading = second.getByRole("heading", { name: "Ancienne", exact: true });
  await heading.waitFor();
  await page.bringToFront();
  await page.keyboard.press("Control+Shift+Backspace");
  // The heading belongs to the second window, while the archiving was done in the first, so the
  // news has to travel between them.
  await heading.waitFor({ state: "detached" });
  // The heading would also be gone if the window hung while loading, so the loading text must be
  // gone as well.
  await second.getByText("Chargement de la session").waitFor({ state: "detached" });
  await second.close();
});
