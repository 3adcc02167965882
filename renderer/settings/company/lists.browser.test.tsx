/*
 * Drives the settings tabs for fixed assets, vehicles, banks and periods in a browser, against
 * books that live in memory. Each test gives `openCompanyTab` a function that makes a company's
 * books and one that answers tool calls by changing them. The tests then type, switch between two
 * companies and compare both the screen and the books. Much of it is about what happens to
 * unfinished input when a call is refused, a field is left or the company changes.
 */
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { Fields } from "../../foundation/values";
import { leaveWindow } from "../../kit/testing";
import { bakery, garage, openCompanyTab } from "../testing/two-companies";

/**
 * Names match exactly, so that "Libellé" or "Créer" can't also find a longer name that contains
 * it.
 */
const textbox = (name: string) => page.getByRole("textbox", { name, exact: true });
const button = (name: string) => page.getByRole("button", { name, exact: true });
/** A select's name ends in what is chosen. */
const select = (name: string) => page.getByRole("button", { name });
const text = (shown: string) => page.getByText(shown, { exact: true });

/**
 * The option exists on the page only once the select is open, hence the two clicks.
 */
async function choose(name: string, option: string) {
  await select(name).click();
  await page.getByRole("option", { name: option }).click();
}

/** As late as somebody who has read what he confirms: the second press of a double click deletes nothing. */
async function confirm() {
  // The clock stands half a second ahead only for this click and is put back right after, so that
  // later steps measure real time.
  const clock = vi.spyOn(performance, "now").mockReturnValue(performance.now() + 500);
  await button("Confirmer").click();
  clock.mockRestore();
}

/** Records by id, changed as the tools change them. */
class Records extends Map<unknown, Fields> {
  /**
   * The id of each record is also its key in the map.
   */
  constructor(...records: Fields[]) {
    super(records.map((record) => [record.id, record]));
  }
  /**
   * Puts a changed copy in place and leaves the old object alone. That lets both companies start
   * from the same fixture without one seeing the other's changes.
   */
  change(id: unknown, change: Fields) {
    this.set(id, { ...this.get(id), ...change });
  }
  /**
   * Ids come from the size: the first record in empty books is "new 0", one added beside an
   * existing record is "new 1". The id is written last, so it replaces one that came with a copied
   * record.
   */
  add(record: Fields): string {
    const id = `new ${this.size}`;
    this.set(id, { ...record, id });
    return id;
  }
}

test("each company keeps its own defaults of fixed assets", async () => {
  const { books, refuseNext, goOnIn } = await openCompanyTab("fixed-assets", {
    newBooks: (): { defaults?: Fields } => ({}),
    answer(of, tool, args) {
      // Merges each call into what was stored, so the books show exactly which fields were ever
      // sent.
      if (tool === "init_fixed_asset_defaults") of.defaults = { ...of.defaults, ...args };
      return { rows: [{ defaults: of.defaults ?? null, usual_threshold: 500 }] };
    },
  });
  // The field isn't left before the company changes. The value must still be saved, and for the
  // bakery.
  await textbox("Seuil").fill("1250,5");
  await goOnIn(garage);
  // The garage has no defaults of its own and shows the usual threshold of 500, not the 1250,5
  // just typed for the other company.
  await expect.element(textbox("Seuil")).toHaveValue("500");
  // The refused choice is told, and the select goes back to the value it had.
  refuseNext();
  await choose("Méthode d'amortissement", "Dégressif");
  await expect.element(text("Base arrêtée")).toBeVisible();
  await expect.element(select("Méthode d'amortissement")).toHaveTextContent("Linéaire");
  await choose("Durée d'amortissement", "3 ans");
  // An emptied threshold must not be sent: the garage ends with nothing but its 36 months.
  await textbox("Seuil").fill("");

  await goOnIn(bakery);
  await expect.element(textbox("Seuil")).toHaveValue("1\u202f250,50");
  // The 3 years chosen for the garage haven't reached the bakery.
  await expect.element(select("Durée d'amortissement")).toHaveTextContent("5 ans");
  // Polled, because saves may still be under way when the screen is already right. The refused
  // method appears in neither company.
  await expect
    .poll(() => [books[bakery]?.defaults, books[garage]?.defaults])
    .toEqual([
      { siren: bakery, capitalization_threshold: 1250.5 },
      { siren: garage, useful_life_months: 36 },
    ]);
});

test("vehicles are added, changed and deleted in the company that has them", async () => {
  const { books, refuseNext, goOnIn } = await openCompanyTab("vehicles", {
    newBooks: () => new Records(),
    answer(of, _, { action, params }) {
      // The id is split off, so that it picks the record and isn't stored as one of its fields.
      const { vehicle_id, ...fields } = (params ?? {}) as Fields;
      if (action === "ADD_VEHICLE") of.add({ ...fields, is_active: true });
      if (action === "UPDATE_VEHICLE") of.change(vehicle_id, fields);
      if (action === "REMOVE_VEHICLE") of.delete(vehicle_id);
      return { vehicles: [...of.values()] };
    },
  });
  await button("Ajouter").click();
  await textbox("Libellé").fill(" Clio ");
  // A power below zero is what the form must refuse further down, before the tool is called.
  await textbox("CV").fill("-1");
  // Both ways out of the half-filled form, its own button and another tab, must ask first and lose
  // nothing when the user stays.
  for (const way of [button("Retour"), page.getByRole("tab", { name: "Banques" })]) {
    await way.click();
    await expect.element(text("Ce que vous avez saisi sera perdu.")).toBeVisible();
    // The page has a Retour button too, and the one in the question comes last.
    await button("Retour").last().click();
    await expect.element(text("Ce que vous avez saisi sera perdu.")).not.toBeInTheDocument();
    await expect.element(page.getByRole("tab", { name: "Banques" })).not.toHaveFocus();
  }
  await button("Créer").click();
  await expect.element(text("La puissance fiscale doit être un nombre positif.")).toBeVisible();
  await textbox("CV").fill("6,5");
  // This refusal comes from the tool and not from the form. The form must stay filled, with the
  // spaces as typed, so that a second press is enough.
  refuseNext();
  await button("Créer").click();
  await expect.element(text("Base arrêtée")).toBeVisible();
  await expect.element(textbox("Libellé")).toHaveValue(" Clio ");
  await button("Créer").click();

  await button("Détail").click();
  // The switch is worked with the keyboard: focus, then the space bar.
  (page.getByRole("switch").first().element() as HTMLElement).focus();
  await userEvent.keyboard(" ");
  await textbox("CV").fill("12");
  await textbox("Libellé").fill("Zoé");
  // The company changes while the name is still being typed. The switch, the power and the name
  // must all be found at the bakery afterwards.
  await goOnIn(garage);
  await expect.element(text("Aucun véhicule déclaré.")).toBeVisible();

  await goOnIn(bakery);
  await expect.element(text("Automobile — 12 CV — Électrique (+20%)")).toBeVisible();
  await expect
    .poll(() => [...(books[bakery]?.values() ?? [])])
    .toEqual([
      {
        id: "new 0",
        label: "Zoé",
        vehicle_type: "auto",
        puissance_cv: 12,
        is_electric: true,
        is_active: true,
      },
    ]);
  await button("Détail").click();
  await button("Supprimer").click();
  // The first confirmation is refused and the question stays open, so the second one can delete
  // the vehicle.
  refuseNext();
  await confirm();
  await confirm();
  await expect.element(text("Aucun véhicule déclaré.")).toBeVisible();
});

test("a bank account takes only what can be one", async () => {
  const account = { id: "1", label: "Courant", bank_name: "Banque du Port", is_active: true };
  // Collects what was sent as the account's identity, so that the end of the test can show that no
  // invalid IBAN was among it.
  const identities: Fields[] = [];
  const { books, goOnIn, refuseNext } = await openCompanyTab("banks", {
    newBooks: () => new Records({ ...account, iban: null, bic: "BNPAFRPP", fec_account: null }),
    answer(of, _, { action, params }) {
      // Three shapes of call are taken apart at once: a new account has its fields at the top, a
      // patch has an id and a `patch`, and an identity has its own id beside the fields.
      const { bank_account_id, id, patch, ...fields } = (params ?? {}) as Fields;
      if (action === "CREATE") of.add(fields);
      if (action === "PATCH") of.change(id, patch as Fields);
      if (action === "SET_BANK_ACCOUNT_IDENTITY") {
        identities.push(fields);
        of.change(bank_account_id, fields);
      }
      return { rows: [...of.values()] };
    },
  });
  await button("Détail").click();
  // A click on the tab that is already open leads back from the account to the list, where Détail
  // is found again.
  await page.getByRole("tab", { name: "Banques" }).click();
  await button("Détail").click();
  await textbox("IBAN").fill("FR76");
  // Leaving the window is not leaving the field: a half-typed IBAN isn't judged until the user
  // tabs on.
  leaveWindow();
  expect(text("IBAN invalide.").query()).toBeNull();
  await userEvent.tab();
  await expect.element(text("IBAN invalide.")).toBeVisible();
  await expect.element(textbox("IBAN")).toHaveValue("FR76");
  // Also once another field was left.
  await userEvent.tab();
  await expect.element(textbox("IBAN")).toHaveValue("FR76");
  // An empty IBAN is allowed and takes the complaint away.
  await textbox("IBAN").fill("");
  await userEvent.tab();
  await expect.element(text("IBAN invalide.")).not.toBeInTheDocument();
  await textbox("IBAN").fill("FR7");
  await button("Retour").click();
  // Whoever leaves the account hears of it too.
  await expect.element(text("IBAN invalide.")).toBeVisible();
  await button("Détail").click();
  // Lower case and spaces are accepted. What is sent is "FR7630006000011234567890189", while the
  // list shows it in groups of four.
  await textbox("IBAN").fill("fr76 3000 6000 0112 3456 7890 189");
  // A blank BIC is sent as null and removes the stored one.
  await textbox("BIC").fill(" ");
  await textbox("Compte FEC").fill("5121");
  // A blank name isn't saved: the field goes back to "Courant" when it is left.
  await textbox("Libellé").fill(" ");
  await userEvent.tab();
  await expect.element(textbox("Libellé")).toHaveValue("Courant");
  await button("Supprimer").click();
  // A refused deletion leaves the account open with its button, and the edits made before it
  // stand.
  refuseNext();
  await confirm();
  await expect.element(text("Suppression impossible")).toBeVisible();
  await expect.element(button("Supprimer")).toBeVisible();

  await goOnIn(garage);
  await button("Ajouter").click();
  await textbox("Libellé").fill("Livret");
  // 411 is not taken as the account of a bank: the form is still there for the second try with
  // 5122.
  await textbox("Compte FEC").fill("411");
  await button("Créer").click();
  await textbox("Compte FEC").fill("5122");
  await button("Créer").click();
  await expect.element(text("— — FEC 5122")).toBeVisible();
  // Strict equality shows that a new account carries only the fields that were filled in. It is
  // "new 1" because the garage started with one account.
  expect(books[garage]?.get("new 1")).toEqual({
    id: "new 1",
    label: "Livret",
    fec_account: "5122",
  });

  await goOnIn(bakery);
  await expect
    .element(text("Banque du Port — FR76 3000 6000 0112 3456 7890 189 — FEC 5121"))
    .toBeVisible();
  await expect.poll(() => books[bakery]?.get("1")).toMatchObject({ ...account, bic: null });
  // Just two identity calls went out, one for the IBAN and one for the BIC. Neither "FR76" nor
  // "FR7" was sent.
  expect(identities).toEqual([{ iban: "FR7630006000011234567890189" }, { bic: null }]);
});

test("an account that is switched off says since when, or that no statement is missing", async () => {
  const account = {
    id: "1",
    label: "Courant",
    bank_name: null,
    iban: null,
    bic: null,
    fec_account: null,
  };
  const { books } = await openCompanyTab("banks", {
    newBooks: () => new Records({ ...account, is_active: true, off_since: null }),
    answer(of, _, { action, params }) {
      const { id, patch } = (params ?? {}) as Fields;
      if (action === "PATCH") {
        // `Object(patch)` makes the test work for a call without a patch too. The stub sets a day
        // when the account is switched off, but the patch is spread after it, so a day that is
        // sent wins.
        const isOff = Object(patch).is_active === false;
        of.change(id, { ...(isOff && { off_since: "2025-12-30" }), ...(patch as Fields) });
      }
      return { rows: [...of.values()] };
    },
  });
  await button("Détail").click();
  const since = textbox("Désactivé depuis le");
  await expect.element(since).not.toBeInTheDocument();
  (page.getByRole("switch").element() as HTMLElement).focus();
  await userEvent.keyboard(" ");
  await expect.element(since).toHaveValue("30/12/2025");
  // A typed day is stored as year, month, day, and an emptied field as null. In both cases the
  // account stays switched off.
  for (const [typed, off_since] of [
    ["01/07/2025", "2025-07-01"],
    ["", null],
  ] as const) {
    await since.fill(typed);
    await userEvent.tab();
    await expect.poll(() => books[bakery]?.get("1")).toMatchObject({ is_active: false, off_since });
  }
});

test("settings that open for a new account have its form in sight, and lists in all other tabs", async () => {
  await openCompanyTab("banks", {
    newBooks: () => ({}),
    answer: () => ({ rows: [], vehicles: [] }),
    isNew: true,
  });
  await expect.element(button("Créer")).toBeVisible();
  await expect.element(textbox("Libellé")).toHaveFocus();
  await page.getByRole("tab", { name: "Véhicules" }).click();
  await expect.element(text("Aucun véhicule déclaré.")).toBeVisible();
  // The form for a new account is offered only on opening: whoever comes back to the tab finds the
  // list.
  await page.getByRole("tab", { name: "Banques" }).click();
  await expect.element(text("Aucun compte bancaire enregistré.")).toBeVisible();
});

test("a new account that was being typed stands there when the window was loaded anew, and Escape asks first", async () => {
  // `items` is what an earlier window left stored. The second call hands it over to stand for a
  // window that was loaded anew.
  const open = (items = {}) =>
    openCompanyTab("banks", {
      newBooks: () => ({}),
      answer: () => ({ rows: [], vehicles: [] }),
      isNew: true,
      items,
    });
  const former = await open();
  await textbox("Libellé").fill("Compte courant");
  // What is typed may reach the store a little later, so the test waits for it before it closes
  // the window.
  await vi.waitFor(() => expect(JSON.stringify(former.items)).toContain("Compte courant"));
  // Copied before closing, so that nothing done on closing can change what the next window finds.
  const left = { ...former.items };
  former.close();

  await open(left);
  // Nothing was typed in this window, so the name can only come from the stored items.
  await expect.element(textbox("Libellé")).toHaveValue("Compte courant");
  await userEvent.keyboard("{Escape}");
  // Escape brings up a question instead of closing, and its Retour, the last on the page, leads
  // back to the untouched text.
  await button("Retour").last().click();
  await expect.element(textbox("Libellé")).toHaveValue("Compte courant");
});

/**
 * A closed year that the period tests copy or start from. Each one changes only the fields it
 * needs.
 */
const exercise = {
  id: "2025",
  type: "EXERCICE",
  label: "Exercice 2025",
  start_date: "2025-01-01",
  end_date: "2025-12-31",
  due_date: null,
  stage: "closed",
  managed_externally: false,
  is_undecided: false,
  blocking_count: 0,
  reopen_count: 0,
};

test("whoever comes for a closed day finds what closed it, and the list by Escape", async () => {
  const year = { ...exercise, stage: "open", id: "2026", label: "Exercice 2026" };
  const dates = { start_date: "2026-01-01", end_date: "2026-12-31" };
  await openCompanyTab("periods", {
    // The open year comes first, so the right heading shows that the period was found by its day
    // and not by its place in the list.
    newBooks: () => new Records({ ...year, ...dates }, exercise),
    answer: (of) => ({ rows: [...of.values()], contexts: [] }),
    day: "2025-12-31",
  });
  await expect.element(page.getByRole("heading", { name: "Exercice 2025" })).toBeVisible();
  await expect.element(button("Réouvrir")).toBeVisible();
  // Escape leaves the period for the list, where Initialiser stands, and doesn't close the
  // settings.
  await userEvent.keyboard("{Escape}");
  await expect.element(button("Initialiser")).toBeVisible();
});

test("periods are reopened, given away and added, one thing at a time", async () => {
  const { refuseNext, goOnIn } = await openCompanyTab("periods", {
    newBooks: () => new Records(exercise),
    answer(of, _, { action, params }) {
      // The two changes name their period by `period_id`, and `value` is used only for who manages
      // it.
      const { period_id, value } = (params ?? {}) as Fields;
      if (action === "REOPEN") of.change(period_id, { stage: "open", reopen_count: 1 });
      if (action === "SET_MANAGED_EXTERNALLY") of.change(period_id, { managed_externally: value });
      // Answers with the new id alone, not with the rows. The page must find the new period by
      // that id and open it.
      if (action === "INITIALIZE_PERIOD")
        return { period_id: of.add({ ...exercise, type: "TVA", label: "TVA 2025" }) };
      return { rows: [...of.values()], contexts: [] };
    },
  });
  await button("Détail").click();
  await button("Réouvrir").click();
  await textbox("Raison").fill(" Facture oubliée ");
  // After the refusal the reason is still there and Confirmer works again.
  refuseNext();
  await button("Confirmer").click();
  await expect.element(text("Réouverture impossible")).toBeVisible();
  await expect.element(button("Confirmer")).toBeEnabled();
  // With a reason typed, Escape asks before it closes. Going back finds the text unchanged, spaces
  // included.
  await userEvent.keyboard("{Escape}");
  const question = page.getByRole("dialog", { name: "Fermer sans enregistrer ?" });
  await question.getByRole("button", { name: "Retour" }).click();
  await expect.element(textbox("Raison")).toHaveValue(" Facture oubliée ");
  await button("Confirmer").click();
  await expect.element(button("Clôturer")).toBeDisabled();
  await choose("Gestion", "Géré ailleurs");
  await expect.element(text("Période gérée ailleurs")).toBeVisible();

  await goOnIn(garage);
  // The garage started from the same fixture and must still show it closed and managed here.
  await expect.element(text("01/01/2025 → 31/12/2025 · Clôturée, gérée par Tolvo")).toBeVisible();
  await goOnIn(bakery);
  await expect
    .element(text("01/01/2025 → 31/12/2025 · Écartée du workflow, gérée ailleurs · 1 réouverture"))
    .toBeVisible();
  // The first press opens the form from the list, the second sends it.
  await button("Initialiser").click();
  await button("Initialiser").click();
  await expect.element(page.getByRole("heading", { name: "TVA 2025" })).toBeVisible();
  await expect.element(select("Gestion")).toBeDisabled();
});
