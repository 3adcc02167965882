/*
 * Plays the add-company wizard in a real browser, with the platform's functions replaced by the
 * tests. The four tests cover leaving while the books are made, focus and entries on the way back
 * and forth, periods that arrive late, and an entry resumed after its window closed. Promises that
 * a test resolves itself hold back the database or the server, so that the user's step surely
 * falls in between.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { tolvoGlobal } from "../../foundation/platform/local-server";
import { listen } from "../../foundation/window-events";
import { openSettings } from "../testing/open-settings";
import DialogAddCompany from "./dialog";

// Columns: what is expected, whether the database is ready again once the server has started,
// whether the former SIREN is told late, and the steps that follow "started".
test.each([
  ["gets the former books back after it", false, false, ["back to 552100554", "listed"]],
  ["gets them back also from its first moment", false, true, ["back to 552100554", "listed"]],
  ["keeps the books opened since", true, false, ["listed"]],
])("whoever leaves while a company is made %s, and finds both", async (_, other, soon, last) => {
  const steps: string[] = [];
  let dbReady = true;
  let start = () => {};
  const database = new Promise<void>((resolve) => {
    start = resolve;
  });
  // The list of companies must be announced anew even though the making fails, since the company
  // is already registered.
  onTestFinished(listen("companies-changed", () => steps.push("listed")));
  await openSettings(() => <DialogAddCompany onCreated={() => steps.push("opened")} />, {
    host: document.body.appendChild(document.createElement("div")),
    platform: {
      dbReady: () => dbReady,
      async getLastSessionSiren() {
        // Held back like this, the former SIREN becomes known after the dialog has gone.
        if (soon) await database;
        return "552100554";
      },
      createCompany: async (siren, name) => {
        steps.push("registered");
        return { siren, name, workdir: `/books/${siren}`, pieces_folder: null, created_at: "" };
      },
      startPostgresServer: async () => {
        // From here the former books are out of reach, until the test calls start and the row's
        // value for other decides.
        dbReady = false;
        await database;
        dbReady = other;
        steps.push("started");
        return "postgresql://";
      },
      setMcpDatabase: async () => {
        // Fails after the server has started, so the making can't end well and "opened" must not
        // turn up among the steps.
        throw new Error("Base arrêtée");
      },
      bootDatabase: async (siren) => {
        steps.push(`back to ${siren}`);
      },
    },
  });
  const next = page.getByRole("button", { name: "Suivant" });
  await page.getByRole("button", { name: "Continuer sans préremplissage" }).click();
  await page.getByRole("textbox", { name: "SIREN" }).fill("443 061 841");
  await page.getByRole("textbox", { name: "Raison sociale" }).fill("Garage du Pont");
  await next.click();
  // The first click sends the company's details, this one the taxes, which starts the making.
  await next.click();
  // Waits until the making is under way; Escape pressed earlier would test an ordinary closing.
  await expect.element(page.getByRole("button", { name: "Création..." })).toBeVisible();
  await userEvent.keyboard("{Escape}");
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
  start();
  // Polled, because these steps go on after the dialog has left the page. The whole list is
  // compared, so an extra or misplaced step fails too.
  await expect.poll(() => steps).toEqual(["registered", "started", ...last]);
});

test("keyboard and entries keep their place through the steps, also after a click beside the dialog and a refusal", async () => {
  await openSettings(() => <DialogAddCompany onCreated={() => {}} />, {
    host: document.body.appendChild(document.createElement("div")),
    platform: {
      getLastSessionSiren: async () => null,
      createCompany: async () => {
        throw new Error("Cette société existe déjà.");
      },
    },
  });
  const button = (name: string) => page.getByRole("button", { name });
  await button("Continuer sans préremplissage").click();
  await button("Retour").click();
  // Going back puts the keyboard in the search field, which the typing of "Ga" below relies on.
  await expect.element(page.getByPlaceholder("SIREN ou nom d'entreprise...")).toHaveFocus();
  await button("Continuer sans préremplissage").click();
  // A step too far back loses nothing; another company gets nothing of what was typed for this one.
  const town = page.getByRole("textbox", { name: "Ville du greffe" });
  await town.fill("Rennes");
  await button("Retour").click();
  await button("Continuer sans préremplissage").click();
  await expect.element(town).toHaveValue("Rennes");
  await button("Retour").click();
  // A text in the search means another company: beginByHand then starts from a blank identity
  // instead of returning to the entered one.
  await userEvent.keyboard("Ga");
  await button("Continuer sans préremplissage").click();
  await expect.element(town).toHaveValue("");
  // Typed without a click, so the SIREN field must have the focus as soon as the step opens.
  await userEvent.keyboard("443061841{Tab}Garage du Pont");
  // A corner of the overlay, beside the dialog. That closes the dialog at the search step alone,
  // so here it must stay open with its entries.
  await userEvent.click(document.querySelector("[data-component=dialog-overlay]") as Element, {
    position: { x: 4, y: 4 },
  });
  const created = page.getByRole("textbox", { name: "Date de création" });
  await created.fill("3 brumaire 2026");
  await userEvent.keyboard("{Enter}{Enter}");
  await expect.element(page.getByRole("alert")).toHaveTextContent("Date de création illisible");
  // The refusal leads back to the field at fault.
  await expect.element(created).toHaveFocus();
  await created.fill("3 nov. 2025");
  await userEvent.keyboard("{Enter}");
  await button("Suivant").click();
  await expect.element(page.getByText("Mois de clôture")).toBeVisible();
  // No legal form has been chosen yet, and the usual taxes then begin with IS.
  await expect.element(button("Régime d'imposition")).toHaveTextContent("(IS)");
  await button("Régime TVA").click();
  await page.getByRole("option", { name: "Trimestrielle" }).click();
  await button("Retour").click();
  await button("Forme juridique").click();
  await page.getByRole("option", { name: "Entrepreneur individuel" }).click();
  await button("Suivant").click();
  // Another form is taxed otherwise, but what was chosen stays.
  await expect.element(button("Régime d'imposition")).toHaveTextContent("(IR)");
  await expect.element(button("Régime TVA")).toHaveTextContent("Trimestrielle");
  await button("Suivant").click();
  await expect.element(page.getByRole("alert")).toHaveTextContent("Cette société existe déjà.");
  // The button was disabled during the making, so the focus has to be given back to it.
  await expect.element(button("Suivant")).toHaveFocus();
});

test("periods that come late leave the focus on the button that ends the wizard, and quick choices all count", async () => {
  const created = vi.fn();
  // A promise that the test ends from outside. The returned end looks up the inner one when
  // called, by which time the promise has put its resolve there.
  const waits = () => {
    let end = () => {};
    return { over: new Promise<void>((resolve) => (end = resolve)), end: () => end() };
  };
  // The first holds back the list of periods, the second the answers to changes of a period.
  const [reading, change] = [waits(), waits()];
  const kept: unknown[] = [];
  const rows = [2025, 2026].map((year) => ({
    id: `p${year}`,
    type: "EXERCICE",
    stage: "open",
    managed_externally: false,
    is_undecided: false,
    label: `Exercice ${year}`,
    start_date: `${year}-01-01`,
    end_date: `${year}-12-31`,
  }));
  const others = window.fetch;
  vi.spyOn(window, "fetch").mockImplementation(async (address, init) => {
    // Requests other than tool calls still go to the real fetch.
    if (!String(address).endsWith("/database/mcp-call")) return others(address, init);
    const { tool, args } = JSON.parse(String(init?.body));
    // Noted on arrival, before the wait below, so kept shows what was sent and not what was
    // answered.
    if (tool === "period_action") kept.push(args.params.period_id);
    if (tool === "query") await reading.over;
    if (tool === "period_action") await change.over;
    // One answer serves all tools: the status satisfies the two init calls, the rows the query.
    return Response.json({ status: "OK", rows });
  });
  onTestFinished(() => {
    vi.restoreAllMocks();
  });
  tolvoGlobal().serverUrl = location.origin;
  await openSettings(() => <DialogAddCompany onCreated={created} />, {
    host: document.body.appendChild(document.createElement("div")),
    platform: {
      getLastSessionSiren: async () => null,
      createCompany: async (siren, name) => ({
        siren,
        name,
        workdir: "/books",
        pieces_folder: null,
        created_at: "",
      }),
      startPostgresServer: async () => "postgresql://",
      setMcpDatabase: async () => {},
      getCompanyWorkingDir: async () => "/books",
    },
  });
  await page.getByRole("button", { name: "Continuer sans préremplissage" }).click();
  await userEvent.keyboard("443061841{Tab}Garage du Pont{Enter}");
  await page.getByRole("button", { name: "Suivant" }).click();
  // The books are made but the periods are still held back, so the button has the focus before the
  // list is there.
  await expect.element(page.getByRole("button", { name: "Terminer" })).toHaveFocus();
  reading.end();
  await expect.element(page.getByText("Exercices")).toBeVisible();
  // Pressed without a click: had the arriving list taken the focus, the wizard wouldn't end here.
  await userEvent.keyboard("{Enter}");
  expect(created).toHaveBeenCalledWith("443061841");

  // onCreated is a mock that closes nothing, so the periods can still be changed. Both choices are
  // made while the answer to the first is held back.
  for (const year of [2025, 2026]) {
    await page.getByRole("button", { name: new RegExp(`^Exercice.*${year}`) }).click();
    await page.getByRole("option", { name: "Géré ailleurs" }).last().click();
  }
  change.end();
  // Each choice is sent once, in the order made; a second one dropped during the wait would be
  // missing here.
  await expect.poll(() => kept).toEqual(["p2025", "p2026"]);
});

test("a company that was being entered when its window ended goes on at its step", async () => {
  const open = (items: Record<string, string> = {}) =>
    openSettings(() => <DialogAddCompany onCreated={() => {}} />, {
      host: document.body.appendChild(document.createElement("div")),
      items,
    });
  const former = await open();
  await page.getByRole("button", { name: "Continuer sans préremplissage" }).click();
  await page.getByRole("textbox", { name: "Raison sociale" }).fill("Garage du Pont");
  // Saving may lag behind typing, so the test waits until the name is in the stored items.
  await vi.waitFor(() => expect(JSON.stringify(former.items)).toContain("Garage du Pont"));
  // A copy taken before closing, so that it holds what a window that simply ended would leave.
  const left = { ...former.items };
  former.close();
  await open(left);
  // No button is clicked on the way: this field belongs to the company step, so finding it shows
  // that the search was skipped.
  const name = page.getByRole("textbox", { name: "Raison sociale" });
  await expect.element(name).toHaveValue("Garage du Pont");
});
