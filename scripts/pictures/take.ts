/*
 * Takes two screenshots of the running application with made-up books and scripted answers.
 * takePictures fills a temporary home by running the company script, starts the application on
 * that same home, and drives its page to each scene before shooting. The home is removed at the
 * end, even after a failure.
 */
import { execFile } from "node:child_process";
import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { promisify } from "node:util";
import { startApplication } from "../../tests/support/application";
import { drawn } from "../../tests/support/undrawn";
import { root } from "../lib/project.mjs";
import { userFolders } from "../lib/running.mjs";

/**
 * The first answer opens the balance, the second comments on it. The wait before the last picture
 * looks for words of its final line, so change both together.
 */
const answers = [
  [{ tool: "view", input: { name: "balance" } }],
  "La balance de l’exercice est ouverte à côté. Elle est **équilibrée** : les débits égalent les crédits.\n\n" +
    "Trois comptes méritent un regard :\n\n" +
    "- **411 Clients** : ce que vos clients vous doivent encore.\n" +
    "- **401 Fournisseurs** : ce qu’il vous reste à payer.\n" +
    "- **512 Banques** : à comparer avec votre dernier relevé.",
];

/** Photographs the application for the README: a company's start, and a conversation with its books. */
export async function takePictures(folder: string): Promise<void> {
  const home = await mkdtemp(join(tmpdir(), "tolvo-pictures-"));
  const script = join(home, "answers.json");
  try {
    await writeFile(script, JSON.stringify({ title: "Balance de l’exercice", answers }));
    // Shared with the company script, so that it writes its books where the application will look.
    const env = { ...process.env, ...userFolders(home) };
    await promisify(execFile)(process.execPath, [join(root, "scripts/company.mjs")], { env });
    const application = await startApplication({
      home,
      env: { LANG: "fr_FR.UTF-8", LANGUAGE: "fr", FERROLIN_TEST_PROVIDER: script },
    });
    const { page } = application;
    const shoot = async (name: string) => {
      // Whatever moves has come to rest.
      await page.waitForTimeout(1_500);
      await page.screenshot({ path: join(folder, `${name}.png`), style: drawn });
    };
    await page.setViewportSize({ width: 1440, height: 900 });
    // The waits look for French text, which is why the application is started in that language.
    await page.getByText("Échéances fiscales").waitFor();
    await shoot("start");

    await page.getByRole("treeitem", { name: /^Pièces/ }).click();
    await page.getByRole("textbox", { name: /Demandez à Tolvo/ }).fill("Montre-moi la balance.");
    await page.keyboard.press("Enter");
    await page.getByText("à comparer avec votre dernier relevé").waitFor();
    await shoot("conversation");
    await application.stop();
  } finally {
    // Retried, since files may still be held for a moment after the application stops.
    await rm(home, { recursive: true, force: true, maxRetries: 50 });
  }
}
