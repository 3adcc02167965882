import type { Locator, Page } from "playwright";
import { expect } from "vitest";
import { firstScreen } from "./application";
import { type DroppedFile, dropFiles } from "./drop-files";

export const button = (page: Page, name: string | RegExp) =>
  page.getByRole("button", { name, exact: true });

interface NewCompany {
  readonly siren: string;
  readonly name: string;
}

/** `regime` holds what is chosen in place of the usual tax settings, by the names of their fields. */
export async function createCompany(
  page: Page,
  { siren, name }: NewCompany,
  regime: Readonly<Record<string, string>> = {},
) {
  await firstScreen(page).click();
  await button(page, "Continuer sans préremplissage").click();
  await page.getByLabel("SIREN").fill(siren);
  await page.getByLabel("Raison sociale").fill(name);
  await button(page, "Suivant").click();
  await page.getByText("Paramètres fiscaux").waitFor();
  for (const [field, choice] of Object.entries(regime)) {
    await page.getByRole("button", { name: new RegExp(`^${field}`) }).click();
    await page.getByRole("option", { name: choice }).click();
  }
  await button(page, "Suivant").click();
  await button(page, "Terminer").click();
  await page.getByText("Ne plus afficher au lancement").click();
  await button(page, "C'est parti").click();
}

/** Connects a provider of language models on the own machine. */
export async function connectProvider(page: Page, address: string) {
  await button(page, "Connecter un fournisseur").click();
  await page.getByText("Fournisseur personnalisé").click();
  await page.getByLabel("ID du fournisseur").fill("atelier");
  await page.getByLabel("Nom d'affichage").fill("Atelier");
  await page.getByLabel("URL de base").fill(address);
  await page.getByLabel("ID", { exact: true }).fill("lecteur");
  await page.getByLabel("Nom", { exact: true }).fill("Lecteur");
  await button(page, "Envoyer").click();
  await page.getByText("Lecteur").waitFor();
  // While it is there, nothing can be dropped behind it.
  await page.getByRole("dialog").waitFor({ state: "detached" });
}

/** Answers the agent's question. A press that comes before anybody can have read it doesn't count. */
export async function choose(page: Page, option: Locator) {
  await expect
    .poll(async () => {
      await option.click();
      return option.getAttribute("aria-checked");
    })
    .toBe("true");
  await button(page, "Envoyer").click();
}

/** The first statement opens the account that invoices will print: that is asked before whatever comes next. */
export async function waitPastIban(page: Page, next: Locator) {
  const iban = page.getByRole("radio", { name: /Oui, c’est le compte de la société/ });
  await next.or(iban).first().waitFor();
  if (await iban.isVisible()) await choose(page, iban);
  await next.waitFor();
}

/** Writes to the agent, with files that fall on the window first. */
export async function tell(page: Page, text: string, files: readonly DroppedFile[] = []) {
  const prompt = page.getByRole("textbox", { name: /Demandez à Tolvo/ });
  if (files.length > 0) await dropFiles(page, files);
  const dropped = async () => (await prompt.innerText()).match(/\[Fichier déposé/g)?.length ?? 0;
  await expect.poll(dropped).toBe(files.length);
  await prompt.press("End");
  // At once: each key would have the whole window drawn anew.
  await page.keyboard.insertText(` ${text}`);
  await page.keyboard.press("Enter");
}
