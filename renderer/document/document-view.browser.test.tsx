/*
 * Drives the view of one document in a real browser, from folded rows and typed fields to the
 * calls that go out to the books. The tests draw a piece with openPiece, giving it data, open
 * questions and answers for named tools, then press and type by role and French label, and compare
 * `changes` with the calls they expect. A `rewrite` plays a change by somebody else, an `items`
 * object shared by two openings carries drafts from one to the next, and `later` holds an answer
 * back. Some state outlives a test, which is why a few announce a database change first.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { pause } from "../foundation/pause";
import { recordOf } from "../foundation/values";
import { announce, listen } from "../foundation/window-events";
import { leaveWindow, pressAtOnce, show } from "../kit/testing";
import { Toast } from "../kit/toast/toast";
import { leadToPlace } from "./asked-place";
import { openPiece } from "./testing/open-piece";

/**
 * This gives a locator, not an element: it is looked up anew at each use, so it still works after
 * a row was folded and drawn again.
 */
const button = (name: string | RegExp) => page.getByRole("button", { name });
const number = () => page.getByRole("textbox", { name: "N° facture" });
/**
 * Builds an open question of a piece. `more` is spread last, so a caller can replace the hard kind
 * or the description as well as add details or a form.
 */
const question = (code: string, section: string, more: object = {}) => ({
  code,
  section,
  kind: "hard",
  description: "Une question",
  created_at: "",
  ...more,
});

/** An answer that comes when the test says so. */
function later<Answer>() {
  // The executor of a promise runs at once, so this empty function has been replaced by the real
  // resolve before the pair is returned.
  let answer = (_: Answer) => {};
  const promise = new Promise<Answer>((resolve) => {
    answer = resolve;
  });
  return [promise, (value: Answer) => answer(value)] as const;
}
/**
 * Opens the form for a new contract from the document's menu and fills its type, label and start
 * date. Saving is left to the caller, because the tests differ in what happens around that moment.
 */
async function enterContract() {
  await button("Actions du document").click();
  await page.getByRole("menuitem", { name: "Ajouter un engagement" }).click();
  // The pattern lets signs follow the word, but no letters or digits, so a button whose name goes
  // on with a chosen value doesn't match.
  await button(/^Type\W*$/).click();
  await page.getByRole("option", { name: "Bail" }).click();
  await page.getByRole("textbox", { name: "Libellé" }).fill("Loyer");
  await page.getByRole("textbox", { name: "Date de début" }).fill("01/11/2026");
}

test("what is typed outlives its folded row, its window and others' changes, and writes over nobody's unseen", async () => {
  // Both openings below get this same object, so the second one finds what the first has stored.
  const items = {};
  const { close } = await openPiece({ items });
  await button(/^Document/).click();
  await number().fill("B2");
  // The row is folded with B2 still unsaved. The count of modifications has to stay in sight
  // although the field itself is gone.
  await button(/^Document/).click();
  await expect.element(page.getByText("1 modification")).toBeVisible();
  close();
  const { changes, rewrite } = await openPiece({ items });
  await expect.element(page.getByText("1 modification")).toBeVisible();

  // Somebody else changes the very field that holds B2. The total changes along with it as a sign:
  // once 150,00 is on the screen, the new data has been drawn and the save below meets it.
  rewrite({ numero_facture: "C3", montants: { ttc: 150 } });
  await expect.element(page.getByText("150,00 TTC")).toBeVisible();
  await button("Sauvegarder").click();
  // The first save is held back: the other value is told, and the typed one stays in the field.
  await expect.element(page.getByText("Modifié entre-temps : C3")).toBeVisible();
  await expect.element(number()).toHaveValue("B2");
  // Whoever presses on hasn't read that.
  (number().element() as HTMLElement).focus();
  // Two quick presses right after the warning must send nothing. The pause gives a wrong call time
  // to show up before the list is checked for being empty.
  pressAtOnce(["Enter", "Enter"]);
  await pause(100);
  expect(changes).toEqual([]);

  // Once the button can be used again, one deliberate Enter goes through. `known` now holds C3,
  // the value that the warning told, so the patch says which value it knowingly replaces.
  await expect.element(button("Sauvegarder")).toBeEnabled();
  await userEvent.keyboard("{Enter}");
  await vi.waitFor(() =>
    expect(changes).toEqual([
      {
        name: "entity_action PATCH",
        params: {
          id: "f1",
          patch: { extract_json: { numero_facture: "B2" } },
          known: { extract_json: { numero_facture: "C3" } },
        },
      },
    ]),
  );
});

test("a row that is open stays so when the window is loaded anew, and not once its piece was closed", async () => {
  const items = {};
  const { close } = await openPiece({ items });
  await button(/^Document/).click();
  await expect.element(number()).toBeVisible();
  // Which row is open is stored as well. Without waiting for that entry, the copy below could be
  // taken before it was written.
  await vi.waitFor(() => expect(JSON.stringify(items)).toContain("d1:opened"));
  // The copy is taken before closing, so whatever closing removes from `items` is still in `left`.
  // That is how a window loaded anew differs from a piece that was closed.
  const left = { ...items };
  close();
  const again = await openPiece({ items: left });
  await expect.element(number()).toBeVisible();
  again.close();
  // This time the object that was in use during the close is given again, not a copy from before
  // it. The open row is therefore forgotten, and the piece comes up folded.
  await openPiece({ items: left });
  await expect.element(button(/^Document/)).toBeVisible();
  await expect.element(number()).not.toBeInTheDocument();
});

test("a correction that hasn't come to the screen yet isn't written over either", async () => {
  const { changes, rewrite } = await openPiece({
    tools: {
      "entity_action PATCH": () => {
        if (changes.length > 1) return { status: "OK" };
        // The other correction arrives during the save itself, so the screen had no chance to warn
        // beforehand. The call is then refused with the code `outdated`.
        rewrite({ numero_facture: "C3", montants: { ttc: 120 } });
        return { status: "ERROR", error: "Trop tard", code: "outdated" };
      },
    },
  });
  await button(/^Document/).click();
  await number().fill("B2");
  await button("Sauvegarder").click();
  // The warning names C3, the value that is in the way, and not the error text of the refusal. The
  // count of one call shows that the refused save isn't repeated by itself.
  await expect.element(page.getByText("Modifié entre-temps : C3")).toBeVisible();
  await expect.element(number()).toHaveValue("B2");
  expect(changes).toHaveLength(1);
});

// The same rule is tried on two kinds of draft, a corrected field and a new contract. The second
// value names both the tool whose answer is held back and the call that is expected.
test.each([
  [
    "data",
    "entity_action PATCH",
    async () => {
      await button(/^Document/).click();
      await number().fill("B2");
    },
  ],
  ["a contract", "entity_action CREATE", enterContract],
] as const)("%s whose save ends after its tab was closed isn't unsaved", async (_, save, enter) => {
  const items = {};
  const [saved, answer] = later<object>();
  const { changes, close } = await openPiece({ items, tools: { [save]: () => saved } });
  await enter();
  await button("Sauvegarder").click();
  await vi.waitFor(() => expect(changes).toMatchObject([{ name: save }]));
  // While the answer is pending the draft must still be stored, since the save may fail. After the
  // close no view is left to look at, so the storage alone shows that the late success cleared the
  // draft.
  expect(JSON.stringify(items)).toContain("d1:");
  close();
  answer({ status: "OK", id: "new" });
  await vi.waitFor(() => expect(JSON.stringify(items)).not.toContain("d1:"));
});

test("what is typed in a tab that was opened again while it saved is kept, and builds on that", async () => {
  const items = {};
  const [isReady, answer] = later<void>();
  const { changes, rewrite, showTab } = await openPiece({
    items,
    tools: {
      "entity_action PATCH": async ({ patch }) => {
        // Waits until the test lets go, then writes the patched fields into the piece before it
        // answers, so the view sees its own B2 come back as a change.
        await isReady;
        rewrite(recordOf(recordOf(patch).extract_json));
        return { status: "OK" };
      },
    },
  });
  await button(/^Document/).click();
  await number().fill("B2");
  await button("Sauvegarder").click();
  await vi.waitFor(() => expect(changes).toHaveLength(1));
  // The tab is taken away and brought back while the first save is on its way. Waiting for the
  // call beforehand makes sure that B2 was really sent by then.
  showTab(false);
  showTab(true);
  // B3 replaces a value that isn't confirmed yet. The success of the first save must clear B2 as a
  // draft but leave B3.
  await number().fill("B3");
  answer();
  await expect.element(button("Sauvegarder")).toBeEnabled();
  expect(JSON.stringify(items)).toContain("B3");
  await button("Sauvegarder").click();
  // The first call is matched by an empty object, as it was seen above. The second goes out at one
  // press and without a warning, because the B2 it replaces came from this view and not from
  // somebody else.
  await vi.waitFor(() =>
    expect(changes).toMatchObject([
      {},
      { params: { patch: { extract_json: { numero_facture: "B3" } } } },
    ]),
  );
});

test("a contract that was begun and left empty doesn't come back by itself", async () => {
  const items = {};
  const { close } = await openPiece({ items });
  await button("Actions du document").click();
  await page.getByRole("menuitem", { name: "Ajouter un engagement" }).click();
  await expect.element(button("Sauvegarder")).toBeVisible();
  close();
  await openPiece({ items });
  // The menu button is awaited first: on a view that isn't drawn yet, a missing save button would
  // prove nothing.
  await expect.element(button("Actions du document")).toBeVisible();
  await expect.element(button("Sauvegarder")).not.toBeInTheDocument();
});

test("a contract whose tab was opened again while it was saved isn't offered to be saved twice", async () => {
  const [saved, answer] = later<object>();
  const { changes, showTab } = await openPiece({ tools: { "entity_action CREATE": () => saved } });
  await enterContract();
  await button("Sauvegarder").click();
  await vi.waitFor(() => expect(changes).toHaveLength(1));
  showTab(false);
  showTab(true);
  // The form came back with the save still running. Its button shows the waiting text and can't be
  // pressed, since a second press would create the contract twice.
  await expect.element(button("Sauvegarde...")).toBeDisabled();
  answer({ status: "OK", id: "new" });
  // The pattern fits both "Sauvegarder" and "Sauvegarde...", so this asks for the whole form to be
  // gone and not just for the waiting text to change.
  await expect.element(button(/^Sauvegarde/)).not.toBeInTheDocument();
});

test("a field that saves itself when it is left writes over nobody's unseen either", async () => {
  const party = { id: "t1", name: "Moulins", role: "SUPPLIER", piece_count: 1, address: {} };
  const { changes, rewrite } = await openPiece({ linked: { third_party: party } });
  await button(/^Tiers/).click();
  const email = page.getByRole("textbox", { name: "Email" });
  await email.fill("a@moulins.fr");
  // The phone number is changed along with the email as a sign. Its field is untouched and takes
  // on 0296, which shows that the new record was drawn while the email field keeps what was typed.
  rewrite({}, { third_party: { ...party, email: "b@moulins.fr", phone: "0296" } });
  await expect.element(page.getByRole("textbox", { name: "Téléphone" })).toHaveValue("0296");
  // Leaving the field would normally save it. Here it brings the warning, and the empty list of
  // changes shows that nothing was sent.
  await userEvent.tab();
  await expect.element(page.getByText("Modifié entre-temps : b@moulins.fr")).toBeVisible();
  expect(changes).toEqual([]);
  // Going back into the field and leaving it once more, now with the warning in sight, counts as
  // the decision to write over the other value.
  await email.click();
  await userEvent.tab();
  await vi.waitFor(() =>
    expect(changes).toMatchObject([{ params: { id: "t1", patch: { email: "a@moulins.fr" } } }]),
  );
});

test("Enter saves such a field, but not over what the screen doesn't show yet", async () => {
  const party = { id: "t1", name: "Moulins", role: "SUPPLIER", piece_count: 1, address: {} };
  const { changes, rewrite } = await openPiece({
    linked: { third_party: party },
    tools: {
      "entity_action PATCH": () => {
        // The other email comes while the save is running, so the refusal is the first the view
        // hears of it.
        rewrite({}, { third_party: { ...party, email: "b@moulins.fr" } });
        return { status: "ERROR", error: "Trop tard", code: "outdated" };
      },
    },
  });
  await button(/^Tiers/).click();
  const email = page.getByRole("textbox", { name: "Email" });
  await email.fill("a@moulins.fr");
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByText("Modifié entre-temps : b@moulins.fr")).toBeVisible();
  await expect.element(email).toHaveFocus();
  // `known` says that the field was empty when it was corrected. The call did go out, unlike in
  // the test before, and was stopped by its answer.
  expect(changes).toMatchObject([{ params: { known: { email: null } } }]);
});

test("what is changed in a record while an earlier change is saved builds on that one", async () => {
  let party = { id: "t1", name: "Moulins", role: "SUPPLIER", piece_count: 1, address: {} };
  const [isReady, answer] = later<void>();
  const { changes, rewrite } = await openPiece({
    linked: { third_party: party },
    tools: {
      "entity_action PATCH": async ({ patch }) => {
        await isReady;
        // The merge is shallow: `address` is replaced as a whole. A patch that held just the city
        // would lose the street.
        party = { ...party, ...(patch as object) };
        rewrite({}, { third_party: party });
        return { status: "OK" };
      },
    },
  });
  await button(/^Tiers/).click();
  const street = page.getByRole("textbox", { name: "Adresse" });
  await street.fill("1 rue du Port");
  await userEvent.tab();
  // The street is corrected again, and then the city, while the first save still waits for
  // `answer`.
  await street.fill("2 rue du Port");
  await page.getByRole("textbox", { name: "Ville" }).fill("Brest");
  await userEvent.tab();
  answer();
  const addresses = () => changes.map(({ params }) => params.patch);
  // Three saves are expected, in the order of typing, each with the full address known by then.
  // The last repeats "2 rue du Port" beside "Brest"; built on the record as it was first drawn, it
  // would have dropped the street.
  await vi.waitFor(() =>
    expect(addresses()).toEqual([
      { address: { line1: "1 rue du Port" } },
      { address: { line1: "2 rue du Port" } },
      { address: { line1: "2 rue du Port", city: "Brest" } },
    ]),
  );
});

test("a payment that somebody else corrected meanwhile is told, and what was typed stays", async () => {
  // One cash payment on the piece, in a group without a bank movement. The id is a parameter
  // because the corrected payment below comes as another item, i2 instead of i1.
  const paid = (id: string, amount: number) => ({
    reconciliation_groups: [
      {
        id: "g1",
        txn_id: null,
        source_kind: "CASH",
        transaction: null,
        metadata: {},
        items: [{ id, role: "PAYMENT", amount, doc_id: "d1", metadata: {} }],
      },
    ],
  });
  const known: unknown[] = [];
  const { rewrite } = await openPiece({
    linked: paid("i1", 100),
    tools: {
      "reconciliation_action RECONCILE_DOC": ({ known_items }) => {
        // Keeps the item ids that each attempt claims to know; the first attempt is refused as
        // outdated.
        known.push(known_items);
        return known.length === 1
          ? { status: "ERROR", code: "outdated", error: "Modifié entre-temps : 80,00 €" }
          : { status: "OK" };
      },
    },
  });
  await button(/^Rapprochements/).click();
  await button("Gérer le rapprochement").click();
  const amount = page.getByRole("textbox", { name: "Montant, ligne 1" });
  await amount.fill("90");
  // Folds the row and opens it again. The typed 90 has to survive that, and comes back formatted
  // as 90,00.
  for (const _ of ["folded", "open again"]) await button(/^Rapprochements/).click();
  await button("Gérer le rapprochement").click();
  await expect.element(amount).toHaveValue("90,00");
  // Somebody else has replaced the payment of 100 by one of 80. The total of 150,00 is the sign
  // that this was drawn before the save.
  rewrite({ montants: { ttc: 150 } }, paid("i2", 80));
  await expect.element(page.getByText("150,00 TTC")).toBeVisible();
  await button("Enregistrer").click();
  await expect.element(page.getByRole("alert")).toHaveTextContent("Modifié entre-temps : 80,00 €");
  await expect.element(amount).toHaveValue("90,00");
  await button("Enregistrer").click();
  await expect.element(button("Gérer le rapprochement")).toBeVisible();
  // The first save still names i1, the payment that the form was begun with, although i2 has been
  // drawn meanwhile. Sending i2 at once would hide that the user hadn't seen the change. After the
  // refusal was shown, the second save names i2.
  expect(known).toEqual([["i1"], ["i2"]]);
});

test("the payment of a foreign piece is told anew from what was paid, and comes back once it was deleted", async () => {
  // The button that takes the deletion back stands in a notice, so the region for notices has to
  // be on the page.
  show(() => <Toast.Region />);
  const item = { id: "i1", role: "PAYMENT", amount: 92, doc_id: "d1", metadata: {} };
  const group = {
    id: "g1",
    txn_id: null,
    source_kind: "CASH",
    transaction: null,
    metadata: {},
    items: [item, { ...item, id: "i2", role: "FX_DIFF", amount: 3, doc_id: null }],
  };
  const { changes } = await openPiece({
    linked: { reconciliation_groups: [group] },
    tools: {
      "reconciliation_action CANCEL_GROUP": () => ({
        status: "OK",
        presentation: { _correlation_id: "act_4" },
      }),
    },
  });
  await button(/^Rapprochements/).click();
  await button("Gérer le rapprochement").click();
  const amount = page.getByRole("textbox", { name: "Montant, ligne 1" });
  // The form counts the exchange difference into the payment: 92 + 3 = 95,00, on one line instead
  // of two.
  await expect.element(amount).toHaveValue("95,00");
  // With its line gone, the form offers to delete the whole reconciliation in place of saving it.
  await button("Supprimer la ligne 1").click();
  await button("Supprimer le rapprochement").click();
  await button("Annuler").click();
  // The undo is addressed by the correlation id that came with the answer to the deletion.
  const undo = { name: "undo_action UNDO", params: { correlation_id: "act_4" } };
  await vi.waitFor(() => expect(changes.at(-1)).toEqual(undo));
});

test("a save that works at the second try leaves no reproach", async () => {
  // The tool reads this variable when it is called, so the same button can fail first and succeed
  // later.
  let answer: object = { status: "ERROR", error: "Base arrêtée" };
  await openPiece({ tools: { "entity_action PATCH": () => answer } });
  await button(/^Document/).click();
  await number().fill("B2");
  await page.getByRole("textbox", { name: "Date facture" }).fill("04/11/2026");
  await button("Sauvegarder").click();
  const reproach = page.getByText("Base arrêtée");
  await expect.element(reproach).toBeVisible();
  answer = { status: "OK" };
  await button("Sauvegarder").click();
  // The message of the failed try must go with the success, or it would look as if the second save
  // had failed too.
  await expect.element(reproach).not.toBeInTheDocument();
});

test("a refusal stands at its field, and what was typed stays", async () => {
  await openPiece({
    tools: {
      "entity_action PATCH": () => ({
        status: "ERROR",
        error: "Refusé",
        validation_errors: [{ loc: ["montants", "ttc"], msg: "Montant trop grand" }],
      }),
    },
  });
  await button(/^Document/).click();
  await number().fill("B2");
  await button(/^Montants/).click();
  const total = page.getByRole("textbox", { name: "TTC" });
  // "1e" is no number. The message names the field and comes from the form, as the refusal of the
  // tool has another text.
  await total.fill("1e");
  await button("Sauvegarder").click();
  await expect.element(page.getByText("TTC : nombre invalide")).toBeVisible();
  await total.fill("999999");
  // The amounts are left for another tab of the form before saving. The refusal carries the path
  // montants, ttc, and the view has to go back there for its message to be seen.
  await button(/^Général/).click();
  await button("Sauvegarder").click();
  await expect.element(page.getByText("Montant trop grand")).toBeVisible();
  // The refused figure stays, grouped by a narrow no-break space. The two modifications counted
  // next are the number and the total.
  await expect.element(total).toHaveValue("999\u202f999,00");
  await expect.element(page.getByText("2 modifications")).toBeVisible();
});

test("figures are corrected key by key, and a refusal doesn't lead back whoever types elsewhere", async () => {
  const { changes } = await openPiece({
    data: { numero_facture: "A1", montants: { ttc: 120.5 } },
    tools: { "entity_action PATCH": () => ({ status: "ERROR", error: "Refusé" }) },
  });
  await button(/^Document/).click();
  await button(/^Montants/).click();
  const total = page.getByRole("textbox", { name: "TTC" });
  await total.click();
  // The field shows 120,50; two characters are taken off its end, which leaves "120,".
  await userEvent.keyboard("{End}{Backspace}{Backspace}");
  // The window is left between two keys. If the half-typed figure were formatted at that moment,
  // the 7 would land behind other digits; as it is kept, the result is 120,7.
  leaveWindow();
  await userEvent.keyboard("7");
  await expect.element(total).toHaveValue("120,7");
  await button("Sauvegarder").click();
  await expect.element(page.getByText("Refusé")).toBeVisible();
  expect(changes).toMatchObject([
    { params: { patch: { extract_json: { montants: { ttc: 120.7 } } } } },
  ]);

  // After the refusal the user goes on in another field. A1 with 23 typed at its end gives A123,
  // which shows that the cursor wasn't pulled back to the amounts between the keys.
  await button(/^Général/).click();
  await number().click();
  await userEvent.keyboard("{End}23");
  await expect.element(number()).toHaveValue("A123");
});

/** With more fields than a screen holds. Forms are read once by nature: no other test has this one. */
const long = {
  nature: "FRAIS",
  fields: {
    accounting_category: { type: "string", enum: ["honoraires", "loyer", "telecom"] },
    ...Object.fromEntries(
      Array.from({ length: 40 }, (_, place) => [`note_${place}`, { type: "string" }]),
    ),
  },
} as const;
/**
 * Scrolling and moving the focus take their time, so these checks wait up to three seconds.
 */
const inTime = { timeout: 3000 };
/**
 * The forty notes are numbered from 0, so 39 is the last. It stands far enough down for the top of
 * the form to leave the screen.
 */
const lastField = () => page.getByRole("textbox", { name: /39/ });

test("each press of the button leads to the day that can't be read, from the end of its tab too", async () => {
  const { changes } = await openPiece(long);
  await button(/^Document/).click();
  const day = page.getByRole("textbox", { name: "Date facture" });
  // The form can't read this as a day, so the saves below are held back and have to lead here.
  await day.fill("30.12");
  // A button can be pressed by Enter, by space or by a click, and the three reach it through
  // different events. All of them have to lead to the date, again and again and not just the first
  // time.
  for (const press of ["{Enter}", " ", "click"]) {
    await lastField().click();
    // The date must be out of sight first; otherwise the focus below wouldn't show that the view
    // scrolled.
    await expect.element(day, inTime).not.toBeInViewport();
    const save = button("Sauvegarder");
    if (press === "click") await save.click();
    else {
      // Focus is set by script, so that the key press alone triggers the save and no click comes
      // before it.
      (save.element() as HTMLElement).focus();
      await userEvent.keyboard(press);
    }
    await expect.element(day, inTime).toHaveFocus();
    await expect.element(page.getByText(/^Date facture\s: /), inTime).toBeInViewport();
  }
  // Now the save is pressed from another tab of the form, which has to give way to the one with
  // the date.
  await button(/^Montants/).click();
  await button("Sauvegarder").click();
  await expect.element(day, inTime).toHaveFocus();
  // Once the row is folded, and once the history is opened. In both cases the field is gone from
  // the page and has to be drawn again before it can take the focus.
  for (const hide of [/^Document/, "Historique"]) {
    await button(hide).click();
    await expect.element(day, inTime).not.toBeInTheDocument();
    await button("Sauvegarder").click();
    await expect.element(day, inTime).toHaveFocus();
  }
  expect(changes).toEqual([]);
});

test("a choice that somebody else changed too comes into sight when its save is held back", async () => {
  const { changes, rewrite } = await openPiece({
    ...long,
    data: { numero_facture: "A1", accounting_category: "honoraires" },
    // Marks a field above, which doesn't hinder.
    blockings: [
      question("period_mismatch", "annotation", { details: { targets: [["date_facture"]] } }),
    ],
  });
  await button(/Une question/).click();
  // The user picks another category and moves to the end of the form, so that the choice is out of
  // sight when the conflict arises.
  const choice = button(/^Catégorie/);
  await choice.click();
  await page.getByRole("option").nth(1).click();
  await lastField().click();
  // Somebody else changes the category as well. The number A2 is the sign that this was drawn, and
  // checking that the choice is off the screen makes sure the scrolling below is real.
  rewrite({ numero_facture: "A2", accounting_category: "telecom" });
  await expect.element(number(), inTime).toHaveValue("A2");
  await expect.element(choice, inTime).not.toBeInViewport();
  await button("Sauvegarder").click();
  // The view goes to the choice in conflict and not to the date that the question has marked
  // higher up.
  await expect.element(page.getByText(/^Modifié entre-temps\s: /), inTime).toBeInViewport();
  await expect.element(choice, inTime).toHaveFocus();
  expect(changes).toEqual([]);
});

/**
 * An entry with a header and no lines, enough to tell an approved one from a pending one.
 */
const entry = (id: string, decision: string) => ({ header: { id, decision }, lines: [] });

test("entries wait for what is being corrected, and what came too late is told", async () => {
  const { changes, rewrite } = await openPiece({
    blockings: [
      question("accounting_validation_pending", "accounting", {
        resolution_schema: { layout: "acknowledge" },
      }),
    ],
  });
  await button(/Une question/).click();
  // Approving is possible until something is typed. With B2 unsaved, the entries would be approved
  // for a piece that is about to change.
  const approve = button("Valider comptablement");
  await expect.element(approve).toBeEnabled();
  await button(/^Document/).click();
  await number().fill("B2");
  await expect.element(approve).toBeDisabled();

  // Somebody else approves one of its two entries.
  const journal_entries = [entry("e1", "APPROVED"), entry("e2", "PENDING")];
  // One approved entry of the two is enough to close the piece to corrections. B2 can't be saved
  // any more, so it is told in a message instead of vanishing.
  rewrite({ numero_facture: "A1", montants: { ttc: 120 } }, { journal_entries });
  await expect.element(page.getByText("n'a pas été enregistrée : N° facture B2")).toBeVisible();
  await button("Fermer").click();
  await approve.click();
  // With the correction gone the approval goes out. It is the single call, so B2 wasn't saved on
  // the way.
  await vi.waitFor(() => expect(changes).toEqual([answered("accounting_validation_pending")]));
});

test("entries wait for what is being corrected in another window, which then stands here too", async () => {
  const items = {};
  const acknowledge = { resolution_schema: { layout: "acknowledge" } };
  // Two views of the same piece stand on one page here, so their rows are counted rather than
  // looked for by name.
  const isDrawnTwice = () => expect.poll(() => button(/^Document/).elements()).toHaveLength(2);
  const { changes } = await openPiece({
    items,
    blockings: [question("accounting_validation_pending", "accounting", acknowledge)],
  });
  await button(/Une question/).click();
  const other = await openPiece({ items });
  await isDrawnTwice();
  // The last match belongs to the view that was opened second.
  await button(/^Document/)
    .last()
    .click();
  await number().fill("B2");
  // The two views share nothing but this storage, so the draft has to be there before the first
  // one is asked to approve.
  await vi.waitFor(() => expect(JSON.stringify(items)).toContain("B2"));
  other.close();
  // Nothing was typed in this view. The press finds the stored draft of the other window, shows it
  // as a modification here and sends no approval.
  await button("Valider comptablement").click();
  await expect.element(page.getByText("1 modification")).toBeVisible();
  expect(changes).toEqual([]);

  const back = await openPiece({ items });
  await isDrawnTwice();
  // The draft is given up in the second view, which also removes it from the storage.
  await button("Annuler").last().click();
  await vi.waitFor(() => expect(JSON.stringify(items)).not.toContain("B2"));
  back.close();
  // The event plays the return to the first window. It makes the view look at the storage again
  // and drop the modification that no longer exists.
  window.dispatchEvent(new FocusEvent("focus"));
  await expect.element(page.getByText("1 modification")).not.toBeInTheDocument();
});

test("amounts that nobody has seen don't become final", async () => {
  show(() => <Toast.Region />);
  let total_debit = 120;
  const linked = {
    // A getter hands out the amount as it is at each reading. It can thus change in the books
    // without a rewrite that would tell the view.
    get journal_entries() {
      return [{ header: { id: "e1", decision: "PENDING", total_debit }, lines: [] }];
    },
  };
  const { changes } = await openPiece({
    linked,
    blockings: [
      question("accounting_validation_pending", "accounting", {
        resolution_schema: { layout: "acknowledge" },
      }),
    ],
  });
  await button(/Une question/).click();
  // The screen still shows 120 while the books hold 150. The first press notices that and stops;
  // the second one goes through, because the new amount has been shown by then.
  total_debit = 150;
  await button("Valider comptablement").click();
  await expect.element(page.getByText("Les écritures ont changé entre-temps")).toBeVisible();
  expect(changes).toEqual([]);
  await button("Valider comptablement").click();
  await vi.waitFor(() => expect(changes).toEqual([answered("accounting_validation_pending")]));
});

test("a group of fields that is missing says so where it is filled in", async () => {
  // The error names the whole group and none of its fields, so there is no single field to put the
  // message at.
  const errors = ["montants: Valeur obligatoire"];
  await openPiece({
    data: { numero_facture: "A1" },
    blockings: [question("extraction_failed", "annotation", { details: { context: { errors } } })],
  });
  await button(/^Document/).click();
  const told = page.getByText("Valeur obligatoire", { exact: true });
  await expect.element(told).toBeVisible();
  await page.getByRole("textbox", { name: "TTC" }).fill("120");
  // Filling in one amount makes the group exist, and the message goes without waiting for a save.
  await expect.element(told).not.toBeInTheDocument();
});

/**
 * The label repeats the value, so a test can find the button of an answer by its value, as in
 * "Oui, reject".
 */
const choices = (...values: readonly string[]) => ({
  layout: "choice",
  choices: values.map((value) => ({ value, label: `Oui, ${value}` })),
});
/**
 * The call that an answer is expected to make. An acknowledgement has nothing to resolve, and the
 * `resolution` key is then left out.
 */
const answered = (code: string, resolution?: object) => ({
  name: "document_action RESOLVE_BLOCKING",
  params: { document_id: "d1", code, ...(resolution && { resolution }) },
});

// A case holds the question, the names to press in their order and the one call expected. The
// layout decides what is sent: an acknowledgement carries no resolution, a choice sends its
// `action`, and a form sends its fields by name, joined to the action where there are extra ones.
// A soft question is skipped with a reason, and a draft is confirmed by a call of its own although
// it is drawn as a choice. The amount of 120 is sent without typing, so the form comes filled in.
test.each([
  [
    question("date_future", "annotation", { resolution_schema: { layout: "acknowledge" } }),
    ["Confirmer"],
    answered("date_future"),
  ],
  [
    question("accounting_validation_pending", "accounting", {
      resolution_schema: { layout: "acknowledge" },
    }),
    ["Valider comptablement"],
    answered("accounting_validation_pending"),
  ],
  [
    question("duplicate_suspect", "annotation", { resolution_schema: choices("keep", "reject") }),
    ["Oui, reject"],
    answered("duplicate_suspect", { action: "reject" }),
  ],
  [
    question("tva_mismatch", "annotation", {
      resolution_schema: {
        layout: "fields",
        fields: { montant_ttc: { type: "number", label: "Montant TTC", required: true } },
      },
    }),
    ["Valider"],
    answered("tva_mismatch", { montant_ttc: 120 }),
  ],
  [
    question("counterparty_ambiguous", "tiers", {
      resolution_schema: {
        layout: "fields",
        fields: { third_party_id: { type: "string", label: "Tiers", required: true } },
      },
    }),
    [/^Tiers\W*$/, "Moulins de Kerouzic", "Valider"],
    answered("counterparty_ambiguous", { third_party_id: "t1" }),
  ],
  [
    question("classification_autre", "annotation", {
      resolution_schema: {
        ...choices("reject", "reclassify"),
        extra_fields: { new_type: { type: "enum", label: "Nature", options: ["FRAIS"] } },
      },
    }),
    [/^Action\W*$/, "Oui, reclassify", /^Nature\W*$/, "Note de frais", "Valider"],
    answered("classification_autre", { action: "reclassify", new_type: "FRAIS" }),
  ],
  [
    question("partial_payment", "reconciliation", { kind: "soft" }),
    ["Ignorer", "Confirmer"],
    {
      name: "document_action SKIP_BLOCKING",
      params: { document_id: "d1", code: "partial_payment", reason: "Ignoré par l'utilisateur" },
    },
  ],
  [
    question("draft_pending_confirmation", "annotation", {
      resolution_schema: {
        ...choices("confirm", "reject"),
        extra_fields: { reason: { type: "string", label: "Motif" } },
      },
    }),
    ["Oui, confirm"],
    { name: "document_action CONFIRM_DRAFT", params: { document_id: "d1" } },
  ],
] as const)("the question $code is answered beside it", async (blocking, clicks, answer) => {
  const { changes } = await openPiece({
    blockings: [blocking],
    tools: { query: () => ({ rows: [{ value: "t1", label: "Moulins de Kerouzic" }] }) },
  });
  await button(/Une question/).click();
  for (const name of clicks) {
    // A name may belong to a button or to an option of the list that was just opened. Whichever is
    // there gets pressed, so the cases needn't say which it is.
    await button(name).or(page.getByRole("option", { name })).first().click();
  }
  await vi.waitFor(() => expect(changes).toEqual([answer]));
  // A question with a form must show one button to send it and not a second form beside it; those
  // answered by a button show none. The waiting text is accepted too, since the answer may still
  // be on its way.
  const forms = button(/^(Valider|Validation\.\.\.)$/).elements();
  expect(forms).toHaveLength(clicks.at(-1) === "Valider" ? 1 : 0);
});

test("an answered question makes room for the next one, unless somebody else answered it", async () => {
  const acknowledge = { resolution_schema: { layout: "acknowledge" } };
  const blockings = [
    question("amount_missing", "annotation", acknowledge),
    question("date_future", "annotation", acknowledge),
    question("no_match", "reconciliation", { kind: "soft" }),
    question("accounting_validation_pending", "accounting", acknowledge),
  ];
  // Takes questions off the front of the list. The tool uses it for the user's own answer, and the
  // test calls it directly for an answer by somebody else.
  const answer = (count: number) => {
    blockings.splice(0, count);
    return { status: "OK" };
  };
  const tools = { "document_action RESOLVE_BLOCKING": () => answer(1) };
  const { rewrite } = await openPiece({ blockings, tools });
  await button(/^Document/).click();
  // Two questions are answered from elsewhere, which leaves the soft one and the approval. The
  // user is in the middle of the document row, so the approval must not open by itself.
  answer(2);
  rewrite({ numero_facture: "A2" });
  await expect.element(number()).toHaveValue("A2");
  await expect.element(button(/^Écritures/)).toHaveAttribute("aria-expanded", "false");

  // A question is put back at the front, this time for the user to answer.
  blockings.unshift(question("date_future", "annotation", acknowledge));
  rewrite({ numero_facture: "A2" });
  await expect.element(button("Confirmer")).toBeVisible();
  await userEvent.tab();
  (button("Confirmer").element() as HTMLElement).focus();
  // The button is pressed by key and vanishes with its question, so the focus needs a new place.
  await userEvent.keyboard("{Enter}");
  // After the user's own answer the view moves on: it passes over the soft question, opens the
  // approval, folds the document row and puts the focus on the next row's button.
  await expect.element(button("Valider comptablement")).toBeVisible();
  expect(number().elements()).toEqual([]);
  await expect.element(button(/^Écritures/)).toHaveFocus();
});

test("the next question of a step stands above the notice of the last answer", async () => {
  const { innerWidth, innerHeight } = window;
  // The size is put back afterwards, because other tests check what is in sight and depend on it.
  onTestFinished(() => page.viewport(innerWidth, innerHeight));
  // In a window this low the next question and the notice compete for the same room.
  await page.viewport(1280, 450);
  const blockings = [
    question("untaxed_sale", "qualification", {
      resolution_schema: choices("second_hand", "exempt"),
    }),
  ];
  const fields = { cost: { type: "number", label: "Prix d’achat", required: true } };
  // The description is repeated four times to make the question tall enough to push its button
  // towards the notice.
  const cost = question("second_hand_cost", "qualification", {
    description: "Combien aviez-vous payé ces biens d’occasion\u00a0? ".repeat(4),
    resolution_schema: { layout: "fields", fields },
  });
  const presentation = { _correlation_id: "c1" };
  const answer = () => {
    // The answered question is replaced by another one of the same step, so the view stays in that
    // row.
    blockings.splice(0, 1, cost);
    return { status: "OK", presentation };
  };
  show(() => <Toast.Region />);
  await openPiece({ blockings, tools: { "document_action RESOLVE_BLOCKING": answer } });
  const view = document.querySelector<HTMLElement>(".document-view");
  if (view) view.style.height = "450px";
  await button(/Une question/).click();
  await button("Oui, second_hand").click();
  const notice = page.getByText("Réponse enregistrée");
  await expect.element(notice).toBeVisible();
  const send = button("Valider");
  // Both may still be moving, so the positions are compared until they settle. The lower edge of
  // the button has to be at or above the upper edge of the notice. If the notice isn't found the
  // limit is 0, which a button in sight can't meet, so the check doesn't pass by accident.
  await expect
    .poll(() => {
      const { bottom } = send.element().getBoundingClientRect();
      const toast = notice.element().closest("li");
      return bottom <= (toast?.getBoundingClientRect().top ?? 0);
    })
    .toBe(true);
});

test("an answer that takes its row along leads a click on, too", async () => {
  const blockings = [
    question("immobilisation_pending", "immobilisation", { resolution_schema: choices("expense") }),
    question("accounting_validation_pending", "accounting", {
      resolution_schema: { layout: "acknowledge" },
    }),
  ];
  const answer = () => {
    // With the question gone there is nothing left to show in this row. The focus can't stay on it
    // and has to move to the next question's row.
    blockings.shift();
    return { status: "OK" };
  };
  await openPiece({ blockings, tools: { "document_action RESOLVE_BLOCKING": answer } });
  await button(/^Immobilisation/).click();
  await button("Oui, expense").click();
  await expect.element(button("Valider comptablement")).toBeVisible();
  await expect.element(button(/^Écritures/)).toHaveFocus();
});

// The last value counts the two places where a total could be typed: the question's own field,
// then the button of the amounts in the piece's form. One line of detail gives [1, 0], two lines
// give [0, 1], and both at once would be wrong.
test.each([
  ["one rate are put right in the question's own form", [{ montant_ht: 100 }], [1, 0]],
  ["several rates are put right line by line", [{ montant_ht: 50 }, { montant_ht: 40 }], [0, 1]],
])("amounts of an invoice with %s, never in two forms", async (_, detail_ht, expected) => {
  const field = { type: "number", label: "Montant TTC", required: true };
  const schema = { layout: "fields", fields: { montant_ttc: field } };
  await openPiece({
    data: { numero_facture: "A1", montants: { ttc: 120, detail_ht } },
    blockings: [question("tva_mismatch", "annotation", { resolution_schema: schema })],
  });
  await button(/Une question/).click();
  // Waits until one of the two forms is drawn. Counting earlier could find neither.
  await expect
    .element(
      button(/^Général/)
        .or(page.getByLabelText(/facture/))
        .first(),
    )
    .toBeVisible();
  const forms = [page.getByLabelText("Montant TTC"), button(/^Montants/)];
  expect(forms.map((form) => form.elements().length)).toEqual(expected);
});

test("an answer that the books took and ask about again comes back as they read it", async () => {
  const field = { type: "number", label: "Montant TTC", required: true };
  const schema = { layout: "fields", fields: { montant_ttc: field } };
  const { changes, rewrite } = await openPiece({
    blockings: [question("tva_mismatch", "annotation", { resolution_schema: schema })],
  });
  await button(/Une question/).click();
  const total = page.getByLabelText("Montant TTC");
  await total.fill("250");
  // The piece changes while an answer is being typed, and the typed 250 stays.
  rewrite({ montants: { ttc: 140 } });
  await expect.element(total).toHaveValue("250");
  await button("Valider").click();
  await vi.waitFor(() => expect(changes).toHaveLength(1));
  // The question is still open after the answer, so its form stays on the screen. Now that 250 was
  // sent, it no longer counts as typed, and the form takes over the 240 that the piece holds.
  rewrite({ montants: { ttc: 240 } });
  await expect.element(total).toHaveValue("240,00");
});

test("an answer outlives its folded question, but not for when the books ask again", async () => {
  const fields = { montant_ttc: { type: "number", label: "Montant TTC", required: true } };
  const asked = question("tva_mismatch", "annotation", {
    resolution_schema: { layout: "fields", fields },
  });
  const blockings = [asked];
  const resolve = () => {
    blockings.pop();
    return { status: "OK" };
  };
  const { rewrite } = await openPiece({
    blockings,
    tools: { "document_action RESOLVE_BLOCKING": resolve },
  });
  await button(/Une question/).click();
  const total = page.getByLabelText("Montant TTC");
  await total.fill("250");
  // The question is folded and opened again. The answer is still there, now formatted as 250,00.
  for (const _ of ["folded", "open again"]) await button(/Une question/).click();
  await expect.element(total).toHaveValue("250,00");
  await button("Valider").click();
  await expect.element(button(/Une question/)).not.toBeInTheDocument();
  // The very same question comes back later. Its form has to start from the piece's total of 120;
  // the 250 was sent with the earlier answer and must not be offered again.
  blockings.push(asked);
  rewrite({ montants: { ttc: 120 } });
  await expect.element(total).toHaveValue("120,00");
});

test("a list of answers stays open while somebody else changes the piece", async () => {
  // The extra field turns the answers from single buttons into a form in which the action is
  // picked from a list. That list is what has to stay open.
  const extra = { extra_fields: { new_type: { type: "enum", label: "Nature", options: [] } } };
  const schema = { resolution_schema: { ...choices("keep", "reject"), ...extra } };
  const { rewrite } = await openPiece({
    blockings: [question("classification_autre", "annotation", schema)],
  });
  await button(/Une question/).click();
  await button(/^Action\W*$/).click();
  rewrite({}, { third_party: { id: "t1", name: "Moulins", address: {} } });
  // The party's name in the row shows that the change was drawn while the list was open. The
  // option is then picked without opening the list again.
  await expect.element(button(/^Tiers.*Moulins/)).toBeVisible();
  await page.getByRole("option", { name: "Oui, reject" }).click();
  await expect.element(button(/^Action\W+Oui, reject/)).toBeVisible();
});

/**
 * A deductibility rule that is fully deductible, remembered by default and enabled, unless `more`
 * says otherwise.
 */
const rule = (key: string, title: string, more: object = {}) => ({
  key,
  title,
  default_rate: 100,
  default_memo: true,
  enabled: true,
  deduction_mode: "rate",
  patterns: [],
  ...more,
});
/**
 * A share of 60 that was set by hand under the rule "gift". The tests below spread it and replace
 * what they need.
 */
const qualification = {
  source: "manual",
  rule_key: "gift",
  rate: 60,
  deduction_mode: "rate",
  vat_share: 100,
  applicable_rules: ["gift"],
  applied_rules: ["gift"],
  risk_flags: [],
};

test("a deductibility rule that is chosen brings its own rate, and whether it is remembered", async () => {
  const { changes } = await openPiece({
    blockings: [question("qualification_pending", "qualification")],
    qualification: {
      ...qualification,
      rule_key: null,
      suggested_rule_key: "phone",
      default_memo: true,
      supplier: "Moulins",
      category: "dons",
      suggested_rule_label: "Téléphone",
    },
    tools: {
      "qualification_action LIST_RULES": () => ({
        status: "OK",
        rules: [
          rule("phone", "Téléphone", { enabled: false }),
          rule("home", "Bureau à domicile", { default_rate: 12.5, default_memo: false }),
          ...[1, 2, 3, 4, 5, 6, 7, 8].map((number) => rule(`own${number}`, `Règle ${number}`)),
        ],
      }),
    },
  });
  await button(/Une question/).click();
  const rate = page.getByRole("textbox", { name: "Taux pro" });
  // The rate is brought back to 100 when the field is left with more than that.
  await rate.fill("150");
  await userEvent.tab();
  await expect.element(rate).toHaveValue("100");
  // The suggested rule is already chosen in the form, even though the list of rules has it as not
  // enabled.
  await button(/^Règle.*Téléphone$/).click();
  // Of so many one is found by a word.
  await userEvent.keyboard("domicile{Enter}");
  await button("Valider la qualification").click();
  // The rate of 12.5 and the memo come from the defaults of the chosen rule. The rate that stood
  // in the field before, 100, is replaced along with the rule.
  await vi.waitFor(() =>
    expect(changes).toContainEqual(
      answered("qualification_pending", { rule_key: "home", rate: 12.5, memo: false }),
    ),
  );
});

test("a corrected share says whether the next bills follow it", async () => {
  // This pattern links the supplier and category of the piece to the rule "car", which is why the
  // switch is on at first.
  const patterns = [{ pattern_id: "p", supplier: "Loueur", category: "bail", rate: 100 }];
  const { changes } = await openPiece({
    qualification: {
      ...qualification,
      rule_key: "car",
      supplier: "Loueur",
      category: "bail",
      applicable_rules: ["car", "van"],
    },
    tools: {
      "qualification_action LIST_RULES": () => ({
        status: "OK",
        rules: [rule("car", "Tourisme", { patterns }), rule("van", "Utilitaire")],
      }),
    },
  });
  await button(/^Déductibilité/).click();
  const memory = page.getByRole("switch", { name: /^Mémoriser/ });
  await expect.element(memory).toBeChecked();
  await button(/^Règle.*Tourisme$/).click();
  // Picking another rule saves at once; no button is pressed before the call is checked.
  await page.getByRole("option", { name: "Utilitaire" }).click();
  const sent = () =>
    changes.filter(({ name }) => name.endsWith("SET_RATE")).map(({ params }) => params);
  await vi.waitFor(() => expect(sent()).toMatchObject([{ rule_key: "van", memo: true }]));
  // It rests while the rule is saved.
  await expect.element(memory).toBeEnabled();
  memory.element().focus();
  await userEvent.keyboard(" ");
  // The call names "car" again: nothing in this test writes the rule "van" into the qualification,
  // so the view goes back to what the books hold. The memo is the one thing that this second call
  // changes.
  await vi.waitFor(() => expect(sent().at(-1)).toMatchObject({ rule_key: "car", memo: false }));
});

test("a share that is corrected before the rules are read leaves what is remembered to the books", async () => {
  const { changes } = await openPiece({
    qualification: { ...qualification, supplier: "Loueur", category: "bail" },
    tools: { "qualification_action LIST_RULES": () => ({ status: "ERROR", error: "Occupé" }) },
  });
  await button(/^Déductibilité/).click();
  await page.getByRole("textbox", { name: "Taux pro" }).fill("80");
  await userEvent.tab();
  const corrected = { name: "qualification_action SET_RATE" };
  await vi.waitFor(() => expect(changes).toContainEqual(expect.objectContaining(corrected)));
  const { params } = changes.find(({ name }) => name === corrected.name) ?? {};
  // No memo is sent. The rules couldn't be read, so the view doesn't know whether the share is
  // remembered, and a guess would overwrite that.
  expect(params).toEqual({ doc_id: "d1", rule_key: "gift", rate: 80 });
});

test("a deductible rate that the books refuse isn't shown as theirs", async () => {
  const { changes } = await openPiece({
    qualification,
    tools: {
      "qualification_action LIST_RULES": () => ({ status: "OK", rules: [rule("gift", "Cadeaux")] }),
      "qualification_action SET_RATE": () => ({ status: "ERROR", error: "Période verrouillée" }),
    },
  });
  await button(/^Déductibilité/).click();
  const rate = page.getByRole("textbox", { name: "Taux pro" });
  // The same once more is no choice.
  for (const typed of ["60,0", "80"]) {
    // "60,0" is the same number as the 60 that is there, so leaving the field sends nothing. Of
    // the two entries just the 80 makes a call.
    await rate.fill(typed);
    await userEvent.tab();
  }
  const sent = () => changes.filter(({ name }) => name.endsWith("SET_RATE"));
  await vi.waitFor(() => expect(sent()).toMatchObject([{ params: { rate: 80 } }]));
  // The refused 80 is taken back, and the field shows 60, the rate that the qualification still
  // has.
  await expect.element(rate).toHaveValue("60");
});

test.each([
  ["is refused", "80", "ERROR", []],
  ["can't be read", "8o", "OK", []],
  ["was taken", "80", "OK", ["SET_RATE", "RESOLVE_BLOCKING"]],
])("entries that are approved while a typed rate %s", async (_, typed, status, expected) => {
  // Holds what the books accepted, in the order in which it happened; a refused rate isn't added.
  const taken: string[] = [];
  await openPiece({
    qualification,
    blockings: [
      question("accounting_validation_pending", "accounting", {
        resolution_schema: { layout: "acknowledge" },
      }),
    ],
    tools: {
      "qualification_action LIST_RULES": () => ({ status: "OK", rules: [rule("gift", "Cadeaux")] }),
      "qualification_action SET_RATE": async () => {
        // The delay gives an approval that doesn't wait the time to overtake the rate, which the
        // order in `taken` would then show.
        await new Promise((resolve) => setTimeout(resolve, 50));
        if (status === "OK") taken.push("SET_RATE");
        return { status, error: "Non" };
      },
      "document_action RESOLVE_BLOCKING": () => {
        taken.push("RESOLVE_BLOCKING");
        return { status: "OK" };
      },
    },
  });
  show(() => <Toast.Region />);
  await button(/^Déductibilité/).click();
  await button(/Une question/).click();
  await page.getByRole("textbox", { name: "Taux pro" }).fill(typed);
  // The field isn't left beforehand: the press on the button takes the focus from it, so the rate
  // and the approval start from the same click.
  await button("Valider comptablement").click();
  if (expected.length > 0) await vi.waitFor(() => expect(taken).toEqual(expected));
  else await expect.element(page.getByText("Sauvegardez d'abord vos modifications")).toBeVisible();
  // Checked again at the end, so that an approval in the cases with a message is noticed too. With
  // "80" the rate must come before the approval, and with "8o", written with a letter, neither may
  // happen.
  expect(taken).toEqual(expected);
});

test("an answer that was typed while somebody else gave one is told, not dropped unseen", async () => {
  const fields = { montant_ttc: { type: "number", label: "Montant TTC", required: true } };
  const schema = { resolution_schema: { layout: "fields", fields } };
  const blockings = [question("tva_mismatch", "annotation", schema)];
  const { rewrite } = await openPiece({ blockings });
  await button(/Une question/).click();
  await page.getByRole("textbox", { name: "Montant TTC" }).fill("118,40");
  // The question is answered elsewhere while 118,40 is still being typed. Its form goes away with
  // it, so the value is told in a message that names the field.
  blockings.pop();
  rewrite({ montants: { ttc: 150 } });
  await expect
    .element(page.getByText("Votre saisie n'a pas été enregistrée : Montant TTC 118,40"))
    .toBeVisible();
});

/**
 * A statement that adds up: 100 at the start, 12.5 taken off, 88.5 at the end. Amounts carry no
 * sign here; `sens` tells the direction.
 */
const operations = [
  { type: "SOLDE", sens: "CREDIT", libelle: "Solde initial", montant: 100 },
  { type: "MOUVEMENT", sens: "DEBIT", libelle: "CB MARCHE", montant: 12.5 },
  { type: "SOLDE", sens: "CREDIT", libelle: "Solde final", montant: 88.5 },
].map((one) => ({ ...one, date_operation: "2026-11-03" }));

test.each([
  [
    question("period_mismatch", "annotation", { details: { targets: [["date_facture"]] } }),
    {},
    async () => {
      // The tab counts one marked field, the date that the question names as its target.
      await expect.element(button(/^Général 1/)).toBeVisible();
      await page.getByRole("textbox", { name: "Date facture" }).fill("03/11/2026");
    },
    { date_facture: "2026-11-03" },
  ],
  [
    question("tva_treatment_undetermined", "qualification", {
      details: { targets: [["fiscal_categories"], ["reverse_charge"]] },
      resolution_schema: {
        layout: "fields",
        fields: { fiscal_categories: { type: "list", label: "Catégories fiscales" } },
      },
    }),
    {},
    async () => {
      const choice = page.getByRole("switch", { name: "Autoliquidation" });
      await expect.element(choice).toBeInTheDocument();
      // Clicked by script, as the switch has to be on the page but not necessarily in sight.
      (choice.element() as HTMLElement).click();
    },
    { reverse_charge: true },
  ],
  [
    question("posting_error", "accounting"),
    {},
    async () => {
      // This question names no field, so a button of its own leads to the form of the piece.
      await button("Corriger la pièce").click();
      await number().fill("B2");
    },
    { numero_facture: "B2" },
  ],
  [
    question("balance_mismatch", "annotation", { details: { targets: [["operations"]] } }),
    { nature: "RELEVE_BANCAIRE", data: { operations } },
    async () => {
      // The last amount is the closing balance. The patch sends the list as a whole, and the two
      // empty objects in the expectation stand where the other lines are.
      await button("Éditer le tableau").click();
      await page
        .getByRole("textbox", { name: /^Montant/ })
        .last()
        .fill("87,5");
    },
    { operations: [{}, {}, { montant: 87.5 }] },
  ],
] as const)(
  "the question $code is answered by correcting the piece",
  async (blocking, piece, correct, patch) => {
    const { changes } = await openPiece({ ...piece, blockings: [blocking] });
    await button(/Une question/).click();
    await expect.element(page.getByText("Une question").first()).toBeVisible();
    await correct();
    // The form of the piece and the table of operations name their save button differently, hence
    // the two words.
    await button(/^(Sauvegarder|Enregistrer)$/).click();
    await vi.waitFor(() =>
      expect(changes).toMatchObject([{ params: { patch: { extract_json: patch } } }]),
    );
  },
);

test("lines of a statement that were typed come back after Escape, until they are given up", async () => {
  await openPiece({ nature: "RELEVE_BANCAIRE", data: { operations } });
  const amount = page.getByRole("textbox", { name: "Montant, ligne 2" });
  await button(/^Opérations/).click();
  await button("Éditer le tableau").click();
  // In the table a debit is typed with a minus sign.
  await amount.fill("-15");
  // Escape closes the table but keeps its lines, which the next button brings back. The minus on
  // the screen is the sign U+2212 and not the hyphen that was typed.
  await userEvent.keyboard("{Escape}");
  await button("Reprendre les corrections").click();
  await expect.element(amount).toHaveValue("\u221215,00");
  // Giving up is final: the table starts again from the saved 12.5, shown as −12,50.
  await button("Annuler").click();
  await button("Éditer le tableau").click();
  await expect.element(amount).toHaveValue("\u221212,50");
  // Nothing was changed this time, so Escape simply closes the table.
  await userEvent.keyboard("{Escape}");
  await expect.element(amount).not.toBeInTheDocument();
});

test("lines of a statement that are being saved wait for that, also in a tab that was opened again", async () => {
  const [isReady, answer] = later<void>();
  const { changes, rewrite, showTab } = await openPiece({
    nature: "RELEVE_BANCAIRE",
    data: { operations },
    tools: {
      "entity_action PATCH": async ({ patch }) => {
        await isReady;
        rewrite(recordOf(recordOf(patch).extract_json));
        return { status: "OK" };
      },
    },
  });
  const amount = page.getByRole("textbox", { name: "Montant, ligne 2" });
  await button(/^Opérations/).click();
  await button("Éditer le tableau").click();
  await amount.fill("-15");
  await button("Enregistrer").click();
  await vi.waitFor(() => expect(changes).toHaveLength(1));
  // While the save runs the table lies inside an inert element, so neither keys nor clicks can
  // change a line that is already on its way.
  expect(amount.element().closest("[inert]")).not.toBeNull();
  // Escape still closes the table during the save. The lines can't be taken up again before the
  // answer, neither now nor in the tab that is opened anew below.
  await userEvent.keyboard("{Escape}");
  await expect.element(button("Reprendre les corrections")).toBeDisabled();
  showTab(false);
  showTab(true);
  await button(/^Opérations/).click();
  await expect.element(button("Reprendre les corrections")).toBeDisabled();
  answer();
  // The button now says "Éditer", as the saved lines are no longer a draft. The table starts from
  // the saved −15,00.
  await button("Éditer le tableau").click();
  await expect.element(amount).toHaveValue("\u221215,00");
  await amount.fill("-16");
  await button("Enregistrer").click();
  // Once the table has closed after the save, the focus goes back to the button that opened it.
  await expect.element(button("Éditer le tableau")).toHaveFocus();
  expect(changes).toHaveLength(2);
});

test("a poste that was added, named and filled comes back after Escape and is saved with its balance", async () => {
  const { changes } = await openPiece({ nature: "RELEVE_BANCAIRE", data: { operations } });
  await button(/^Opérations/).click();
  await button("Éditer le tableau").click();
  await button("Ajouter un poste").click();
  await page.getByRole("textbox", { name: "Nom du poste Nouveau poste" }).fill("Carte");
  await page.getByRole("textbox", { name: "Date, ligne 5" }).fill("30/11/2026");
  await page.getByRole("textbox", { name: "Montant, ligne 5" }).fill("-12,5");
  await userEvent.keyboard("{Escape}");
  await button("Reprendre les corrections").click();
  await button("Enregistrer").click();
  // The typed −12,5 is stored as 12.5 with the direction DEBIT, just as the other lines keep their
  // amounts without a sign.
  const balance = { type: "SOLDE", poste: "Carte", libelle: "Solde final", sens: "DEBIT" };
  const added = { ...balance, date_operation: "2026-11-30", montant: 12.5 };
  await vi.waitFor(() =>
    expect(changes).toMatchObject([
      { params: { patch: { extract_json: { operations: [...operations, added] } } } },
    ]),
  );
});

test("lines of a statement are added and taken out by keys, and an unused one holds nothing back", async () => {
  const { changes } = await openPiece({ nature: "RELEVE_BANCAIRE", data: { operations } });
  await button(/^Opérations/).click();
  await button("Éditer le tableau").click();
  // The label of the focused element tells both the field and the line, so it shows where the keys
  // would go next.
  const focused = () => document.activeElement?.getAttribute("aria-label");
  await expect.element(button("Ligne").first()).toBeVisible();
  const add = button("Ligne").first().element() as HTMLElement;
  for (const place of [3, 4]) {
    add.focus();
    await userEvent.keyboard("{Enter}");
    await vi.waitFor(() => expect(focused()).toBe(`Date, ligne ${place}`));
  }
  (button("Supprimer la ligne 2").element() as HTMLElement).focus();
  await userEvent.keyboard("{Enter}");
  await vi.waitFor(() => expect(focused()).toBe("Supprimer la ligne 2"));
  for (const field of ["Date", "Montant"]) {
    await page.getByRole("textbox", { name: `${field}, ligne 1` }).fill("");
  }
  await button("Supprimer la ligne 1").click();
  await button("Enregistrer").click();
  // Both added lines are still empty at this point. They are left out of the save instead of being
  // refused, and the closing balance is all that remains.
  const patch = { extract_json: { operations: [operations[2]] } };
  await vi.waitFor(() => expect(changes).toMatchObject([{ params: { patch } }]));
});

test("movements are sorted beside their statement too, where no room is left for columns", async () => {
  await openPiece({ nature: "RELEVE_BANCAIRE", data: { operations } });
  await button(/^Opérations/).click();
  // Row 0 holds the headings, so this is the first line of the table.
  const first = page.getByRole("row").nth(1);
  await expect.element(first).toHaveTextContent("Solde initial");
  await button("Montant").click();
  // The movement of 12.5 is the smallest of the three amounts, with its sign or without.
  await expect.element(first).toHaveTextContent("CB MARCHE");
});

/**
 * A bank movement that is neither posted nor part of a reconciliation group.
 */
const movement = (id: string, label: string) => ({
  id,
  label,
  amount: -20,
  operation_date: "2026-11-04",
  metadata: {},
  group_id: null,
  accounting_workflow_status: "unposted",
  header_id: null,
  accounting_header_id: null,
});
/**
 * One movement, t1, has a label of its own. That tells it from the other 39 and makes its place in
 * the list checkable.
 */
const movements = Array.from({ length: 40 }, (_, day) =>
  movement(`t${day}`, day === 1 ? "CB TAXI" : "CB CAFE"),
);

test("whoever says that a piece is lost hears that it was found meanwhile, and keeps what he typed", async () => {
  const linked = { bank_transactions: [movement("t1", "CB CAFE")] };
  const item = { id: "i1", role: "PAYMENT", amount: 20, doc_id: "d2", metadata: {} };
  const group = { id: "g1", txn_id: "t1", source_kind: "BANK", metadata: {}, items: [item] };
  const told: unknown[] = [];
  const { rewrite } = await openPiece({
    nature: "RELEVE_BANCAIRE",
    linked,
    tools: {
      "reconciliation_action MARK_TXN_LOST": ({ known_items, replaced_group_id }) => {
        // Keeps what each attempt says about the state it builds on: the items it knew, and the
        // group it would replace.
        told.push([known_items, replaced_group_id]);
        return told.length === 1
          ? { status: "ERROR", code: "outdated", error: "Noté entre-temps : 20,00 €" }
          : { status: "OK" };
      },
    },
  });
  await button(/^Rapprochements/).click();
  await button("À rapprocher").click();
  await button("Ajouter : Sans pièce").click();
  await button(/^Sans pièce, ligne/).click();
  await page.getByRole("option", { name: /^Pièce perdue/ }).click();
  const reason = page.getByRole("textbox", { name: "Justification" });
  await reason.fill("Tombée à l'eau");
  // A payment is found for the movement while its form is open. "Rapproché" on the screen shows
  // that this has been drawn.
  rewrite({}, { ...linked, reconciliation_groups: [group] });
  await expect.element(page.getByText("Rapproché", { exact: true })).toBeInTheDocument();
  await button("Rapprocher").click();
  await expect.element(page.getByRole("alert")).toHaveTextContent("Noté entre-temps : 20,00 €");
  await userEvent.keyboard("{Escape}");
  await expect.element(reason).not.toBeInTheDocument();

  // The way back into the form is another one now, because the movement has a group. The typed
  // reason is still there.
  await button("Actions sur l'opération CB CAFE").click();
  await page.getByRole("menuitem", { name: "Gérer le rapprochement" }).click();
  await expect.element(reason).toHaveValue("Tombée à l'eau");
  await button("Enregistrer").click();
  await vi.waitFor(() =>
    expect(told).toEqual([
      [[], undefined],
      [["i1"], "g1"],
    ]),
  );
});

test("a statement opens at the payment that one came to explain", async () => {
  await openPiece({ nature: "RELEVE_BANCAIRE", linked: { bank_transactions: movements } });
  await button(/^Rapprochements/).click();
  await expect.element(page.getByText("CB TAXI")).toBeVisible();
  // The view is scrolled to its end first, so that the movement comes into sight through the lead
  // and not because it was there already.
  document.querySelector(".document-view-scroll")?.scrollTo(0, 10_000);
  leadToPlace({ docId: "d1", section: "reconciliation", movement: "t1" });
  // The movement was the second in its list and is now in the first line below the headings. The
  // focus is on the button that starts its reconciliation.
  await expect.element(page.getByRole("row").nth(1)).toHaveTextContent("CB TAXI");
  await expect.element(button("À rapprocher").first()).toHaveFocus();
  await expect.element(page.getByText("CB TAXI")).toBeInViewport();
});

test("the same, where it was open since before it could be explained", async () => {
  // The step can't be opened yet with this status, and there are no movements to lead to.
  const reconciliation = { status: "not_yet", has_data: false, skipped: false, skipped_codes: [] };
  const linked: Record<string, unknown> = { sections: { reconciliation } };
  // Sixty lines make the open table long enough to keep the row below it off the screen.
  const many = Array.from({ length: 60 }, () => operations[1]);
  await openPiece({ nature: "RELEVE_BANCAIRE", data: { operations: many }, linked });
  await button(/^Opérations/).click();
  await expect.element(page.getByText("CB MARCHE").first()).toBeVisible();
  // The data changes in place and no rewrite announces it, so the lead has to work although the
  // step wasn't there when the view was drawn.
  Object.assign(linked, { bank_transactions: movements, sections: {} });
  leadToPlace({ docId: "d1", section: "reconciliation", movement: "t1" });
  await expect.element(page.getByText("CB TAXI")).toBeInViewport();
});

test("the same, in a tab that comes into sight only then", async () => {
  const many = Array.from({ length: 60 }, () => operations[1]);
  const linked = { bank_transactions: movements };
  await openPiece({ nature: "RELEVE_BANCAIRE", data: { operations: many }, linked });
  await button(/^Opérations/).click();
  await expect.element(page.getByText("CB MARCHE").first()).toBeVisible();
  // The parent of the view plays the tab, which is hidden before the lead is given.
  const tab = document.querySelector<HTMLElement>(".document-view")?.parentElement;
  if (tab) tab.hidden = true;
  leadToPlace({ docId: "d1", section: "reconciliation", movement: "t1" });
  // Gives the lead time to act while nothing has a size or can be scrolled to. It must not be used
  // up by then, but still work when the tab is shown.
  await pause(200);
  if (tab) tab.hidden = false;
  await expect.element(page.getByText("CB TAXI"), { timeout: 3000 }).toBeInViewport();
});

test("whoever was led to a step finds it open, however late the piece comes", async () => {
  // The lead is given before the piece is there, so it has to be kept until the view can follow
  // it.
  leadToPlace({ docId: "d1", section: "comptabilisation" });
  await openPiece();
  await expect.element(button(/^Écritures/)).toHaveAttribute("aria-expanded", "true");
});

test("a statement that lacks its IBAN opens there, and not at its movements", async () => {
  // The question points at the IBAN. The same section also covers the operations, which would be
  // the wrong row to open.
  const missing = question("iban_missing", "annotation", { details: { targets: [["iban"]] } });
  const statement = { nature: "RELEVE_BANCAIRE", data: { operations } } as const;
  leadToPlace({ docId: "d1", section: "annotation" });
  await openPiece({ ...statement, blockings: [missing] });
  await expect.element(page.getByText("Une question").first()).toBeVisible();
  await expect.element(button(/^Opérations/)).toHaveAttribute("aria-expanded", "false");
});

test("whoever opens what he has just written finds the question that holds it up", async () => {
  // "asked" names no step; the view finds the one that holds the open question.
  leadToPlace({ docId: "d1", section: "asked" });
  await openPiece({ blockings: [question("advance_to_deduct", "qualification")] });
  await expect.element(page.getByText("Une question").first()).toBeVisible();
});

test("a step that came only since the tab was drawn opens too", async () => {
  // Builds the state of the accounting step alone, so that the test can switch it from not yet
  // possible to applicable.
  const sections = (status: string) => ({
    sections: { accounting: { status, has_data: false, skipped: false, skipped_codes: [] } },
  });
  const { rewrite } = await openPiece({ linked: sections("not_yet") });
  // The view has to be drawn with the old status first, otherwise the step wouldn't be one that
  // came later.
  await expect.element(button("Actions du document")).toBeVisible();
  rewrite({}, sections("applicable"));
  leadToPlace({ docId: "d1", section: "comptabilisation" });
  await expect.element(button(/^Écritures/)).toHaveAttribute("aria-expanded", "true");
});

test("a click on an approved payment asks before it takes it back", async () => {
  // The entry is tied to the movement by `source_txn_id`, and the movement names the entry in
  // turn. The id e1 is what the reversal has to send.
  const header = { id: "e1", source_txn_id: "t1", decision: "APPROVED", journal_code: "BQ" };
  const movement = {
    id: "t1",
    label: "PRLV LOYER",
    amount: -1380,
    operation_date: "2026-10-10",
    accounting_workflow_status: "approved",
    header_id: "e1",
    accounting_header_id: "e1",
    metadata: {},
    group_id: "g1",
  };
  const { changes } = await openPiece({
    nature: "RELEVE_BANCAIRE",
    linked: { bank_transactions: [movement], journal_entries: [{ header, lines: [] }] },
  });
  await button(/opérations? comptabilisée/).click();
  await button("Contrepasser l'écriture").click();
  // The question has to name the movement and its amount, so that the user can tell which payment
  // is about to be taken back.
  await expect
    .element(page.getByRole("dialog"))
    .toHaveAccessibleDescription(/PRLV LOYER.*−1 380,00.*Son écriture/);
  expect(changes).toEqual([]);
  // Looked up inside the dialog, since the button that opened it begins with the same word.
  await page.getByRole("dialog").getByRole("button", { name: "Contrepasser" }).click();
  await vi.waitFor(() => expect(changes).toMatchObject([{ params: { header_id: "e1" } }]));
});

test("a payment on the wrong invoice is taken back from there, once its entry is approved", async () => {
  const group = {
    id: "g1",
    txn_id: "t1",
    source_kind: "BANK",
    metadata: {},
    transaction: { label: "VIR MOULINS", amount: -120 },
    items: [{ id: "i1", role: "PAYMENT", amount: 120, doc_id: "d1", metadata: {} }],
    booked: { header_id: "e1", count: 1 },
  };
  const { changes } = await openPiece({ linked: { reconciliation_groups: [group] } });
  await button(/^Rapprochements/).click();
  await button("Contrepasser le paiement").click();
  // The entry of this payment is approved, so the form to correct it isn't offered beside the
  // reversal. `query` gives null for what isn't there, without waiting or throwing.
  expect(button("Gérer le rapprochement").query()).toBeNull();
  await page.getByRole("dialog").getByRole("button", { name: "Contrepasser" }).click();
  await vi.waitFor(() => expect(changes).toMatchObject([{ params: { header_id: "e1" } }]));
});

test("a payment that was noted though both answers were lost is told as soon as it is sent again", async () => {
  let open = [{ id: "t1", date: "2026-11-05", label: "VIR MOULINS", amount: -120 }];
  let sent = 0;
  const { rewrite } = await openPiece({
    tools: {
      query: () => ({ rows: open }),
      "reconciliation_action FIND_TRANSACTIONS_FOR_DOC": () => ({ candidates: [] }),
      "reconciliation_action RECONCILE_DOC": () => {
        // The payment is noted at the first call, whatever its answer says. From then on the
        // movement is no longer among the open ones.
        open = [];
        sent += 1;
        // The outcome of the first two calls stays unknown. The third learns that the payment has
        // been noted.
        return sent < 3
          ? { status: "ERROR", code: "unknown_outcome", error: "request timed out" }
          : { status: "ERROR", code: "outdated", error: "Noté entre-temps" };
      },
    },
  });
  await button(/^Rapprochements/).click();
  await button("Rapprocher un règlement").click();
  await button("Transaction bancaire, ligne 1").click();
  await page.getByRole("option", { name: /VIR MOULINS/ }).click();
  await button("Rapprocher").click();
  await expect.element(page.getByRole("alert")).toHaveTextContent("ne répond pas");
  rewrite({ montants: { ttc: 120 } });
  await button("Rapprocher").click();
  // Here "outdated" follows on calls whose outcome was unknown, so the payment in the way is the
  // user's own. The form closes instead of blaming somebody else.
  await expect.element(button("Rapprocher un règlement")).toBeVisible();
});

test("a payment can be taken whose statement came while one was asked for it", async () => {
  // Read at each call, so the list can fill up while the form is open.
  let candidates: object[] = [];
  const { changes, rewrite } = await openPiece({
    tools: {
      "reconciliation_action FIND_TRANSACTIONS_FOR_DOC": () => ({ status: "OK", candidates }),
    },
  });
  await button(/^Rapprochements/).click();
  await button("Rapprocher un règlement").click();
  // The form came up with an amount to type and no payment, because there was none to propose.
  await expect.element(page.getByRole("textbox", { name: "Montant, ligne 1" })).toBeVisible();
  // A payment of 100 on a piece of 120 is 20 short, hence the difference of −20 and no exact
  // match.
  const payment = { label: "VIR MOULINS", value_date: "2026-11-05", amount_eur: -100, diff: -20 };
  candidates = [{ txn_id: "t1", ...payment, exact: false, evidence_ok: true }];
  rewrite({ montants: { ttc: 120 } });
  // Without `exact` the name would also fit longer ones such as "Ajouter : Compte personnel".
  await page.getByRole("button", { name: "Ajouter", exact: true }).click();
  await button("Rapprocher").click();
  const sent = () => changes.find(({ name }) => name === "reconciliation_action RECONCILE_DOC");
  await vi.waitFor(() =>
    expect(sent()?.params.lignes).toEqual([{ type: "TXN", txn_id: "t1", amount: 100 }]),
  );
});

test("what is typed after a way to pay was added replaces the amount that it proposes", async () => {
  const { changes } = await openPiece({
    tools: { "reconciliation_action FIND_TRANSACTIONS_FOR_DOC": () => ({ candidates: [] }) },
  });
  await button(/^Rapprochements/).click();
  await button("Rapprocher un règlement").click();
  await button(/Compte personnel/).click();
  // No field is clicked first. Adding the line has put the cursor on its amount with the proposal
  // selected, so the 40 replaces it and isn't appended.
  await userEvent.keyboard("40");
  await button("Rapprocher").click();
  const sent = () => changes.find(({ name }) => name === "reconciliation_action RECONCILE_DOC");
  await vi.waitFor(() => expect(sent()?.params.lignes).toMatchObject([{ amount: 40 }]));
});

test.each([
  ["entretien_reparation", true],
  ["loyer", false],
])("an insurer may have paid for %s: %s", async (accounting_category, isOffered) => {
  // Its side was read as nothing by the tests before.
  announce("tolvo-db-changed", {});
  const { changes } = await openPiece({
    data: { accounting_category, montants: { ttc: 120 } },
    tools: {
      query: () => ({ rows: [{ id: "t1", label: "VIR MOULINS", amount: -20, sign: -1 }] }),
      "reconciliation_action FIND_TRANSACTIONS_FOR_DOC": () => ({ candidates: [] }),
    },
  });
  await button(/^Rapprochements/).click();
  await button("Rapprocher un règlement").click();
  // This way to pay is offered in both cases. Once it is there the list has been drawn, and the
  // insurer's absence in the second case means something.
  await expect.element(button(/Ajouter.*Compte personnel/)).toBeVisible();
  if (!isOffered) return expect(button(/Ajouter.*Assurance/).query()).toBeNull();
  await button(/Ajouter.*Assurance/).click();
  await button("Rapprocher").click();
  const sent = () => changes.find(({ name }) => name === "reconciliation_action RECONCILE_DOC");
  // The line takes the whole total of 120 as its amount, without typing.
  await vi.waitFor(() =>
    expect(sent()?.params.lignes).toMatchObject([{ type: "INSURER", amount: 120 }]),
  );
});

test.each([
  [-117.6, true],
  [-100, false],
])("%d € paid of 120 leave a discount: %s", async (amount, isOffered) => {
  // What was read of the payments by earlier tests is dropped, so that the query below is asked
  // again.
  announce("tolvo-db-changed", {});
  // Of 120 the first amount leaves 2.40 open, which is 2 %. The second leaves 20, about a sixth,
  // and that isn't offered as a discount.
  const movement = { id: "t1", label: "VIR MOULINS", date: "2026-11-20", amount, sign: -1 };
  await openPiece({
    tools: {
      query: () => ({ rows: [{ ...movement, account: "44566" }] }),
      "reconciliation_action FIND_TRANSACTIONS_FOR_DOC": () => ({ candidates: [] }),
    },
  });
  const written = vi.fn();
  // `listen` gives back the function that ends the listening, which runs when the test is over,
  // however it ends.
  onTestFinished(listen("tolvo-write-entry", written));
  await button(/^Rapprochements/).click();
  await button("Rapprocher un règlement").click();
  await button("Transaction bancaire, ligne 1").click();
  await page.getByRole("option", { name: /VIR MOULINS/ }).click();
  // The button can be used once the movement has been taken over. Checking for the discount
  // earlier could miss it, or find it missing for the wrong reason.
  await expect.element(button("Rapprocher")).toBeEnabled();
  if (!isOffered) return expect(button("Passer l'escompte").query()).toBeNull();
  await button("Passer l'escompte").click();
  // The entry isn't written here: the view asks for its form by an event, with the date of the
  // payment as the date of the piece.
  expect(written).toHaveBeenCalledWith(
    expect.objectContaining({ type_od: "escompte_obtenu", date_piece: "2026-11-20" }),
  );
});

test("payments that can't be read aren't waited for", async () => {
  // Nothing is known of them yet.
  announce("tolvo-db-changed", {});
  await openPiece({ tools: { query: () => ({ status: "ERROR", message: "Base arrêtée" }) } });
  await button(/^Rapprochements/).click();
  await button("Rapprocher un règlement").click();
  // The failed reading has to show as an alert; otherwise the form would go on waiting for a list
  // that doesn't come.
  await expect.element(page.getByRole("alert")).toHaveTextContent("Base arrêtée");
});

test("equipment to record is described already; a double leads to the other piece", async () => {
  show(() => <Toast.Region />);
  const asked: unknown[] = [];
  // Collects the pieces that the view asks to open. The function that comes back ends the
  // listening once this has been checked.
  const stop = listen("tolvo-open-document", ({ doc_id }) => void asked.push(doc_id));
  // The question brings these values along, and the form for the equipment starts from them.
  const context = {
    label: "Pétrin",
    account_code: "2154",
    acquisition_date: "2026-10-14",
    acquisition_amount: 2060,
  };
  const { changes } = await openPiece({
    blockings: [
      question("immobilisation_pending", "immobilisation", {
        description: "Une immobilisation",
        details: { context },
        resolution_schema: choices("expense"),
      }),
      question("duplicate_suspect", "annotation", {
        details: { context: { other_document_id: "d2" } },
        resolution_schema: choices("keep"),
      }),
    ],
    tools: {
      query: () => ({ rows: [{ value: "2154", label: "Matériel", useful_life_months: "36" }] }),
      "entity_action CREATE": () => ({ status: "OK", id: "fa1", to_check: ["Déjà en charges."] }),
    },
  });
  await button(/Une question/).click();
  await button("Voir l'autre pièce").click();
  // The id comes from the context of the question about the double, where it is
  // `other_document_id`.
  expect(asked).toEqual(["d2"]);
  stop();

  await button(/Une immobilisation/).click();
  await expect.element(page.getByRole("textbox", { name: "Libellé" })).toHaveValue("Pétrin");
  // Enter in another row is no answer to this one.
  await number().click();
  await userEvent.keyboard("{Enter}");
  await page.getByRole("textbox", { name: "Libellé" }).click();
  await userEvent.keyboard("{Enter}");
  // Exactly one call is expected, so the Enter in the document row above made none. The equipment
  // is created from the proposed values, with the piece as its source.
  await vi.waitFor(() =>
    expect(changes).toMatchObject([
      { name: "entity_action CREATE", params: { ...context, source_doc_id: "d1" } },
    ]),
  );
  // What the answer leaves to check is shown to the user although the creation succeeded.
  await expect.element(page.getByText("Déjà en charges.")).toBeVisible();
});

test("equipment that was taken for a charge knows its account too, once its owner thinks again", async () => {
  // No question proposes an account in this test. The row of the query brings it, and the form
  // shows its label, not its number.
  const rows = [{ account_code: "2154", value: "2154", label: "Matériel" }];
  await openPiece({ tools: { query: () => ({ rows }) } });
  await button("Actions du document").click();
  await page.getByRole("menuitem", { name: "Ajouter une immobilisation" }).click();
  await expect
    .element(page.getByRole("button", { name: /^Compte d'immo/ }))
    .toHaveTextContent("Matériel");
});

test("equipment that is being described follows what is put right in its piece", async () => {
  const context = { label: "Pétrin", acquisition_amount: 2060 };
  const asked = question("immobilisation_pending", "immobilisation", {
    description: "Une immobilisation",
    details: { context },
  });
  const { rewrite } = await openPiece({ blockings: [asked] });
  await button(/Une immobilisation/).click();
  const label = page.getByRole("textbox", { name: "Libellé" });
  await label.fill("Pétrin à spirale");
  // The context is changed in place, inside the question that the piece already has, and the
  // rewrite makes the view read it again.
  Object.assign(context, { label: "Four", acquisition_amount: 2400 });
  rewrite({ montants: { ttc: 2880 } });
  // The amount wasn't touched, so it follows the piece from 2060 to 2400. The label was typed by
  // the user and keeps his words, although the piece now says "Four".
  await expect
    .element(page.getByRole("textbox", { name: "Montant d'acquisition" }))
    .toHaveValue("2\u202f400,00");
  await expect.element(label).toHaveValue("Pétrin à spirale");
});

test("a record that isn't taken says so at its fields and lines", async () => {
  await openPiece({
    tools: {
      "entity_action CREATE": () => ({
        status: "ERROR",
        error: "Refusé",
        validation_errors: [
          { loc: ["label"], msg: "Texte trop long" },
          { loc: ["echeances", 0, "amount"], msg: "Montant positif attendu" },
        ],
      }),
    },
  });
  await enterContract();
  // Elsewhere, without the calendar over the lines.
  await page.getByRole("textbox", { name: "Montant périodique" }).fill("5");
  await button("Ajouter une ligne").click();
  await page.getByRole("textbox", { name: "Date, ligne 1" }).fill("01/11/2026");
  await page.getByRole("textbox", { name: "Montant, ligne 1" }).fill("-5");
  await button("Sauvegarder").click();
  await expect.element(page.getByText("Texte trop long")).toBeVisible();
  await expect.element(page.getByText("Montant positif attendu")).toBeVisible();
  // Of the two refused places the first in the form takes the focus.
  await expect.element(page.getByRole("textbox", { name: "Libellé" }), inTime).toHaveFocus();
});

test("equipment that is being described outlives a visit to another company", async () => {
  const piece = {
    items: {},
    blockings: [
      question("immobilisation_pending", "immobilisation", {
        description: "Une immobilisation",
        details: { context: { label: "Pétrin" } },
      }),
    ],
  };
  const label = page.getByRole("textbox", { name: "Libellé" });
  const { close } = await openPiece(piece);
  await button(/Une immobilisation/).click();
  await label.fill("Pétrin à spirale");
  // The change of company is announced while the piece is still open, as when one switches with
  // the tab in place. The draft must outlive both this and the close.
  announce("tolvo-company-scope-changed", { mode: "company", siren: "732829320" });
  close();
  // The same object is given again with its `items`, where the typed label has to be.
  await openPiece(piece);
  await button(/Une immobilisation/).click();
  await expect.element(label).toHaveValue("Pétrin à spirale");
});

test("a date outside of the open books leads to the periods", async () => {
  const asked: unknown[] = [];
  // The view asks for the settings by an event; the test keeps the tab that it names.
  const stop = listen("tolvo-open-settings", ({ tab }) => void asked.push(tab));
  await openPiece({ blockings: [question("period_mismatch", "annotation")] });
  await button(/Une question/).click();
  await button("Voir les périodes").click();
  expect(asked).toEqual(["periods"]);
  stop();
});

/**
 * A piece of equipment that came from document d1. The tests below add its status, and the
 * disposal where there is one.
 */
const mixer = {
  id: "a1",
  label: "Pétrin",
  acquisition_date: "2026-01-05",
  acquisition_amount: 2000,
  account_code: "215400",
  useful_life_months: 60,
  depreciation_method: "LINEAR",
  residual_value: 0,
  source_doc_id: "d1",
  schedule: [],
};

test("equipment that was sold tells when and for how much instead of a value", async () => {
  const asset = {
    ...mixer,
    status: "DISPOSED",
    disposal_date: "2026-11-20",
    disposal_amount: 800,
  };
  await openPiece({ linked: { fixed_assets: [asset] } });
  await button(/^Immobilisation/).click();
  // The date and the price of the sale take the place of the current value, which sold equipment
  // no longer has.
  await expect.element(page.getByText("Cédée le 20 nov. 2026 pour 800,00 €")).toBeVisible();
});

test("equipment whose bill is approved is put right in its register, without taking the bill back", async () => {
  const asset = {
    ...mixer,
    status: "ACTIVE",
  };
  // The approved entry closes the bill to corrections, while the record of the equipment remains
  // open to them.
  const header = { decision: "APPROVED", journal_code: "AC", total_debit: 120 };
  const opened: string[] = [];
  const stop = listen("tolvo-open-view", ({ name }) => void opened.push(name));
  await openPiece({
    linked: { fixed_assets: [asset], journal_entries: [{ header, lines: [] }] },
  });
  await button(/^Immobilisation/).click();
  await button(/Corriger sa fiche/).click();
  // The view leads to the register and doesn't ask for a reversal of the bill.
  expect(opened).toEqual(["immobilisations"]);
  stop();
});

test("a sale tells what it sold, and takes another answer", async () => {
  const patches: unknown[] = [];
  await openPiece({
    nature: "FACTURE_CLIENT",
    linked: { sold_assets: [{ id: "a1", label: "Four" }] },
    tools: {
      "entity_action PATCH": (params) => {
        patches.push(params);
        return { status: "OK" };
      },
    },
  });
  await button(/^Immobilisation/).click();
  await button("Ce n'est pas celle-ci").click();
  // The correction goes to the equipment a1 and not to the piece: taking away its disposal date
  // means that it wasn't sold after all.
  await expect.poll(() => patches).toMatchObject([{ id: "a1", patch: { disposal_date: null } }]);
});

test("an invoice that still bears its customer's former name says so where he is renamed, and leads to its form", async () => {
  const asked: string[] = [];
  onTestFinished(listen("tolvo-correct-piece", ({ doc_id }) => void asked.push(doc_id)));
  const written = (nom: string) => ({ receiver: { nom } });
  // The record of the customer has the new name, while the invoice was written with the old one.
  const linked = { third_party: { id: "p1", name: "Commune de Givors", role: "CLIENT" } };
  const { rewrite } = await openPiece({
    nature: "FACTURE_CLIENT",
    isGenerated: true,
    linked,
    data: written("Mairie de Givors"),
  });
  await page.getByText("Commune de Givors").click();
  await expect.element(page.getByText("adressée à « Mairie de Givors »")).toBeVisible();
  await button("Modifier la facture").click();
  expect(asked).toEqual(["d1"]);
  // As soon as both names agree the hint goes, without the row being opened again.
  rewrite(written("Commune de Givors"));
  await expect.element(page.getByText("La facture porte un autre nom")).not.toBeInTheDocument();
});

test("corrections of what was read go with it when a piece is to be read anew, which can be taken back", async () => {
  show(() => <Toast.Region />);
  const { changes } = await openPiece({
    tools: {
      "entity_action RECLASSIFY_DOCUMENT": () => ({
        status: "OK",
        segments_to_annotate: [{ type: "FRAIS", segment_id: "d1" }],
        presentation: { _correlation_id: "act_3" },
      }),
    },
  });
  await button(/^Document/).click();
  await number().fill("B2");
  await button("Actions du document").click();
  await page.getByRole("menuitem", { name: "Reclasser le document" }).click();
  await button(/^Nature/).click();
  await page.getByRole("option", { name: "Note de frais" }).click();
  await button("Reclasser").click();
  // The dialog and the bar of unsaved corrections must both be gone first. The bar has an
  // "Annuler" of its own, and the next press is meant for the one in the notice.
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
  await expect.element(button("Sauvegarder")).not.toBeInTheDocument();
  await button("Annuler").click();
  // The undo names the reclassification, whose answer brought this id.
  const undo = { name: "undo_action UNDO", params: { correlation_id: "act_3" } };
  await vi.waitFor(() => expect(changes.at(-1)).toEqual(undo));
});

test("whoever takes a piece back reads how many entries that made, and what is left to look at", async () => {
  show(() => <Toast.Region />);
  const header = { decision: "APPROVED", journal_code: "AC", total_debit: 120 };
  // Two approved entries, so that the dialog has a number to tell.
  const journal_entries = ["e1", "e2"].map((id) => ({ header: { ...header, id }, lines: [] }));
  const { changes } = await openPiece({
    linked: { journal_entries },
    tools: {
      "accounting_action REVERSE_DOCUMENT_ENTRIES": () => ({
        status: "OK",
        output: { data: { reversed_count: 2 } },
        to_check: ["Son règlement reste comptabilisé."],
      }),
    },
  });
  // Whoever opens a row to correct it finds the way there.
  await button(/^Document/).click();
  await button("Contrepasser la pièce").click();
  // Nothing goes out before the dialog is confirmed, and its text says beforehand how many entries
  // are concerned.
  expect(changes).toEqual([]);
  await expect.element(page.getByRole("dialog")).toHaveAccessibleDescription(/Ses 2 écritures/);
  await page.getByRole("dialog").getByRole("button", { name: "Contrepasser" }).click();
  // The notice joins the count from the answer with what is left to check, so the payment that
  // stays booked isn't overlooked.
  await expect
    .element(page.getByText("2 OD d'extourne ont été créées. Son règlement reste comptabilisé."))
    .toBeVisible();
});

test("a piece that was taken back by a slip says that the books lack it, and goes back as it stands", async () => {
  const { changes } = await openPiece({ stage: "reversed" });
  await expect.element(page.getByText(/n'est plus dans vos comptes/)).toBeVisible();
  await button("Comptabiliser à nouveau").click();
  // The patch is empty: it changes no field, and the save itself is what sends the piece on its
  // way again.
  await vi.waitFor(() =>
    expect(changes).toContainEqual({
      name: "entity_action PATCH",
      params: { id: "f1", patch: { extract_json: {} } },
    }),
  );
});

test("corrections that were dropped by a slip come back from the notice", async () => {
  show(() => <Toast.Region />);
  await openPiece({});
  await button(/^Document/).click();
  await number().fill("B2");
  // This button belongs to the bar of corrections and drops them without asking. The notice that
  // follows offers the way back.
  await button("Annuler").click();
  await expect.element(number()).not.toHaveValue("B2");
  await button("Rétablir").click();
  await expect.element(number()).toHaveValue("B2");
  // The restored correction is dropped once more, so that no draft is left for the tests that come
  // after.
  await button("Annuler").click();
});

test("an answer that was clicked by haste is taken back from its notice", async () => {
  show(() => <Toast.Region />);
  const asked = { resolution_schema: choices("keep", "reject") };
  const { changes } = await openPiece({
    blockings: [question("duplicate_suspect", "annotation", asked)],
    tools: {
      "document_action RESOLVE_BLOCKING": () => ({
        status: "OK",
        presentation: { _correlation_id: "act_2" },
      }),
    },
  });
  await button(/Une question/).click();
  await button("Oui, keep").click();
  // The question was answered by a button and nothing is being corrected, so this "Annuler" is the
  // one in the notice.
  await button("Annuler").click();
  const undo = { name: "undo_action UNDO", params: { correlation_id: "act_2" } };
  await vi.waitFor(() => expect(changes.at(-1)).toEqual(undo));
});

test("a piece that was deleted by a slip comes back from the notice", async () => {
  show(() => <Toast.Region />);
  const { changes } = await openPiece({
    tools: {
      "entity_action DELETE": () => ({ status: "OK", presentation: { _correlation_id: "act_1" } }),
    },
  });
  await button("Actions du document").click();
  await page.getByRole("menuitem", { name: "Supprimer le document" }).click();
  // The deletion went through at once; the notice is where it can be taken back, by the id that
  // its answer brought.
  await button("Annuler").click();
  await vi.waitFor(() =>
    expect(changes.at(-1)).toEqual({
      name: "undo_action UNDO",
      params: { correlation_id: "act_1" },
    }),
  );
});

test("a history that can't be read says so, and is there once it can", async () => {
  // Read at each call, so the history fails first and can be read later without the piece being
  // opened again.
  let answer: object = { status: "ERROR", message: "Base arrêtée" };
  await openPiece({ tools: { view: () => answer } });
  await button("Historique").click();
  await expect.element(page.getByText("Historique illisible")).toBeVisible();
  answer = { status: "OK", rows: [{ correlation_id: "c1", summary: "Pièce importée" }] };
  // The failure offers its own way to ask again, and the entries then take the place of the
  // message.
  await button("Réessayer").click();
  await expect.element(page.getByText("Pièce importée")).toBeVisible();
});

// What this one leaves in the form would be there again for the next.
test("an amount that was left without its payment makes way for the one that is found", async () => {
  let candidates: object[] = [];
  const { rewrite } = await openPiece({
    tools: {
      "reconciliation_action FIND_TRANSACTIONS_FOR_DOC": () => ({ status: "OK", candidates }),
    },
  });
  await button(/^Rapprochements/).click();
  await button("Rapprocher un règlement").click();
  // An amount is typed but no payment is chosen for it. Folding the row leaves this half-filled
  // line behind in the form.
  await page.getByRole("textbox", { name: "Montant, ligne 1" }).fill("120");
  await button(/^Rapprochements/).click();
  const payment = { label: "VIR MOULINS", value_date: "2026-11-05", amount_eur: -120, diff: 0 };
  // Now a payment is found that fits the total exactly.
  candidates = [{ txn_id: "t1", ...payment, exact: true, evidence_ok: true }];
  rewrite({ montants: { ttc: 120 } });
  await button(/^Rapprochements/).click();
  await button("Rapprocher un règlement").click();
  // An amount without its payment can't be sent. The button being enabled shows that the found
  // payment has replaced the leftover line and wasn't put beside it.
  await expect.element(button("Rapprocher")).toBeEnabled();
});
