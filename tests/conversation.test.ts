/*
 * Plays whole conversations in the page against a scripted model, whose replies depend on the
 * prompt and on the tool results so far. The model's server starts first, because its address goes
 * into the configuration written to the temporary home before the application starts. The tests
 * share one page and run in order, each going on from the state the one before left.
 */
import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright";
import { afterAll, beforeAll, expect, test } from "vitest";
import { userFolders } from "../scripts/lib/running.mjs";
import { type RunningApplication, startApplication } from "./support/application";
import { type ChatServer, type ModelQuestion, startChatServer } from "./support/chat-server";
import { copyCompany } from "./support/company";
import { dropFiles } from "./support/drop-files";

/** Before that, no press answers the agent. */
const READING_MS = 600;

const question = {
  question: "À quoi sert ce four ?",
  options: [{ label: "À la vente" }, { label: "Au laboratoire" }],
};

/** Goes by the view that comes closest, as its instructions tell, and mends what is refused. */
function writeView([known, refusal, written]: readonly string[]) {
  // The results arrive in the order of the calls, so their number tells the turn: none leads to
  // the read, one to a first write, two to a second write, and three to the final sentence.
  if (written) return `Voici vos marges : ${JSON.parse(written).relative_path}`;
  if (!known) return [{ tool: "read", input: { filePath: "views/rentabilite-marge.mdx" } }];
  // The read result has a number and a tab before each line, which would otherwise end up in the
  // new view.
  const text = known.replace(/^\d+\t/gm, "");
  const [source = ""] = /<Source[\s\S]*?<\/Source>/.exec(text) ?? [];
  // The first write has no refusal yet, so it swaps the first Metric tag for one that doesn't
  // exist. Once the refusal names that tag, the second write sends the source unchanged.
  const tags = refusal?.includes("<Chiffre> n’existe pas")
    ? source
    : source.replace("<Metric", "<Chiffre");
  const content = `---\ntitle: Nos marges\ntype: view\n---\n\n${tags}\n`;
  return [{ tool: "view_write", input: { path: "views/nos-marges.mdx", content } }];
}

/** Looks around with permission, asks what it can't know, and says what it was told. */
function answer({ prompt, results }: ModelQuestion) {
  if (prompt.includes("vue de nos marges")) return writeView(results);
  // A promise that never settles keeps the agent busy, so that the test has something to
  // interrupt.
  if (prompt.includes("Compte tout")) return new Promise<never>(() => {});
  if (prompt.includes("Qui sommes-nous")) {
    const sql = "SELECT name FROM company";
    // The first turn runs the query, the next repeats its result word for word, which is how the
    // status gets onto the page.
    return results[0] ?? [{ tool: "query", input: { sql } }];
  }
  // Here the first result is the command's output and the second the answer to the question.
  // Output with "permis" and an answer ending in "Au laboratoire" give "Vu : Au laboratoire".
  const [listed, told] = results;
  if (!listed) return [{ tool: "bash", input: { command: "echo permis" } }];
  if (!told) return [{ tool: "question", input: { questions: [question] } }];
  return `${listed.includes("permis") ? "Vu" : "Refusé"} : ${told.split("\n").at(-1)}`;
}

let home: string;
let provider: ChatServer;
let application: RunningApplication;
let page: Page;

beforeAll(async () => {
  home = await mkdtemp(join(tmpdir(), "tolvo-conversation-"));
  const folders = userFolders(home);
  await copyCompany(home);
  provider = await startChatServer(answer);
  const config = join(folders.XDG_CONFIG_HOME, "ferrolin");
  // The provider's key and the model's key are what the configuration file knows them by; baseURL
  // sends the requests to the scripted server.
  const atelier = {
    npm: "@ai-sdk/openai-compatible",
    name: "Atelier",
    models: { lecteur: { name: "Lecteur" } },
    options: { baseURL: provider.address },
  };
  await mkdir(config, { recursive: true });
  await writeFile(join(config, "ferrolin.json"), JSON.stringify({ provider: { atelier } }));
  application = await startApplication({
    home,
    env: { LANG: "fr_FR.UTF-8", LANGUAGE: "fr" },
    databases: ["732829320"],
  });
  page = application.page;
});
afterAll(async () => {
  // If the setup failed halfway, either may still be undefined, and the folder has to go all the
  // same.
  await application?.stop();
  await provider?.stop();
  await rm(home, { recursive: true, force: true, maxRetries: 50 });
});

const prompt = () => page.getByRole("textbox", { name: /Demandez à Tolvo/ });

/** Waits until one may answer: that time begins with the frame that shows what the agent asks. */
async function readRequest(name: "permission" | "question") {
  await page.locator(`[data-component=${name}-dock]`).waitFor();
  // The time is counted inside the page, from its next frame, so a slow link between test and
  // browser can't shorten it.
  await page.evaluate(
    (time) => new Promise((done) => requestAnimationFrame(() => setTimeout(done, time))),
    READING_MS,
  );
}

/** In a narrow window, Escape is for the drawer over the conversation before it stops the agent. */
async function closeDrawer() {
  await page.setViewportSize({ width: 900, height: 800 });
  // Unlike a press, this leaves the focus in the prompt.
  await page.getByRole("button", { name: "Basculer le menu" }).dispatchEvent("click");
  // Keys go to whatever has the focus, so Escape waits until the focus is on an element without a
  // role attribute.
  await expect.poll(() => page.evaluate(() => document.activeElement?.role)).toBeNull();
  await page.keyboard.press("Escape");
  await page.getByRole("button", { name: "Basculer le menu", expanded: false }).waitFor();
  await page.setViewportSize({ width: 1440, height: 900 });
}

test("files, a permission, a question, a stop, and a message taken back and restored", async () => {
  const names = ["facture été.pdf", "relevé d’août (2).csv", "reçu.txt"];
  await prompt().click();
  await page.keyboard.type("Range ces pièces");
  await dropFiles(
    page,
    names.map((name) => ({ name, content: name })),
  );
  // The files must have reached the prompt before Enter, or the message would leave without them.
  for (const name of names) await expect.poll(() => prompt().innerText()).toContain(name);
  await page.keyboard.press("Enter");

  await readRequest("permission");
  await page.getByText("echo permis").waitFor();
  // The keys depend on the order of focus in the dock: three Tabs have to end on a button that
  // lets the command run, since only its output makes the reply begin with "Vu".
  for (const key of ["Tab", "Tab", "Tab", "Enter"]) await page.keyboard.press(key);
  await page.getByText(question.question).waitFor();
  await readRequest("question");
  await page.keyboard.type("Au labo");
  await expect
    .poll(() => page.getByRole("textbox", { name: /réponse/ }).inputValue())
    .toBe("Au labo");
  // Leaves the typed text and sends a listed option instead. The reply shows which one: it ends in
  // "Au laboratoire", not in "Au labo".
  for (const key of ["Escape", "ArrowUp", "Enter", "Control+Enter"]) await page.keyboard.press(key);
  await page.getByText("Vu : Au laboratoire").waitFor();
  for (const name of names) await page.getByTitle(name).waitFor();

  // One writes on in the prompt.
  await page.keyboard.type("Compte tout");
  await page.keyboard.press("Enter");
  // Waits until the request has reached the model; an Escape pressed earlier might find nothing to
  // stop.
  await expect.poll(() => provider.questions.at(-1)?.prompt).toBe("Compte tout");
  await closeDrawer();
  await page.keyboard.press("Escape");
  await page.getByText("Interrompu").waitFor();

  const message = page.locator("[data-message-id]", { hasText: "Compte tout" });
  await message.hover();
  await message.getByRole("button", { name: "Annuler le message" }).click();
  // Taking the message back returns its text to the prompt; restoring it must empty the prompt
  // again and leave the focus there.
  await expect.poll(() => prompt().innerText()).toBe("Compte tout");
  await page.getByText("1 message annulé").click();
  await page.getByRole("button", { name: "Restaurer le message" }).click();
  await expect.poll(() => prompt().innerText()).toBe("");
  await expect.poll(() => prompt().evaluate((it) => it === document.activeElement)).toBe(true);
  await page.getByText("Interrompu").waitFor();
});

test("a view that one asks for is written, and opens with its figures", async () => {
  await prompt().click();
  await page.keyboard.type("Fais une vue de nos marges");
  await page.keyboard.press("Enter");
  await page.getByText("Voici vos marges : views/nos-marges.mdx").waitFor();
  await page.getByRole("heading", { name: "Nos marges" }).waitFor();
  const sales = page.locator("[data-slot=mdx-metric]", { hasText: "Ventes" });
  // The heading can show before the figure does, so this polls for a digit, one space of whatever
  // kind and the euro sign, as in "1 234 €".
  await expect.poll(() => sales.innerText()).toMatch(/\d\s€/);
});

test("work on the books waits while another company is open, and goes on when the user returns", async () => {
  await page.evaluate(async () => {
    await window.api.createCompany("732829320", "Brasserie Kerouan");
    // As another window does that turns to it.
    await window.api.startPostgresServer("732829320");
  });
  await prompt().click();
  await page.keyboard.type("Qui sommes-nous ?");
  await page.keyboard.press("Enter");
  // The \s also accepts the no-break space that French puts before a colon.
  await page.getByText(/^En attente\s: la société .+ n'est pas ouverte\.$/).waitFor();
  await page.getByRole("button", { name: "Reconnecter" }).click();
  await page.getByText('"status":"OK"').waitFor();
});

test("a file that falls on the window's first mark waits in the prompt", async () => {
  // An init script runs on each later load before the page's own scripts, so the observer is there
  // for the first mark. It also stays with the page, which matters to a test added after this one.
  await page.addInitScript(() => {
    const drop = (_changes: unknown, observer: MutationObserver) => {
      const mark = document.querySelector("[data-first]");
      if (!mark) return;
      // Further changes would call this again; disconnecting before the events keeps it to a
      // single drop.
      observer.disconnect();
      const dataTransfer = new DataTransfer();
      dataTransfer.items.add(new File(["Reçu"], "reçu tôt.txt"));
      for (const type of ["dragover", "drop"]) {
        mark.dispatchEvent(new DragEvent(type, { dataTransfer, bubbles: true, cancelable: true }));
      }
    };
    new MutationObserver(drop).observe(document, { childList: true, subtree: true });
  });
  await page.reload();
  // One bracketed entry and nothing else: [^[] allows no second opening bracket, so a file taken
  // twice would fail.
  await expect.poll(() => prompt().innerText()).toMatch(/^\[[^[]+reçu tôt\.txt\]\s*$/);
});
