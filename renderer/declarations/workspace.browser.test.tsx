/*
 * Drives the declaration workspace in a real browser page, with the session desk around it and the
 * answers of the database call scripted by each test. A test mounts a Screen that loads a period's
 * inventory, acts through buttons found by their French names, and then checks the page, the calls
 * made or the window events sent. Where the scripted answers depend on a variable of the test,
 * changing it and then announcing a change or loading again is what brings the new state to the
 * screen.
 */
import { createSignal, type ParentProps } from "solid-js";
import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { WorkflowAction } from "../../platform/accounting/records/workflow-actions";
import { useDatabase } from "../data/context";
import { actionPlan, ofPeriod } from "../data/testing/workflow-action";
import { recordOf, textOf } from "../foundation/values";
import { announce, listen } from "../foundation/window-events";
import { Toast } from "../kit/toast/toast";
import { useSessionDesk } from "../session/desk";
import { openDesk } from "../session/testing/open-desk";
import { DeclarationWorkspace } from "./workspace";

/**
 * A prepared CA3 whose id equals its period, so that a call that carries the id also tells which
 * period it was made for. Its PREPARED state is what puts "Déposer" on the button.
 */
const workOf = (period_id: string) => ({
  presentation: {
    action_plan: {},
    inventory: {
      obligations: [
        { form_code: "CA3", period_id, status: "PENDING", declaration_status: "ready_to_submit" },
      ],
      declarations: [{ id: period_id, form_code: "CA3", period_id, state: "PREPARED" }],
    },
    period_status: { period_state: "open", declarable: true },
  },
});

test("a form follows the period on show, and a return is filed once the user says that it was, and its notice goes with the company", async () => {
  const [periodId, setPeriodId] = createSignal("october");
  function Screen(props: ParentProps) {
    const database = useDatabase();
    const { review } = useSessionDesk();
    // Both periods are loaded and opened on their CA3 beforehand, so setPeriodId alone moves from
    // one form to the other. A Solid component body runs once, so this is not repeated when the
    // signal changes.
    for (const id of ["october", "november"]) {
      void database.loadInventory(id);
      review.declarations.show(id, { periodId: id, code: "CA3" });
    }
    return (
      <>
        <DeclarationWorkspace periodId={periodId()} desk={review.declarations} openTab={() => {}} />
        {props.children}
        <Toast.Region />
      </>
    );
  }
  const { callsOf } = await openDesk("ses_1", {
    screens: Screen,
    answers: {
      "/database/mcp-call": ({ tool, args }) =>
        tool === "workflow_status"
          ? workOf(textOf(recordOf(args).period_id))
          : { status: "OK", rows: [] },
    },
  });
  // Text of the calls that contain the given word in quotes, whether it is a tool or an action
  // such as SUBMIT. When there are none the text is "[]".
  const calls = (tool: string) =>
    JSON.stringify(
      callsOf("/database/mcp-call").filter((call) => JSON.stringify(call).includes(`"${tool}"`)),
    );
  // The first form must have been asked for before the period moves on; otherwise the next wait
  // would not show that the form follows the signal.
  await vi.waitFor(() => expect(calls("formulaire")).toContain("october"));
  setPeriodId("november");
  await vi.waitFor(() => expect(calls("formulaire")).toContain("november"));

  const file = page.getByRole("button", { name: "Déposer" });
  await userEvent.click(file);
  // Declining comes first: the question closes and no SUBMIT may have been sent. The same button
  // is then used again to file in earnest.
  await userEvent.click(page.getByRole("button", { name: "Pas encore" }));
  await expect.element(page.getByRole("button", { name: "Pas encore" })).not.toBeInTheDocument();
  expect(calls("SUBMIT")).toBe("[]");
  await userEvent.click(file);
  await userEvent.dblClick(page.getByRole("button", { name: "Noter le dépôt" }));
  // The id has to be that of november, the period on show, although october was opened first.
  await vi.waitFor(() => expect(calls("SUBMIT")).toContain('"declaration_id":"november"'));
  const notice = page.getByText("Déclaration déposée");
  await expect.element(notice).toBeVisible();
  // A change of company must take the notice away, since it speaks of a return of the former one.
  announce("tolvo-company-scope-changed", { mode: "company", siren: "552100554" });
  await expect.element(notice).not.toBeInTheDocument();
});

test("what a remark names is opened by a click, from the question whether the return was filed", async () => {
  function Screen(props: ParentProps) {
    const { review } = useSessionDesk();
    void useDatabase().loadInventory("march");
    review.declarations.show("march", { periodId: "march", code: "CA3" });
    return (
      <>
        <DeclarationWorkspace periodId="march" desk={review.declarations} openTab={() => {}} />
        {props.children}
      </>
    );
  }
  // The remarks hold the awkward cases: a name with brackets inside brackets, a name that begins
  // another one, a list of seven names, and a place in the settings written between guillemets.
  const to_check = [
    "Reçu sans pièce\u00a0: 540\u00a0€ (VIR LION FACTOR (BORD 7) et Martin et fils). Si Martin paie, rapprochez-la.",
    "Vérifiez vos ventes (A1, B2, C3, D4, E5, F6 et G7).",
    "Dites-le (paramètres, «\u00a0Informations\u00a0», «\u00a0Caisse et encaissements\u00a0»).",
  ];
  // "Martin" is listed before "Martin et fils" and leads to another document, so a match on the
  // shorter name would open "other" in place of "invoice".
  const named = [
    ...["A1", "B2", "C3", "D4", "E5", "F6", "G7"].map((name) => ({ name, doc_id: name })),
    { name: "Martin", doc_id: "other" },
    { name: "Martin et fils", doc_id: "invoice" },
    { name: "VIR LION FACTOR (BORD 7)", doc_id: "statement", movement: "txn" },
  ];
  await openDesk("ses_4", {
    screens: Screen,
    answers: {
      "/database/mcp-call": ({ tool, args }) => {
        if (tool === "workflow_status") return workOf("march");
        const asked = JSON.stringify(args);
        // This remark is added only when the request says that the return is about to be filed,
        // which lets the test tell the question's request from the page's own.
        const lacks = asked.includes('"is_to_be_filed":true') ? ["Il manque un relevé."] : [];
        const told = { to_check: [...lacks, ...to_check], named };
        const isAsked = asked.includes("LIST_REMARKS");
        // Spreading false adds nothing, so requests other than LIST_REMARKS get a plain answer
        // without remarks.
        return { status: "OK", rows: [], contexts: [], ...(isAsked && told) };
      },
    },
  });
  const opened = vi.fn();
  // What listen returns is run when the test finishes, so the listener does not outlast it.
  onTestFinished(listen("tolvo-open-document", opened));
  // The page behind names the same.
  const dialog = page.getByRole("dialog");
  const links = { "VIR LION FACTOR (BORD 7)": "statement", "Martin et fils": "invoice" };
  // A click on a link also closes the question, so it is opened afresh for the next name.
  for (const [name, doc_id] of Object.entries(links)) {
    await page.getByRole("button", { name: "Déposer" }).click();
    const link = dialog.getByRole("button", { name, exact: true });
    await expect.element(link).toBeVisible();
    // Two buttons for three mentions: the bare "Martin" in "Si Martin paie" has to stay plain
    // text, though it is a known name.
    expect(dialog.getByRole("button", { name: /Martin|LION/ }).elements()).toHaveLength(2);
    await link.click();
    expect(opened).toHaveBeenLastCalledWith(expect.objectContaining({ doc_id }));
    await expect.element(dialog).not.toBeInTheDocument();
  }
  // Asks for any earlier call, because the movement came with the first link and the last call was
  // for the invoice.
  expect(opened).toHaveBeenCalledWith(expect.objectContaining({ movement: "txn" }));

  const settings = vi.fn();
  onTestFinished(listen("tolvo-open-settings", settings));
  await page.getByRole("button", { name: "Déposer" }).click();
  await dialog.getByRole("button", { name: "Caisse et encaissements" }).click();
  // The name between guillemets becomes the section, and the click opens the company tab with it.
  expect(settings).toHaveBeenCalledWith({ tab: "company", section: "Caisse et encaissements" });

  // A long list is folded, and each of it can be opened all the same.
  await page.getByRole("button", { name: "Déposer" }).click();
  // Of seven names five are written out, and the remaining 7 - 5 = 2 are folded into "2 autres".
  for (const text of [
    // Only who files it hears this from it: the page has it from the plan.
    "Il manque un relevé.",
    "(VIR LION FACTOR (BORD 7) et Martin et fils). Si",
    "ventes (A1, B2, C3, D4, E5 et 2 autres).",
  ]) {
    await expect.element(dialog).toHaveTextContent(text);
  }
  // G7 is one of the two folded names, so its button is reached by unfolding the list first.
  await dialog.getByRole("button", { name: "2 autres" }).click();
  await dialog.getByRole("button", { name: "G7" }).click();
  expect(opened).toHaveBeenLastCalledWith(expect.objectContaining({ doc_id: "G7" }));
});

test.each(["prepared", "not prepared"])(
  "a return that is %s waits for entries, says so, and they are approved there",
  async (how) => {
    const isPrepared = how === "prepared";
    // Does nothing until Screen is mounted, which replaces it with a load through the database
    // context; the test body cannot reach that context by itself.
    let look = async () => {};
    function Screen(props: ParentProps) {
      const { review } = useSessionDesk();
      const database = useDatabase();
      look = () => database.loadInventory("november");
      void look();
      return (
        <>
          <DeclarationWorkspace periodId="november" desk={review.declarations} openTab={() => {}} />
          {props.children}
        </>
      );
    }
    // The action that blocks the return: its two entry ids match the count of 2 that the page
    // states and the button "Valider 2 écritures" repeats.
    const approval = ofPeriod("november", {
      id: "approve",
      subject_key: "entries.approve",
      severity: "blocking",
      summary: "2 écritures attendent votre validation.",
      caused_by: [
        {
          code: "accounting_validation_pending",
          count: 2,
          entity_ids: ["d1", "d2"],
          entry_ids: ["e1", "e2"],
        } as unknown as WorkflowAction["caused_by"][number],
      ],
    });
    const qualifiers = [{ key: "form", value: "CA3" }] as const;
    // Blocked by the id of the approval above. The qualifier ties it to the form CA3, and the
    // scope to the same period.
    const prepare = ofPeriod("november", {
      id: "prepare",
      family: "declaration.prepare",
      readiness: "blocked",
      key: { scope_type: "period", scope_id: "november", qualifiers },
      blocked_by: ["approve"],
    });
    // The two runs differ in whether a declaration exists beside the obligation; the plan and the
    // period are the same.
    const presentation = {
      action_plan: actionPlan({ quick_actions: [approval], blocked: [prepare] }),
      inventory: {
        obligations: [{ form_code: "CA3", period_id: "november", status: "PENDING" }],
        declarations: isPrepared
          ? [{ id: "return", form_code: "CA3", period_id: "november", state: "PREPARED" }]
          : [],
      },
      period_status: { period_state: "open", declarable: false },
    };
    // Read anew at each workflow_status call, so setting it later changes what the next load
    // finds.
    let isDone = false;
    // Only the plan is emptied; the obligation and the return, if there is one, stay as they were.
    const done = { ...presentation, action_plan: actionPlan({ quick_actions: [] }) };
    // Test files share what a session remembers of its panel.
    const { callsOf } = await openDesk("ses_2", {
      screens: Screen,
      answers: {
        "/database/mcp-call": ({ tool }) =>
          tool === "workflow_status"
            ? { presentation: isDone ? done : presentation }
            : tool === "fiscal_action"
              ? {
                  ...{ status: "ERROR", code: "incomplete_books" },
                  error: "Préparation impossible. La caisse semble compter vos factures.",
                  advice: "La caisse semble compter vos factures.",
                }
              : { status: "OK", rows: [], contexts: [] },
      },
    });
    const button = page.getByRole("button", { name: isPrepared ? "Déposer" : "Préparer" });
    // The application looks again, too, when its first look came too early.
    await vi.waitFor(async () => {
      // waitFor repeats the whole callback until it passes, so each try loads the period again
      // before it looks for the button.
      await look();
      expect(button.query()).not.toBeNull();
    });
    if (isPrepared)
      await expect.element(page.getByText("Incomplète", { exact: true })).toBeVisible();
    else {
      // The scripted fiscal_action refuses. The page must show the advice, which begins with "La
      // caisse", rather than the longer error that starts with "Préparation impossible".
      await button.click();
      await expect.element(page.getByText(/^La caisse semble compter/)).toBeVisible();
    }
    await expect.element(page.getByText("2 écritures attendent votre validation.")).toBeVisible();
    await page.getByRole("button", { name: "Valider 2 écritures" }).click();
    await vi.waitFor(() =>
      expect(JSON.stringify(callsOf("/database/mcp-call"))).toContain("APPROVE_PERIOD_ENTRIES"),
    );
    // Set only after the approval was seen among the calls, so the waiting entries do not vanish
    // from the answers before the user has acted.
    isDone = true;
    // Covers both messages, as the refusal of the preparation must go along with the note on
    // waiting entries.
    const refusal = page.getByText(/^(2 écritures attendent|Préparation impossible)/);
    await vi.waitFor(async () => {
      announce("tolvo-db-changed", {});
      await look();
      expect(refusal.elements()).toEqual([]);
    });
  },
);

test("a year that is kept elsewhere asks for nothing, however late it is", async () => {
  function Screen(props: ParentProps) {
    const { review } = useSessionDesk();
    void useDatabase().loadInventory("2024");
    return (
      <>
        <DeclarationWorkspace periodId="2024" desk={review.declarations} openTab={() => {}} />
        {props.children}
      </>
    );
  }
  // The due date is long past, so the phase of the period is what has to keep this return from
  // being asked for.
  const due = { form_code: "2065", period_id: "2024", status: "PENDING", due_date: "2025-05-05" };
  const presentation = {
    action_plan: {},
    inventory: { obligations: [due], declarations: [] },
    period_status: { period_state: "open", phase: "managed_externally" },
  };
  await openDesk("ses_1", {
    screens: Screen,
    answers: {
      "/database/mcp-call": ({ tool }) =>
        tool === "workflow_status" ? { presentation } : { status: "OK", rows: [] },
    },
  });
  await expect.element(page.getByText("Gérée hors Tolvo")).toBeVisible();
  await expect.element(page.getByText("En attente", { exact: true })).toBeVisible();
  // Checked after both texts have appeared, so a missing button cannot be put down to a screen
  // that is still loading.
  expect(page.getByRole("button", { name: "Préparer" }).query()).toBeNull();
});

test.each(["list", "form"])("a %s says what is to check until figures change", async (place) => {
  let look = async () => {};
  function Screen(props: ParentProps) {
    const { review } = useSessionDesk();
    const database = useDatabase();
    look = () => database.loadInventory("2026");
    void look();
    const form = { periodId: "2026", code: "2572" };
    // Undefined opens no form and leaves the list on screen; the rest of the test is the same for
    // both places.
    review.declarations.show("2026", place === "form" ? form : undefined);
    return (
      <>
        <DeclarationWorkspace periodId="2026" desk={review.declarations} openTab={() => {}} />
        {props.children}
      </>
    );
  }
  const due = { form_code: "2572", period_id: "2026", status: "PENDING" };
  // Undefined while no return exists. The scripted answers set it to PREPARED, and the test itself
  // later to NEEDS_REVISION.
  let state: string | undefined;
  const remarks = ["L’impôt n’est pas encore dans les comptes."];
  let toCheck = remarks;
  const qualifiers = [{ key: "form", value: "2572" }] as const;
  const step = ofPeriod("2026", {
    id: "prepare",
    family: "declaration.prepare",
    key: { scope_type: "period", scope_id: "2026", qualifiers },
  });
  // Built at each call, so the plan and the inventory follow state together: once prepared, the
  // step leaves the plan and the declaration appears.
  const workNow = () => ({
    action_plan: actionPlan({ quick_actions: state === "PREPARED" ? [] : [step] }),
    inventory: {
      obligations: [due],
      declarations: state ? [{ id: "balance", form_code: "2572", period_id: "2026", state }] : [],
    },
    period_status: { period_state: "open", declarable: true },
  });
  await openDesk("ses_3", {
    screens: Screen,
    answers: {
      "/database/mcp-call": ({ tool, args }) => {
        if (tool === "workflow_status") return { presentation: workNow() };
        if (tool !== "fiscal_action") return { status: "OK", rows: [], contexts: [] };
        // A fiscal_action that does not ask for remarks counts here as the preparation.
        if (!JSON.stringify(args).includes("LIST_REMARKS")) state = "PREPARED";
        return { status: "OK", to_check: toCheck };
      },
    },
  });
  const note = page.getByText("L’impôt n’est pas encore dans les comptes.");
  const prepare = page.getByRole("button", { name: "Préparer" });
  await vi.waitFor(async () => {
    await look();
    expect(prepare.query()).not.toBeNull();
  });
  await prepare.click();
  await expect.element(note).toBeVisible();
  // Tells the two places apart: on the list the breadcrumb reads "Synthèse", on a form it has the
  // label of the return.
  expect(page.getByText("Synthèse", { exact: true }).query() !== null).toBe(place === "list");
  // The agent completes the return, and takes that back.
  for (toCheck of [[], remarks]) {
    // The loop assigns the outer toCheck that the scripted answer reads, so after the event the
    // page gets no remarks the first time and the old one again the second.
    announce("tolvo-db-changed", {});
    await expect.poll(() => note.query() !== null).toBe(toCheck.length > 0);
  }
  // What was hidden stays so, and what is new shows: an answer to another return changes the tax.
  await page.getByRole("button", { name: "Masquer" }).click();
  expect(note.query()).toBeNull();
  // The hidden remark is sent again with a new one; of the two, the page may show just the second.
  toCheck = [...remarks, "L’impôt calculé est de 9 880 €, celui des comptes de 8 463 €."];
  announce("tolvo-db-changed", {});
  await expect.element(page.getByText("L’impôt calculé est de 9 880 €")).toBeVisible();
  expect(note.query()).toBeNull();
  // The remarks are still in the scripted answer, so it is the changed state of the return that
  // must take them off the page.
  state = "NEEDS_REVISION";
  await vi.waitFor(async () => {
    await look();
    expect(page.getByText("L’impôt calculé").query()).toBeNull();
  });
});
