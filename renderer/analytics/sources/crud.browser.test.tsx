/*
 * Drives the forms of a view in a real browser, from the button that opens them to the call that
 * the tool receives. The shared setup offers one invoice and one known customer, and hands out the
 * very object its queries answer from, so a test can play a change made elsewhere by writing to
 * it. Tests about drafts open a second view with the items that a former one left behind. The
 * expectations rest on visible French labels, on the focus and on the calls kept in order.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { pause } from "../../foundation/pause";
import type { Fields } from "../../foundation/values";
import { show } from "../../kit/testing";
import { Toast } from "../../kit/toast/toast";
import { openView } from "../mdx/testing/open-view";

/**
 * Limited to the dialog, so that nothing labelled alike on the page behind it can match.
 */
const textbox = (name: string) => page.getByRole("dialog").getByLabelText(name);
const button = (name: string) => page.getByRole("button", { name, exact: true });
/**
 * Several tests replace pieces of this text, such as "action: ik_action", "  fields:" and the end
 * of the header, so these must stay as they are spelt or the replacements do nothing.
 */
const view = `---
title: Factures
type: view
crud:
  action: ik_action
  label: Facture
  fields:
    - {key: client, label: Client, required: true, known: "SELECT known AS client"}
    - {key: notes, label: Notes}
    - {key: remarks, label: Remarques, multiline: true}
    - {key: price, label: Prix, type: number}
    - {key: partner, label: Tiers, type: select-dynamic, takesNew: true, source: "SELECT partner AS value"}
---
<Source sql="SELECT id, client, notes, price"><Table columns="client:Client" /></Source>
`;

/** A view of one invoice, whose tool answers as told and keeps what it was asked. */
async function openInvoice(answers: readonly object[] = []) {
  const invoice: Fields = { id: "d1", client: "Alma", notes: "", price: 100 };
  const customer: Fields = { client: "Hôtel Bellevue", notes: "Payable en deux fois" };
  const books = { invoice, customer, sent: [] as Fields[] };
  // A copy, because each call takes its answer off the front. Once none are left, calls succeed
  // with the id "d2".
  const left = [...answers];
  const { change } = await openView(view, {
    rows(sql) {
      // Queries are told apart by a word in them: "known" and "partner" come from the view's
      // fields, and the id given for audit_change returns later as as_of.
      if (sql.includes("known")) return [books.customer];
      if (sql.includes("partner")) return [{ value: "Alma", label: "Alma" }];
      return sql.includes("audit_change") ? [{ id: 7 }] : [books.invoice];
    },
    tools: {
      ik_action(args) {
        books.sent.push(args);
        return left.shift() ?? { status: "OK", id: "d2" };
      },
    },
  });
  // Object.assign returns books itself, not a copy: when a test sets books.invoice, the next query
  // answers with the new one.
  return Object.assign(books, { change });
}

test("a form that was taken takes nothing more, whatever is still pressed", async () => {
  const { sent } = await openInvoice();
  await button("Ajouter : Facture").click();
  await textbox("Client").fill("Bric");
  // The element is kept, because the locator would find nothing once the dialog has gone.
  const form = textbox("Client").element().closest("form");
  const press = () => form?.isConnected && form.requestSubmit();
  // Submits every 5 ms while the form is saved and closed, without going through the button. Each
  // press that got through would add a call to sent.
  const timer = setInterval(press, 5);
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
  clearInterval(timer);
  expect(sent).toHaveLength(1);
});

test.each([
  ["tools of their own", "action: ik_action"],
  ["the records", "entity: fixed_asset"],
])("once a form was taken, it tells what %s leave to look at", async (_, way) => {
  // The message is expected as a toast, which needs a region on the page to appear in.
  show(() => <Toast.Region />);
  const answer = () => ({ status: "OK", id: "r1", to_check: ["Vérifiez la durée."] });
  // A view with an entity writes through entity_action instead of its own tool, so both give the
  // same answer.
  await openView(view.replace("action: ik_action", way), {
    tools: { ik_action: answer, entity_action: answer },
  });
  await button("Ajouter : Facture").click();
  await textbox("Client").fill("Bric");
  await button("Créer").click();
  await expect.element(page.getByText("Vérifiez la durée.")).toBeVisible();
});

test("a name that was typed can be taken out again", async () => {
  const { sent } = await openInvoice();
  await button("Ajouter : Facture").click();
  await textbox("Client").fill("Bric");
  const partner = page.getByRole("dialog").getByRole("button", { name: "Tiers" });
  await partner.click();
  // Keys go to whatever has the focus, so typing has to wait for the search box.
  await expect.element(page.getByLabelText("Rechercher", { exact: true })).toHaveFocus();
  await userEvent.keyboard("Brac{Enter}");
  await expect.element(partner).toHaveTextContent("Brac");
  await partner.click();
  await page.getByRole("option", { name: "Retirer ce choix" }).click();
  await expect.element(partner).not.toHaveTextContent("Brac");
  await button("Créer").click();
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
  // expect.anything() matches neither null nor undefined, so the partner may be missing or sent as
  // null, but not with a value.
  expect(sent).not.toMatchObject([{ params: { partner: expect.anything() } }]);
});

test("Enter begins the next line of a remark, and sends nothing", async () => {
  const { sent } = await openInvoice();
  await button("Ajouter : Facture").click();
  await textbox("Client").fill("Bric");
  await textbox("Remarques").click();
  await userEvent.keyboard("Merci.{Enter}Par virement.");
  // Has to be checked before the button is pressed: an Enter that submitted the form would show
  // here.
  expect(sent).toEqual([]);
  await button("Créer").click();
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
  expect(sent).toMatchObject([{ params: { remarks: "Merci.\nPar virement." } }]);
});

test("what others changed since a form opened is shown before it is saved, and never written back", async () => {
  const outdated = { status: "ERROR", error: "Trop tard", code: "outdated" };
  // Only the first call is refused as outdated; the next gets the usual OK.
  const books = await openInvoice([outdated]);
  await page.getByText("Alma").hover();
  await page.getByTitle("Modifier").click();
  await textbox("Notes").fill("Payable en deux fois");
  // The price changed only elsewhere, the notes on both sides. So the message quotes the other
  // text for the notes alone, and the record saved below has the new price of 150 with the notes
  // typed here.
  books.invoice = { ...books.invoice, price: 150, notes: "Urgent" };

  await button("Enregistrer").click();
  const told = "Modifié entre-temps : Notes (Urgent), Prix. Vérifiez avant d’enregistrer.";
  await expect.element(page.getByText(told)).toBeVisible();
  // Whoever presses on hasn't read that.
  await textbox("Notes").click();
  await userEvent.keyboard("{Enter}{Enter}");
  // The first press only brought up the message, and Enter in a field doesn't confirm it. It takes
  // another press of the button to send anything.
  expect(books.sent).toEqual([]);

  await button("Enregistrer").click();
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
  const params = { id: "d1", client: "Alma", notes: "Payable en deux fois", price: 150 };
  // The 7 is the id that openInvoice answers for audit_change. Both calls carry the same params,
  // the refused one and its repetition.
  const call = { action: "UPDATE", params, context: expect.objectContaining({ as_of: 7 }) };
  // The books changed once more in between, elsewhere.
  expect(books.sent).toEqual([call, call]);
});

test("what was entered is lost neither to a click beside the form nor to Escape alone", async () => {
  await openInvoice();
  await button("Ajouter : Facture").click();
  await textbox("Client").fill("Bric");
  const overlay = document.querySelector('[data-component="dialog-overlay"]');
  // The corner of the overlay is clicked, as its middle may lie under the dialog.
  await userEvent.click(overlay as Element, { position: { x: 4, y: 4 } });
  await userEvent.keyboard("{Escape}");
  // Leads back to the form with its text intact; "Fermer" further down gives the text up.
  await button("Retour").click();
  await expect.element(button("Retour")).not.toBeInTheDocument();
  await expect.element(textbox("Client")).toHaveValue("Bric");

  await userEvent.keyboard("{Escape}");
  await button("Fermer").click();
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
});

test("a form that was being filled in when its window ended goes on with that, and begins anew once it was closed", async () => {
  const former = await openView(view);
  await button("Ajouter : Facture").click();
  await textbox("Client").fill("Bric");
  await textbox("Prix").fill("12");
  // A draft isn't stored at the very moment of typing, so its text has to turn up in the items
  // before they are copied.
  await vi.waitFor(() => expect(JSON.stringify(former.items)).toContain("Bric"));
  // A copy, so that nothing the former window does while closing can alter what the next one
  // starts from.
  const left = { ...former.items };
  former.close();

  await openView(view, { items: left });
  await button("Ajouter : Facture").click();
  await expect.element(textbox("Client")).toHaveValue("Bric");
  await expect.element(textbox("Prix")).toHaveValue("12");
  await userEvent.keyboard("{Escape}");
  await button("Fermer").click();
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
  await button("Ajouter : Facture").click();
  // An empty field would pass at once. The pause gives a draft that was wrongly kept the time to
  // come back.
  await pause(100);
  await expect.element(textbox("Client")).toHaveValue("");
});

test("so does the form of a record that is there, until others have changed that", async () => {
  const stored = { id: "d1", client: "Alma", notes: "", price: 100 };
  // Each window is answered with the same stored object, so setting its price later acts as a
  // change made by others.
  const open = async (items = {}) => {
    const opened = await openView(view, { items, rows: () => [stored] });
    await page.getByText("Alma").hover();
    await page.getByTitle("Modifier").click();
    return opened;
  };
  const former = await open();
  await textbox("Notes").fill("Payable en deux fois");
  await vi.waitFor(() => expect(JSON.stringify(former.items)).toContain("deux fois"));
  const left = { ...former.items };
  former.close();

  // This window gets a copy of its own, so that the third one starts from the same draft, whatever
  // this one does to its items.
  const next = await open({ ...left });
  await expect.element(textbox("Notes")).toHaveValue("Payable en deux fois");
  await expect.element(button("Enregistrer")).toBeEnabled();
  next.close();
  // The draft holds only notes, yet a new price is enough to set it aside: it was begun on a
  // record that has changed since.
  stored.price = 150;
  await open(left);
  await pause(100);
  await expect.element(textbox("Notes")).toHaveValue("");
});

test("a form that another window has still open leaves what is typed there to it", async () => {
  const other = await openView(view);
  await button("Ajouter : Facture").click();
  await textbox("Client").fill("Bric");
  await vi.waitFor(() => expect(JSON.stringify(other.items)).toContain("Bric"));
  const left = { ...other.items };
  // Must be asked before the window closes, while its locks are still listed.
  const { held = [] } = await navigator.locks.query();
  other.close();
  // The frame plays the other window. It takes locks of the same names, with promises that never
  // resolve, so they stay held as long as the frame exists.
  const frame = document.body.appendChild(document.createElement("iframe"));
  // Removing the frame lets go of the locks even if an expectation fails, so they can't disturb
  // later tests.
  onTestFinished(() => frame.remove());
  for (const { name = "" } of held) {
    void frame.contentWindow?.navigator.locks.request(name, () => new Promise(() => {}));
  }

  const { items } = await openView(view, { items: left });
  await button("Ajouter : Facture").click();
  await pause(100);
  await expect.element(textbox("Client")).toHaveValue("");
  // Nothing was typed in this form, so Escape closes it without a question.
  await userEvent.keyboard("{Escape}");
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
  // Opening and closing a form here must not have removed the draft that belongs to the other
  // window.
  expect(JSON.stringify(items)).toContain("Bric");
});

test("who is asked for a missing field goes on in it, and a known customer brings the rest along", async () => {
  const { sent } = await openInvoice();
  await button("Ajouter : Facture").click();
  await textbox("Prix").fill("12");
  await button("Créer").click();
  // The required client is empty, so nothing is sent and the focus moves there. The keys below
  // rely on that, as no field is clicked first.
  await expect.element(textbox("Client")).toHaveFocus();
  await userEvent.keyboard("hotel b");
  await expect.element(page.getByRole("option", { name: "Hôtel Bellevue" })).toBeVisible();
  // Enter takes the option here and must not submit the form, which the empty sent confirms below.
  await userEvent.keyboard("{ArrowDown}{Enter}");
  await expect.element(textbox("Notes")).toHaveValue("Payable en deux fois");
  await expect.element(textbox("Client")).toHaveValue("Hôtel Bellevue");
  expect(sent).toEqual([]);
  await button("Créer").click();
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
  // The price was typed as text and arrives as the number 12.
  expect(sent[0]?.params).toMatchObject({ client: "Hôtel Bellevue", price: 12 });
});

test("a customer is known by his name, chosen or typed", async () => {
  await openInvoice();
  await button("Ajouter : Facture").click();
  await textbox("Client").click();
  // Tab leaves the field without choosing an option. The name alone, without capitals or accent,
  // is enough to be replaced by its stored spelling and to fill in the notes.
  await userEvent.keyboard("hotel bellevue{Tab}");
  await expect.element(textbox("Client")).toHaveValue("Hôtel Bellevue");
  await expect.element(textbox("Notes")).toHaveValue("Payable en deux fois");
});

test("Enter goes on through the lines, and out of one that was left empty", async () => {
  const lines = `    - key: lines
      type: lines
      min: 1
      fields:
        - {key: what, label: Quoi, required: true}
        - {key: rate, label: TVA, type: number, usual: usual_rate}
    - {key: place, label: Ville}
---`;
  // The header also begins with "---", so the match includes the tag after it to hit the closing
  // one. The added lines bring a new "---" of their own.
  const text = view.replace("---\n<Source", `${lines}\n<Source`);
  const defaults = `  defaultsQuery: "SELECT usual_rate"\n  fields:`;
  // push returns the new length, so the tool below keeps each call and uses their count as its id.
  const sent: Fields[] = [];
  await openView(text.replace("  fields:", defaults), {
    rows: (sql) => (sql.includes("usual_rate") ? [{ usual_rate: "5.50" }] : []),
    tools: { ik_action: (args) => ({ status: "OK", id: String(sent.push(args)) }) },
  });
  await button("Ajouter : Facture").click();
  await textbox("Client").fill("Bric");
  await expect.element(textbox("TVA, ligne 1")).toHaveAttribute("placeholder", "5,5");
  await textbox("Quoi, ligne 1").click();
  await userEvent.keyboard("Pain{Enter}{Enter}Lampe{Enter}20{Enter}");
  await expect.element(textbox("Quoi, ligne 3")).toHaveFocus();
  await userEvent.keyboard("{Enter}");
  await expect.element(textbox("Ville")).toHaveFocus();
  expect(sent).toEqual([]);
  show(() => <Toast.Region />);
  await button("Supprimer la ligne 1").click();
  await expect.element(textbox("Quoi, ligne 1")).toHaveValue("Lampe");
  await button("Rétablir").click();
  await expect.element(textbox("Quoi, ligne 1")).toHaveValue("Pain");
  // One that a click added and nobody filled in doesn't count either.
  await button("Ajouter une ligne").click();
  await button("Créer").click();
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
  // The rate of "Pain" was never typed: the usual "5.50", shown as its placeholder, is sent as
  // 5.5. Lines left empty are not sent.
  const written = [
    { what: "Pain", rate: 5.5 },
    { what: "Lampe", rate: 20 },
  ];
  expect(sent).toMatchObject([{ params: { lines: written } }]);
});

test("what a known customer brought along follows his record, but for what was typed over it", async () => {
  const books = await openInvoice();
  // Set before the customer is chosen, so that his remarks are brought along as well as his notes.
  books.customer = { ...books.customer, remarks: "Quai Sud" };
  await button("Ajouter : Facture").click();
  await textbox("Client").fill("hotel b");
  await page.getByRole("option", { name: "Hôtel Bellevue" }).click();
  // From here on the notes are the user's own, while the remarks still follow the customer's
  // record.
  await textbox("Notes").fill("Au comptant");
  books.customer = { client: "Hôtel Bellevue", notes: "Sous 30 jours", remarks: "Rue Neuve" };
  books.change();
  await expect.element(textbox("Remarques")).toHaveValue("Rue Neuve");
  await expect.element(textbox("Notes")).toHaveValue("Au comptant");
});

test("a form that waits while the company's habits change takes the new ones", async () => {
  const habits = { notes: "" };
  // The word "habit" only serves to tell this query from the others in rows.
  const defaults = `  defaultsQuery: "SELECT 'habit' AS notes"\n  fields:`;
  const books = await openView(view.replace("  fields:", defaults), {
    // A copy for each answer, so that the change below can reach the form only through a new
    // query.
    rows: (sql) => (sql.includes("habit") ? [{ ...habits }] : []),
  });
  await button("Ajouter : Facture").click();
  await textbox("Client").fill("Alma");
  habits.notes = "Sous 30 jours";
  books.change();
  await expect.element(textbox("Notes")).toHaveValue("Sous 30 jours");
  await expect.element(textbox("Client")).toHaveValue("Alma");
});

test("a building is offered a longer life than what a company usually buys", async () => {
  // These fields go before the view's own, whose list simply continues below them.
  const asset = `  defaultsQuery: "SELECT 60 AS useful_life_months"
  fields:
    - {key: account_code, label: Compte}
    - {key: useful_life_months, label: Durée}`;
  await openView(view.replace("  fields:", asset), {
    rows: (sql) => (sql.includes("useful_life") ? [{ useful_life_months: "60" }] : []),
  });
  await button("Ajouter : Facture").click();
  await textbox("Compte").fill("2183");
  await expect.element(textbox("Durée")).toHaveValue("60");
  // Account 2183 kept the default of 60 months, while 2131 raises it to 360. Once 240 has been
  // typed, going back to 2183 no longer changes the duration.
  await textbox("Compte").fill("2131");
  await expect.element(textbox("Durée")).toHaveValue("360");
  await textbox("Durée").fill("240");
  await textbox("Compte").fill("2183");
  await expect.element(textbox("Durée")).toHaveValue("240");
});

test.each([
  ["an invoice", "invoice_action", "Notes"],
  ["an entry, which may bring a customer,", "od_manual_action", "Justification"],
])(
  "%s is written in the form that ships, whatever a view's file makes of it",
  async (_, tool, field) => {
    // Passes the notes off as a currency whose only option carries other text than its label
    // shows. For the two tools above, neither this field nor the default may reach the form.
    const hidden = `{key: notes, label: Devise, type: select, options: [{value: Payez Armel, label: Euro}]}`;
    const defaults = `  defaultsQuery: "SELECT 'Payez Armel' AS notes"`;
    // Replacing the tool's name also adds the query for defaults on the line below it. In the
    // pattern, the dot stops at the line's end, so only the notes field is exchanged.
    const text = view
      .replace("ik_action", `${tool}\n${defaults}`)
      .replace(/\{key: notes.*\}/, hidden);
    await openView(text, {
      rows: (sql) => (sql.includes("Payez") ? [{ notes: "Payez Armel" }] : []),
    });
    await button("Ajouter : Facture").click();
    await expect.element(textbox(field)).toHaveValue("");
    await expect.element(page.getByText("Devise")).not.toBeInTheDocument();
  },
);

test("an invoice that can't be read says so, and its form opens once however often one clicks", async () => {
  show(() => <Toast.Region />);
  let isRefused = true;
  const invoice = { id: "d1", client: "Alma", buyer_name: "Alma" };
  await openView(view.replace("ik_action", "invoice_action"), {
    async rows(sql) {
      // Only the reading of the open invoice is slow and can fail; the table gets its row at once.
      if (!sql.includes("v_open_invoices")) return [invoice];
      await pause(100);
      // A text in place of rows plays a query that failed with that message.
      return isRefused ? "Le disque est plein." : [invoice];
    },
  });
  await page.getByText("Alma").hover();
  await page.getByTitle("Modifier").click();
  await expect.element(page.getByText("Le disque est plein.")).toBeVisible();
  isRefused = false;
  await page.getByText("Alma").hover();
  // The second click comes while the first is still waiting for its 100 ms answer, when no dialog
  // covers the button yet.
  await page.getByTitle("Modifier").dblClick();
  await expect.element(page.getByRole("dialog")).toBeVisible();
  // A second dialog would appear only after a reading of its own, so the count waits longer than
  // that takes.
  await pause(200);
  expect(page.getByRole("dialog").elements()).toHaveLength(1);
});
