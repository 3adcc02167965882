import type { Page } from "playwright";
import { expect } from "vitest";
import { button } from "./first-steps";

/** What stands beside the conversation: what is to do, the returns, and the pieces behind them. */
export function reviewOf(page: Page) {
  const panel = page.getByRole("complementary", { name: "Revue et fichiers" });
  const dialog = page.getByRole("dialog");

  async function show(tab: "À faire" | "Déclarations") {
    await panel.getByRole("tab", { name: "Revue" }).click();
    await panel.getByRole("tab", { name: tab }).click();
  }

  /** Opens an action of the plan. Keys reach it though a notice may lie above. */
  async function unfold(title: string | RegExp) {
    await show("À faire");
    const row = button(page, title).first();
    await row.waitFor();
    if ((await row.getAttribute("aria-expanded")) !== "true") await row.press("Enter");
    return panel.getByRole("listitem").filter({ has: button(page, title) });
  }

  /** Opens a piece or a movement that an action of the plan names. */
  async function look(title: string, what: RegExp) {
    const action = await unfold(title);
    await action.getByRole("button", { name: what }).first().press("Enter");
  }

  return {
    look,
    /** Periods of which all screens speak from now on. */
    async workOn(period: string) {
      await page.getByRole("button", { name: /^Périmètre de travail/ }).click();
      await page.getByRole("menuitemradio", { name: new RegExp(`^${period}`) }).click();
    },
    /** The rows of a view's table, by the names of its columns. */
    async read(folder: string, view: string): Promise<readonly Readonly<Record<string, string>>[]> {
      const item = (name: string) => page.getByRole("treeitem", { name: new RegExp(`^${name}`) });
      for (const parent of ["Vues", folder]) {
        if ((await item(parent).getAttribute("aria-expanded")) !== "true")
          await item(parent).click();
      }
      await item(view).click();
      const table = panel.getByRole("tabpanel", { name: view }).getByRole("row");
      await table.nth(1).waitFor();
      const [heads = [], ...rows] = await table.evaluateAll((all) =>
        all.map((row) =>
          [...row.children].map((cell) => (cell.textContent ?? "").replace(/\s/g, " ").trim()),
        ),
      );
      return rows.map((row) => Object.fromEntries(row.map((cell, at) => [heads[at], cell])));
    },
    /** Takes what the plan offers, and waits until it is done. */
    async take(title: string | RegExp, choice: string | RegExp) {
      const action = await unfold(title);
      await action.getByRole("button", { name: choice, exact: true }).press("Enter");
      await button(page, title).waitFor({ state: "detached" });
    },
    /** Records a purchase as equipment that lasts for some years. */
    async recordEquipment(seller: string, label: string, years: number) {
      await look("Préciser la TVA et ce qui est déductible", new RegExp(seller));
      await panel.getByRole("textbox", { name: /^Libellé/ }).fill(label);
      await panel.getByRole("button", { name: /^Durée/ }).click();
      await page.getByRole("option", { name: new RegExp(`^${years} ans`) }).click();
      await button(page, "Sauvegarder").press("Enter");
      await panel.getByRole("button", { name: /^Immobilisation : 1 actif/ }).waitFor();
    },
    /** Says which equipment was sold with an invoice. */
    async recordSale(buyer: string, label: string) {
      await look("Préciser la TVA et ce qui est déductible", new RegExp(buyer));
      await panel.getByRole("button", { name: new RegExp(`^${label} \\(`) }).press("Enter");
      await panel.getByRole("button", { name: /^Écritures :/ }).waitFor();
    },
    /** Explains each movement of the statement that is open, by what is proposed or as told. */
    async matchMovements(withoutPiece: Readonly<Record<string, string>>) {
      const open = panel.getByRole("button", { name: "À rapprocher", exact: true });
      const match = dialog.getByRole("button", { name: "Rapprocher", exact: true });
      await open.first().waitFor();
      for (let left = await open.count(); left > 0; left -= 1) {
        await open.first().press("Enter");
        const label = await dialog.getByRole("paragraph").first().innerText();
        const told = Object.keys(withoutPiece).find((words) => label.startsWith(words));
        if (told) {
          await dialog.getByRole("button", { name: "Ajouter : Sans pièce" }).click();
          await dialog.getByRole("button", { name: /Choisir une catégorie/ }).click();
          await page.getByRole("option", { name: withoutPiece[told] }).click();
        } else {
          const likely = dialog.getByRole("button", { name: /^Ajout(er|é)$/ }).first();
          await likely.waitFor();
          if (await match.isDisabled()) await likely.click();
        }
        await match.press("Enter");
        await expect.poll(() => open.count()).toBe(left - 1);
      }
    },
    /** Prepares a return, reads one of its official forms box by box, and notes the filing. */
    async file(name: string, form: string): Promise<Readonly<Record<string, string>>> {
      await show("Déclarations");
      const row = panel.getByRole("row").filter({ hasText: name });
      await row.getByRole("button", { name: "Préparer" }).press("Enter");
      await row.getByRole("button", { name: "PDF" }).waitFor();
      await row.getByRole("button", { name: form, exact: true }).press("Enter");
      await panel.getByRole("rowheader").first().waitFor();
      const cells = await panel.getByRole("cell").allInnerTexts();
      await button(page, "Déposer").click();
      await button(page, "Noter le dépôt").click();
      await panel.getByText("Déposé", { exact: true }).waitFor();
      const boxes = cells.flatMap((cell) => {
        const [box = "", amount] = cell.split("\n");
        return amount ? [[box, amount.replace(/\s/g, " ")]] : [];
      });
      return Object.fromEntries(boxes);
    },
  };
}
