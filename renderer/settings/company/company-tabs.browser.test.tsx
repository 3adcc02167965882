/*
 * Drives the settings tabs of two companies in a browser and checks the screen against what
 * reached each company's books. Each test opens a tab through openCompanyTab with starting books
 * and an answer function that plays the program's tools: it changes the books when something is
 * saved and reads them back when the tab asks. Tests act by accessible names, then wait with
 * expect.element or expect.poll, since saves and redraws come later than the key or click. Some
 * alter the books by hand, to play a change that the answer function doesn't work out.
 */
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { Fields } from "../../foundation/values";
import { announce } from "../../foundation/window-events";
import { bakery, garage, openCompanyTab } from "../testing/two-companies";

const textbox = (name: string) => page.getByRole("textbox", { name, exact: true });
/**
 * Matches part of a name, so a select's button is found by its title even if its name holds more.
 * Several buttons may match, hence first() and last() further down.
 */
const button = (name: string) => page.getByRole("button", { name });
const text = (shown: string) => page.getByText(shown, { exact: true });

async function choose(select: string, option: string) {
  await button(select).click();
  await page.getByRole("option", { name: option }).click();
}

/**
 * The fiscal rows go into the books as they are, without a copy. A save puts a new array in their
 * place, while a test that calls Object.assign on a row changes it where it lies.
 */
const openCompany = (fiscal: readonly Fields[]) =>
  openCompanyTab("company", {
    newBooks: () => ({
      company: {
        name: "Atelier",
        address_street: "1 rue du Port",
        dirigeant: "Ana",
        capital: 10000,
        creation_date: "2020-01-15",
      } as Fields,
      fiscal,
    }),
    answer(of, tool, args) {
      // The tool's arguments and the columns differ in two names, so these are renamed before
      // anything is stored.
      const { sql, adresse: address_street, forme_juridique: legal_form, ...others } = args;
      const { name, dirigeant, capital } = others;
      const told = Object.entries({ name, address_street, dirigeant, legal_form, capital });
      if (tool === "init_company") {
        // A save may carry a few fields only. Spread over the company, an undefined value would
        // wipe the stored one.
        const given = told.filter(([, value]) => value !== undefined);
        of.company = { ...of.company, ...Object.fromEntries(given) };
      }
      // The null stands before the arguments, so a call that carries tva_depuis still sets it and
      // one without it clears it. With no row yet, spreading undefined adds nothing and the first
      // save makes the row.
      if (tool === "init_fiscal_config") {
        // The day of the last turn is forgotten with each.
        of.fiscal = [{ ...of.fiscal[0], tva_depuis: null, ...args }];
        return { exercises: [] };
      }
      // A call without sql is matched as the text "undefined", fits neither pattern and gets no
      // rows; init_company ends that way too.
      if (/FROM company LIMIT/.test(String(sql))) return { rows: [of.company] };
      return { rows: /^SELECT regime/.test(String(sql)) ? of.fiscal : [] };
    },
  });

test("who two companies are stays in its place, whatever answers come", async () => {
  const { books, refuseNext, goOnIn } = await openCompany([
    { regime_imposition: "IS", regime_tva: "MENSUEL", closing_month: 12 },
  ]);
  // The field isn't left before the company changes, so the switch itself has to bring the address
  // into the books of the company it was typed for.
  await textbox("Adresse").fill("14 place du Marché");
  await goOnIn(garage);
  await expect.element(textbox("Adresse")).toHaveValue("1 rue du Port");
  await choose("Régime TVA", "Franchise en base");
  await expect.element(text("Enregistré")).toBeVisible();
  // The refused name has to wait in the garage's field, unsaved, while the bakery goes on showing
  // its own manager.
  refuseNext();
  await textbox("Dirigeant").fill("Karim Benali");

  await goOnIn(bakery);
  await expect.element(textbox("Adresse")).toHaveValue("14 place du Marché");
  await expect.element(textbox("Dirigeant")).toHaveValue("Ana");
  // A blank company name isn't taken: leaving the field brings the stored one back.
  await textbox("Raison sociale").fill(" ");
  await userEvent.tab();
  await expect.element(textbox("Raison sociale")).toHaveValue("Atelier");

  await goOnIn(garage);
  await expect.element(textbox("Dirigeant")).toHaveValue("Karim Benali");
  await expect.element(button("Régime TVA")).toHaveTextContent("Franchise en base");
  await button("Réessayer").click();
  await expect.poll(() => books[garage]?.company.dirigeant).toBe("Karim Benali");
  // The starting row has no assujetti_tva, so it must have come with the choice of the franchise,
  // while the closing month is kept from the row before.
  expect(books[garage]?.fiscal).toMatchObject([{ assujetti_tva: false, closing_month: 12 }]);
  // Compared whole, so that anything of the garage's that slipped into the bakery would show.
  expect(books[bakery]?.company).toEqual({
    name: "Atelier",
    address_street: "14 place du Marché",
    dirigeant: "Ana",
    capital: 10000,
    creation_date: "2020-01-15",
  });
});

test("Escape takes back what is typed before it closes the settings", async () => {
  const { books } = await openCompany([{ regime_imposition: "IS" }]);
  const settings = page.getByRole("dialog");
  for (const [field, typed, saved] of [
    ["Adresse", "rue", "1 rue du Port"],
    ["Capital", "123", "10\u202f000"],
    ["Capital", "-5", "10\u202f000"],
  ] as const) {
    await textbox(field).click();
    // Control is held for the "a" alone, which selects the old text so that what is typed replaces
    // it.
    await userEvent.keyboard(`{Control>}a{/Control}${typed}`);
    await expect.element(textbox(field)).toHaveValue(typed);
    // This Escape may only restore the field. If it closed the dialog, the next round would find
    // no textbox.
    await userEvent.keyboard("{Escape}");
    await expect.element(textbox(field)).toHaveValue(saved);
    await expect.element(textbox(field)).toBeValid();
  }
  await textbox("Dirigeant").fill("Zoé");
  await userEvent.tab();
  // Once the name is in the books nothing typed is left to take back, so the next Escape closes
  // the settings.
  await expect.poll(() => books[bakery]?.company.dirigeant).toBe("Zoé");
  await userEvent.keyboard("{Escape}");
  await expect.element(settings).not.toBeInTheDocument();
  expect(books[bakery]?.company).toMatchObject({ address_street: "1 rue du Port", capital: 10000 });
});

test("an amount that can’t be one says why, and isn’t called saved", async () => {
  await openCompany([{ regime_imposition: "IS" }]);
  await textbox("Dirigeant").fill("Zoé");
  await textbox("Capital").click();
  await expect.element(text("Enregistré")).toBeVisible();
  await userEvent.keyboard("{Control>}a{/Control}-5");
  // Read once, without waiting: the note of the former save has to be gone as soon as the wrong
  // amount stands there. An expect.element would allow it to linger.
  expect(text("Enregistré").query()).toBeNull();
  await expect.element(text("Montant positif attendu")).toBeVisible();
  await userEvent.tab();
  await expect.element(textbox("Capital")).toHaveValue("10\u202f000");
  await expect.element(text("Montant positif attendu")).not.toBeInTheDocument();
});

test("a founding date that is emptied comes back, and isn’t called saved", async () => {
  await openCompany([{ regime_imposition: "IS" }]);
  await textbox("Date de création").click();
  await userEvent.keyboard("{Control>}a{/Control}{Backspace}");
  await userEvent.tab();
  // The stored 2020-01-15, shown day first.
  await expect.element(textbox("Date de création")).toHaveValue("15/01/2020");
  expect(text("Enregistré").query()).toBeNull();
});

test("a figure that was saved as it was typed stays, and Escape goes on from there", async () => {
  const rule = { key: "own", title: "Repas", source: "user", enabled: true, default_rate: 20 };
  const { books } = await openCompanyTab("qualification", {
    newBooks: (): { rule: Fields } => ({ rule }),
    // A save replaces the whole rule here, and each call is answered with the rule as it now
    // stands.
    answer(of, _, { action, params }) {
      if (action === "UPSERT_RULE") of.rule = params as Fields;
      return { rules: [of.rule], fields: [] };
    },
  });
  await button("Détail").click();
  // At once: a busy machine may save half a figure.
  await textbox("Taux").fill("35");
  // Escape counts as going back only after the save, so the test waits for 35 in the books; it
  // must then lead to the list without bringing back 20.
  await expect.poll(() => books[bakery]?.rule.default_rate).toBe(35);
  await userEvent.keyboard("{Escape}");
  await expect.element(button("Nouvelle règle")).toBeVisible();
  expect(books[bakery]?.rule.default_rate).toBe(35);
});

test("whoever put a wrong legal form right is back in the settings", async () => {
  const { books } = await openCompany([{ regime_imposition: "IS" }]);
  await choose("Forme juridique", "SARL");
  // The second choice has to meet a legal form that is already stored, or there would be nothing
  // to put right.
  await expect.poll(() => books[bakery]?.company.legal_form).toBe("SARL");
  await choose("Forme juridique", "Entrepreneur individuel");
  await button("Non, corriger l’erreur").click();
  await expect.element(button("Forme juridique")).toHaveTextContent("Entrepreneur individuel");
  await expect.poll(() => books[bakery]?.company.legal_form).toBe("Entrepreneur individuel");
});

// The row starts with 2025-07-01 and has no start of an exercise to offer instead. The franchise
// is saved without a day, which clears the old one; the choice of "Réel normal" after it must not
// send 2025-07-01 again.
test("the day of a former turn isn’t told again with the choices that end it", async () => {
  const { books } = await openCompany([
    { regime_imposition: "IS", regime_tva: "MENSUEL", tva_depuis: "2025-07-01", closing_month: 12 },
  ]);
  await choose("Régime TVA", "Franchise en base");
  await choose("Régime fiscal", "Réel normal");
  await expect.poll(() => books[bakery]?.fiscal[0]?.regime_fiscal).toBe("RN");
  expect(books[bakery]?.fiscal[0]?.tva_depuis).toBeNull();

  // Half a date, left with the cursor behind it. The year follows after the books have changed.
  await textbox("Franchise depuis le").fill("01/01/");
  // What the books say meanwhile takes the field from nobody who types in it.
  Object.assign(books[bakery]?.fiscal[0] ?? {}, { closing_month: 6 });
  announce("tolvo-db-changed", {});
  // Seeing the new month proves that the form was redrawn before typing goes on. Had the redraw
  // replaced the field, "2027" would be lost.
  await expect.element(button("Mois de clôture")).toHaveTextContent("Juin");
  await userEvent.keyboard("2027{Tab}");
  await expect.poll(() => books[bakery]?.fiscal[0]?.tva_depuis).toBe("2027-01-01");
});

// Leaving the franchise takes the day it ended, 2026-05-20, before the first day of the exercise.
// Going back into it takes 2026-01-01, as the end of a franchise says nothing about the start of a
// new one.
test("VAT after an outgrown franchise begins on its day, and a chosen franchise with the exercise", async () => {
  const { books } = await openCompany([
    {
      regime_imposition: "IR",
      regime_tva: "FRANCHISE",
      exercice_depuis: "2026-01-01",
      fin_franchise: "2026-05-20",
    },
  ]);
  await choose("Régime TVA", "Mensuelle");
  await expect.element(textbox("TVA depuis le")).toHaveValue("20/05/2026");
  await expect.poll(() => books[bakery]?.fiscal[0]?.tva_depuis).toBe("2026-05-20");
  await choose("Régime TVA", "Franchise en base");
  await expect.poll(() => books[bakery]?.fiscal[0]?.tva_depuis).toBe("2026-01-01");
});

test("a rhythm of returns that replaced another one asks since when", async () => {
  const { books } = await openCompany([
    { regime_imposition: "IS", regime_tva: "TRIMESTRIEL", regime_tva_avant: "MENSUEL" },
  ]);
  await expect.element(text("Mensuelle jusque-là. Vide si c'était une erreur.")).toBeVisible();
  // The next choice replaces another one.
  Object.assign(books[bakery]?.fiscal[0] ?? {}, { regime_tva_avant: "TRIMESTRIEL" });
  // The answer function doesn't work out what a choice replaces, so the row was told beforehand;
  // the save then brings it to the form.
  await choose("Régime TVA", "Mensuelle");
  await expect.element(text("Trimestrielle jusque-là. Vide si c'était une erreur.")).toBeVisible();
  // The label is matched exactly, so its no-break spaces before the colon and the question mark
  // have to be written here too.
  await textbox("Régime TVA\u00a0: depuis quand\u00a0?").fill("01/07/2026");
  await userEvent.tab();
  await expect.poll(() => books[bakery]?.fiscal[0]?.regime_tva_depuis).toBe("2026-07-01");
});

test("the simplified regime is chosen from this exercise on, and asks whether it held until its end", async () => {
  const { books } = await openCompany([
    {
      regime_imposition: "IS",
      regime_tva: "TRIMESTRIEL",
      regime_tva_avant: "MENSUEL",
      regime_tva_depuis: "2027-01-01",
      exercice_depuis: "2027-01-01",
      fin_tva_simplifiee: "2027-01-01",
      closing_month: 12,
    },
  ]);
  // Waits for the first rows to be shown before they are changed underneath.
  await expect.element(button("Régime TVA")).toHaveTextContent("Trimestrielle");
  // What the books would say after the choice: the simplified regime was replaced, and no day is
  // known.
  const ended = { regime_tva_avant: "SIMPLIFIE", regime_tva_depuis: null };
  Object.assign(books[bakery]?.fiscal[0] ?? {}, ended);
  await choose("Régime TVA", "Simplifiée");
  // The row held null just before, so this day can only have come with the choice, which adds the
  // first day of the exercise for "Simplifiée".
  await expect.poll(() => books[bakery]?.fiscal[0]?.regime_tva_depuis).toBe("2027-01-01");

  // Back to quarterly returns without a day. The exercise begins on 2027-01-01, the very day the
  // simplified regime ends, and closes in December, so the form counts that regime as over and
  // asks for the day. A choice in another row brings the changed row to the screen.
  Object.assign(books[bakery]?.fiscal[0] ?? {}, { ...ended, regime_tva: "TRIMESTRIEL" });
  await choose("Régime fiscal", "Réel normal");
  await expect.element(page.getByText(/Si vous l'aviez jusque-là, indiquez le 01/)).toBeVisible();
});

test("a company without a tax regime gets one when its user says so", async () => {
  const { books } = await openCompany([]);
  await choose("Mois de clôture", "Juin");
  // A choice made before there is a tax regime stays in the form; "Initialiser" writes it, and
  // June arrives as month 6.
  expect(books[bakery]?.fiscal).toEqual([]);
  await button("Initialiser").click();
  await expect.element(text("Paramètres fiscaux non configurés.")).not.toBeInTheDocument();
  await choose("Régime fiscal", "Réel normal");
  await expect
    .poll(() => books[bakery]?.fiscal)
    .toMatchObject([{ siren: bakery, closing_month: 6, regime_fiscal: "RN" }]);
});

test("rules are made and changed for one company, and a refused choice goes back", async () => {
  const hotel: Fields = { key: "hotel", title: "Hébergement", source: "factory", enabled: true };
  const amount = { field: "montants.ttc", label: "Montant TTC", type: "number", ops: ["gt"] };
  const toManager = { field: "to_manager", label: "Dirigeant", type: "boolean", ops: ["eq"] };
  const { books, refuseNext, goOnIn } = await openCompanyTab("qualification", {
    // Both companies may start from the same rule object, because a change stores a new object
    // under the key and leaves this one as it was.
    newBooks: () => new Map<unknown, Fields>([["hotel", hotel]]),
    answer(rules, _, { action, params }) {
      const change = (params ?? {}) as Fields;
      // Merged into the rule already stored, so a call that carries only some fields keeps the
      // title and the rest.
      if (/UPSERT|TOGGLE/.test(String(action))) {
        rules.set(change.key, { ...rules.get(change.key), ...change });
      }
      return {
        rules: [...rules.values()],
        fields: [amount, toManager].map((field) => ({ ...field, values: [] })),
      };
    },
  });
  await button("Nouvelle règle").click();
  await textbox("Titre").fill("Repas d’affaires");
  // Going to another mode and back has to leave a usable rate, here 20, and no empty field.
  await choose("Mode", "Tranche €");
  await choose("Mode", "Taux %");
  await expect.element(textbox("Taux")).toHaveValue("20");
  await button("Ajouter une condition").click();
  await textbox("Valeur").fill("150,5");
  await button("Créer").click();

  // The new rule is the first on the screen, though the map holds it after the factory rule.
  await button("Détail").first().click();
  // "7," is saved while a decimal is still to come. If the save rewrote the field as 7, the next
  // key would make it 75.
  await textbox("Taux").fill("7,");
  await expect.element(text("Enregistré")).toBeVisible();
  await userEvent.keyboard("5");
  await expect.element(textbox("Taux")).toHaveValue("7,5");
  // Without its last condition it would take each purchase at once.
  await expect.element(button("Supprimer la condition")).toBeDisabled();
  await button("Ajouter une condition").click();
  // Two conditions now have such a button; the last belongs to the one just added, so the amount
  // of 150,5 stays.
  await button("Supprimer la condition").last().click();
  await expect.element(button("Supprimer la condition")).toBeDisabled();
  // Again left without leaving the field: the description must reach the bakery's rule although
  // the garage is shown next.
  await textbox("Description").fill("Avec des clients");
  await goOnIn(garage);
  // The key is made from the title, "Repas d’affaires", and is what the rule is stored under.
  const own = () => books[bakery]?.get("repas_d_affaires");
  await expect.poll(() => own()?.description).toBe("Avec des clients");
  await expect.element(text("Repas d’affaires")).not.toBeInTheDocument();

  refuseNext();
  await choose("État de la règle Hébergement", "Désactivée");
  await expect.element(text("Base arrêtée")).toBeVisible();
  // A refused choice falls back to what is stored, unlike a refused text, which stays in its field
  // to be sent again.
  await expect.element(button("État de la règle Hébergement")).toHaveTextContent("Activée");

  await goOnIn(bakery);
  await expect.element(text("7,5% · TVA déductible · 1 condition")).toBeVisible();
  expect(own()).toMatchObject({
    title: "Repas d’affaires",
    default_rate: 7.5,
    conditions: [{ field: "montants.ttc", op: "gt", value: 150.5 }],
  });
  // The refused change left no trace here, and the bakery's rule never came over.
  expect([...(books[garage]?.values() ?? [])]).toEqual([hotel]);
});

/**
 * Opens the company tab with a till and a card reader. The books keep what is told of the till's
 * invoices, and each patch received in the order it came.
 */
const saidOfTill = (more: { items?: Record<string, string>; section?: string } = {}) =>
  openCompanyTab("company", {
    ...more,
    newBooks: (): { told: readonly Fields[]; given: unknown[] } => ({
      told: [{ about: "invoices", answer: "none" }],
      given: [],
    }),
    answer(of, _, { sql, params }) {
      // Object() turns missing params into an empty object, so a call without them can be taken
      // apart as well.
      const { patch } = Object(params);
      if (patch) {
        of.given.push(patch);
        const { before, ...answer } = Object(patch.answer);
        // Three ways to change the history: with "before" it becomes that answer undated and then
        // the new one; a day alone adds the answer at the end; neither makes it the sole answer,
        // true from the start.
        if (before) of.told = [{ about: "invoices", answer: before }, answer];
        else if (patch.answer) of.told = answer.since ? [...of.told, answer] : [answer];
      }
      if (/FROM sales_source/.test(String(sql))) {
        const till = { id: "src_1", kind: "till", name: "Bar", paper: { id: "d1", name: "Z 12" } };
        const reader = { ...till, id: "src_2", kind: "cards", name: "Lecteur" };
        // The reader's takings are already in the till, which is named by its id src_1; the row
        // then says "Déjà dans" with the till's name.
        const held = [{ about: till.id, answer: "same" }];
        return {
          rows: [
            { ...till, answers: of.told },
            { ...reader, answers: held },
          ],
        };
      }
      return { rows: /FROM company LIMIT/.test(String(sql)) ? [{ name: "Atelier" }] : [] };
    },
  });

test("what a till counts too is changed once it is said since when, with what held before", async () => {
  const { books } = await saidOfTill();
  const given = () => books[bakery]?.given;
  await expect.element(page.getByText(/Déjà dans «.Bar.»/)).toBeVisible();
  await button("Détail").first().click();
  await choose("Vos factures", "Toutes");
  await button("Depuis toujours").click();
  await expect.poll(given).toEqual([{ answer: { about: "invoices", answer: "all" } }]);
  await expect.element(button("Depuis toujours")).not.toBeInTheDocument();

  // The answer was right, but not from the start.
  await button("Changer la date").click();
  await textbox("Depuis quand\u00a0?").fill("01/05/2026");
  await userEvent.tab();
  // The history says "all" from the start, so "all" since May changes nothing until another answer
  // is given for the time before.
  await expect.element(button("Enregistrer")).toBeDisabled();
  await choose("Avant cette date", "Aucune");
  await button("Enregistrer").click();
  await expect.element(page.getByText("Depuis le 01/05/2026. Avant\u00a0: aucune.")).toBeVisible();
  const answer = { about: "invoices", answer: "all", since: "2026-05-01", before: "none" };
  // No wait is needed, as the screen already shows the saved history.
  expect(given()?.[1]).toEqual({ answer });

  await button("Changer la date").click();
  await button("Depuis toujours").click();
  // Neither a day nor a former answer is sent, so the dated history gives way to a single answer.
  await expect.poll(() => given()?.[2]).toEqual({ answer: { about: "invoices", answer: "all" } });
});

test("whoever comes for his till stands at it", async () => {
  await saidOfTill({ section: "Caisse et encaissements" });
  await expect.element(button("Détail").first()).toHaveFocus();
  await expect.element(button("Détail").first()).toBeInViewport();
});

test("an answer that isn’t dated yet stands there again when the window was loaded anew", async () => {
  const former = await saidOfTill();
  await button("Détail").first().click();
  await choose("Vos factures", "Toutes");
  await textbox("Depuis quand\u00a0?").fill("01/05/2026");
  // What is typed is kept in the window's items a little later than the key, with the day in its
  // stored form.
  await expect.poll(() => JSON.stringify(former.items)).toContain("2026-05-01");
  // Copied before the window closes, so that closing can't alter what the next one starts with.
  // That one gets new books as well, so "Toutes" can come from these items alone.
  const left = { ...former.items };
  former.close();

  await saidOfTill({ items: left });
  await button("Détail").first().click();
  await expect.element(textbox("Depuis quand\u00a0?")).toHaveValue("01/05/2026");
  await expect.element(button("Vos factures")).toHaveTextContent("Toutes");
});

test("an answer that isn’t dated yet is lost to no Escape, no click beside and no other tab", async () => {
  const { books } = await saidOfTill();
  await button("Détail").first().click();
  await choose("Vos factures", "Toutes");
  const beside = document.querySelector("[data-component=dialog-overlay]") as Element;
  // A corner, because a click lands in the middle by default, where the dialog would be in the
  // way.
  await userEvent.click(beside, { position: { x: 5, y: 5 } });
  await expect.element(button("Depuis toujours")).toBeVisible();
  // Both ways out ask first, and "Retour" has to leave the answer as it was, or the second round
  // would have nothing to ask about.
  for (const leave of [
    () => userEvent.keyboard("{Escape}"),
    () => page.getByRole("tab", { name: "Banques" }).click(),
  ]) {
    await leave();
    const question = page.getByRole("dialog", { name: "Fermer sans enregistrer ?" });
    await question.getByRole("button", { name: "Retour" }).click();
    await expect.element(button("Vos factures")).toHaveTextContent("Toutes");
  }
  // With the answer dropped, Escape leads back to the list without a question, and nothing was
  // ever sent.
  await button("Annuler").click();
  await userEvent.keyboard("{Escape}");
  await expect.element(button("Détail").first()).toHaveFocus();
  expect(books[bakery]?.given).toEqual([]);
});
