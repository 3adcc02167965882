/*
 * Checks the session desk as a whole: what it does with window events, keys, stored items and the
 * agent's tools. A test opens it with openDesk, which takes the server's answers and a screen to
 * draw in it, and gives back the desk's state and the calls that were made. Most of the desk's
 * work goes on after an event has returned, so the tests poll for its result, and wait until the
 * scope is restored before they change it. Where something must not happen, they first wait for a
 * sign that it could have.
 */
import type { Component, ParentProps } from "solid-js";
import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { QuestionRequest } from "../../platform/agent-server/client";
import { madeProviders, sonnet } from "../composer/testing/open-composer";
import { analyticsTab } from "../data/tabs";
import { base64Encode } from "../foundation/base64";
import { pause } from "../foundation/pause";
import { Persist } from "../foundation/storage/targets";
import { announce, listen } from "../foundation/window-events";
import { Toast } from "../kit/toast/toast";
import { Tree } from "../kit/tree/tree";
import { DataProvider } from "../message/data";
import { useLayout } from "../state/layout/context";
import { usePrompt } from "../state/prompt/context";
import { promptText } from "../state/prompt/parts";
import { useSync } from "../sync/bundles/contexts";
import { SessionContextUsage } from "../timeline/context/context-usage";
import { SessionComposerRegion } from "../timeline/docks/composer-region";
import { madeConversation } from "../timeline/testing/made-conversation";
import { useSessionDesk } from "./desk";
import { addressOf, directory, openDesk } from "./testing/open-desk";

test("what a sub-agent's session is asked to show opens in its parent, and only once", async () => {
  const { state, go } = await openDesk("ses_child");
  const { shown } = state;
  // The request must reach the desk while it stands in the sub-agent's session, so that has to be
  // known first.
  await vi.waitFor(() => expect(shown.isChild()).toBe(true));
  announce("tolvo-open-view", { name: "balance" });
  await vi.waitFor(() => expect(shown.tabs().all()).toEqual(["view://balance"]));
  expect(shown.id()).toBe("ses_1");

  // The way back leads through both sessions again: a request that was kept instead of used up
  // would open the view once more.
  shown.tabs().close("view://balance");
  go(addressOf("ses_child"));
  await vi.waitFor(() => expect(shown.isChild()).toBe(true));
  expect(shown.tabs().all()).toEqual([]);
  go(addressOf("ses_1"));
  await vi.waitFor(() => expect(shown.isChild()).toBe(false));
  // Gives work that is queued behind the change of session a turn before the tabs are read.
  await Promise.resolve();
  expect(shown.tabs().all()).toEqual([]);
});

test("answers whose questions ended with the application wait in the prompt, others stay", async () => {
  const question = "Avec qui était ce repas ?";
  // The server still lists this question as open, so the answer begun under its id has to stay
  // where it is stored.
  const waiting = { id: "waiting", sessionID: "ses_1", questions: [{ question, options: [] }] };
  const begun = {
    place: { dir: base64Encode(directory), id: "ses_1" },
    tab: 0,
    answers: [{ chosen: [], own: "Un client", isOwnChosen: true }],
    text: `${question}\nUn client`,
  };
  const { storage, key } = Persist.workspace(directory, "begun-answers");
  // The desk gets this object as its storage and writes to it, which lets the end of the test read
  // what is left.
  const items = { [`${storage}:${key}`]: JSON.stringify({ ended: begun, waiting: begun }) };
  // Begun before an update, one of them in another company.
  const former = { ...begun, text: "Qui a payé ?\nMoi" };
  const elsewhere = { ...former, place: { dir: base64Encode("/books/other") } };
  for (const [id, one] of Object.entries({ former, elsewhere })) {
    localStorage.setItem(`tolvo.begunAnswers.${id}`, JSON.stringify(one));
    onTestFinished(() => localStorage.removeItem(`tolvo.begunAnswers.${id}`));
  }
  let prompt = () => "";
  await openDesk("ses_1", {
    screens: (props: ParentProps) => {
      const { current } = usePrompt();
      // The hook works only inside the desk, so the screen hands out a way to read the draft.
      prompt = () => promptText(current());
      return props.children;
    },
    answers: { "question.list": () => [waiting] },
    items,
  });
  // Both answers come into the one draft, the one from the former storage first, with a blank line
  // between them.
  await expect.poll(() => prompt()).toBe(`${former.text}\n\n${begun.text}`);
  const left = ["former", "elsewhere"].map((id) =>
    localStorage.getItem(`tolvo.begunAnswers.${id}`),
  );
  // What was moved into the prompt is deleted, so it can't come back at the next start. The other
  // folder's answer stays until that folder is opened.
  expect(left).toEqual([null, JSON.stringify(elsewhere)]);
  // Of the two in the workspace's storage, only the one whose question has ended is gone.
  expect(JSON.parse(items[`${storage}:${key}`] ?? "")).toEqual({ waiting: begun });
});

test("who asks by a key for what there is to do goes on there", async () => {
  // The panel is reduced to the id, role and slot by which the focus finds its way into it.
  const Screens = (props: ParentProps) => (
    <>
      <button type="button" onClick={useSessionDesk().openWorkflow} />
      <div id="review-panel">
        <div role="tabpanel" data-slot="tabs-content">
          Revue
        </div>
      </div>
      {props.children}
    </>
  );
  await openDesk("ses_1", { screens: Screens });
  // The button is pressed by key and not by mouse, as the focus is to move on for those who work
  // by key.
  await userEvent.keyboard("{Tab}{Enter}");
  await expect.element(page.getByRole("tabpanel")).toHaveFocus();
});

test("an entry that the plan proposes is looked over in its form, and written as it stands there", async () => {
  const written: unknown[] = [];
  await openDesk("ses_1", {
    screens: (props: ParentProps) => <>{props.children}</>,
    answers: {
      "/database/mcp-call": ({ tool, args }) => {
        // Only calls of the tool that writes entries are kept; the form's other questions get the
        // same empty answer.
        if (tool === "od_manual_action") written.push(args);
        return { status: "OK", contexts: [], presentation: {}, rows: [] };
      },
    },
  });
  // Two lines that balance: 707.3 is debited on the first and credited on the second.
  const entry = {
    type_od: "affectation_resultat",
    date_piece: "2026-06-30",
    libelle: "Affectation du résultat",
    justification: "Décision des associés",
    lignes: [
      { compte: "120", debit: 707.3, credit: null },
      { compte: "1061", debit: null, credit: 707.3 },
    ],
  };
  announce("tolvo-write-entry", entry);
  // The number 707.3 comes as the form writes it, with a comma and two decimals.
  await expect.element(page.getByLabelText("Crédit, ligne 2")).toHaveValue("707,30");
  await page.getByLabelText("Libellé").first().fill("Mise en réserve");
  await page.getByRole("button", { name: "Créer" }).click();
  // What is sent is the proposed entry with the one field that was changed in the form; nothing is
  // written before the button is clicked.
  const params = { ...entry, libelle: "Mise en réserve" };
  await vi.waitFor(() => expect(written).toMatchObject([{ action: "CREATE", params }]));
});

test("another type of entry brings its own words, and stock is told as it was counted", async () => {
  const written: unknown[] = [];
  // The queries are told apart by words in their SQL: one lists the types of entries, one the
  // stock that the books hold, here 9000 on account 37. Others find no rows.
  const rowsFor = (sql: string) => {
    if (sql.includes("type_od")) return [{ value: "variation_stock", label: "Variation de stock" }];
    const goods = { value: "37", label: "Marchandises", kind: "37", name: "Marchandises" };
    return sql.includes("stock_held") ? [{ ...goods, amount: 9000, bought: 0 }] : [];
  };
  // The amount is null until the user has counted the stock and fills it in.
  const stock = [{ compte: "37", montant: null }];
  const defaults = { label: "Variation de stock", justification: "Inventaire", stock };
  // Screens share what was asked before.
  announce("tolvo-company-scope-changed", { mode: "company", siren: "552100554" });
  await openDesk("ses_1", {
    screens: (props: ParentProps) => <>{props.children}</>,
    answers: {
      "/database/mcp-call": ({ tool, args }) => {
        // Object turns missing arguments into an empty object, so the line also works for calls
        // that have none.
        const { action, sql, params } = Object(args);
        if (action === "CREATE") written.push(params);
        // Calls about this type get its own label, justification and stock lines as defaults;
        // other types get none.
        const proposed = params?.type_od === "variation_stock" ? defaults : {};
        const rows = tool === "query" ? rowsFor(sql) : [];
        return { status: "OK", contexts: [], presentation: {}, defaults: proposed, rows };
      },
    },
  });
  // The form opens with another type, whose words and reversal must not remain after the change of
  // type.
  announce("tolvo-write-entry", {
    type_od: "charge_constatee_avance",
    date_piece: "2026-12-31",
    libelle: "Charges payées d’avance",
    justification: "Part des factures qui concerne l’exercice suivant",
    needs_reversal: true,
    lignes: ["486", ""].map((compte) => ({ compte, debit: null, credit: null })),
  });
  await expect.element(page.getByRole("switch", { name: "Extourne automatique" })).toBeChecked();
  await page.getByRole("dialog").getByLabelText("Type").click();
  await page.getByRole("option", { name: "Variation de stock" }).click();
  await page.getByLabelText("Valeur totale, ligne 1").fill("8500");
  // 9000 in the books less the 8500 that were counted leaves 500 for the entry to take out.
  await expect.element(page.getByText("l’écriture retire 500,00 €")).toBeVisible();
  await page.getByRole("button", { name: "Créer" }).click();
  // The comparison is of the whole object: the date is kept, while the label and justification are
  // those of the new type. Lines or a reversal left over from the first type would fail it.
  await vi.waitFor(() =>
    expect(written).toEqual([
      {
        type_od: "variation_stock",
        date_piece: "2026-12-31",
        libelle: "Variation de stock",
        justification: "Inventaire",
        stock: [{ compte: "37", montant: 8500 }],
      },
    ]),
  );
});

test("a session keeps its period when the user goes on to another company", async () => {
  const { state, callsOf } = await openDesk("ses_1");
  const { scope } = state;
  await vi.waitFor(() => expect(scope.restoring()).toBe(false));
  await expect
    .poll(async () => {
      // Each try switches again before it reads, so a switch that came before the periods were
      // known does no harm.
      await scope.switchTo({ kind: "period", periodId: "november" });
      return scope.context();
    })
    .toMatchObject({ label: "TVA novembre 2026" });

  // Its books are forgotten at once, before the page goes.
  announce("tolvo-company-scope-changed", { mode: "company", siren: "732829320" });
  // Read without waiting, right after the event: the period must not be lost even for a moment, or
  // the session's record could be overwritten without it.
  expect(scope.selectedPeriodId()).toBe("november");
  expect(JSON.stringify(callsOf("session.update"))).toContain("november");

  // The same company again: its database was opened anew.
  announce("tolvo-company-scope-changed", { mode: "company", siren: "552100554" });
  // The scope is restored once more for the reopened database, and must come back to the same
  // period.
  await vi.waitFor(() => expect(scope.restoring()).toBe(false));
  expect(scope.context()).toMatchObject({ label: "TVA novembre 2026" });
});

test("the next session keeps the period that was chosen for it", async () => {
  // An empty address opens the desk without a session, so there is no record yet that could hold
  // the period.
  const { state } = await openDesk("");
  const { scope } = state;
  await vi.waitFor(() => expect(scope.restoring()).toBe(false));
  await scope.switchTo({ kind: "period", periodId: "november" });
  // The choice is read only after any restoring that it set off, which could otherwise still undo
  // it.
  await vi.waitFor(() => expect(scope.restoring()).toBe(false));
  expect(scope.selectedPeriodId()).toBe("november");
});

// The first two columns fill the title; the third is the period that must be selected, null for
// the whole company.
test.each([
  ["november", "the period that its record holds", "november"],
  ["december", "the whole company where its period is gone, which its record then says", null],
])("a session that is on %s opens on %s", async (period_id, _, expected) => {
  const metadata = { tolvo: { work_context: { kind: "period", period_id } } };
  const { state, callsOf } = await openDesk("ses_1", { metadata });
  const { scope } = state;
  await vi.waitFor(() => expect(scope.restoring()).toBe(false));
  await vi.waitFor(() => expect(scope.selectedPeriodId()).toBe(expected));
  // The agent server tells the tools what stands in the record.
  const told = JSON.stringify(callsOf("/database/mcp-call")).includes("set_work_context");
  // A period that exists is only read: no update of the record and no call to the tools. One that
  // is gone costs exactly one update, and the tools are told of the new scope.
  expect([callsOf("session.update").length, told]).toEqual(expected ? [0, false] : [1, true]);
});

test("the first message leaves what the side panel shows", async () => {
  let handTabsOver = () => {};
  const Page = (props: ParentProps) => {
    const { handoff } = useLayout();
    // Passes the tabs of the page without a session on to the session that is about to be shown,
    // so it has to run before the address changes.
    handTabsOver = () => handoff.setTabs(base64Encode(directory), "ses_1");
    return props.children;
  };
  const { state, go } = await openDesk("", { screens: Page });
  state.openTab(analyticsTab("views/encours.mdx", "Encours"));
  state.shown.tabs().setActive("review");
  handTabsOver();
  go(addressOf("ses_1"));
  await vi.waitFor(() => expect(state.shown.id()).toBe("ses_1"));
  const { all, active } = state.shown.tabs().tabs();
  // The review is active without being among the tabs, so there is one tab although another thing
  // is shown.
  expect([all.length, active]).toEqual([1, "review"]);
  // Renamed meanwhile, a view is still the same one.
  state.openTab(analyticsTab("views/encours.mdx", "Qui me doit"));
  // The path makes it the same view: the tab takes the new label, and no second one is added.
  expect(state.shown.tabs().all()).toEqual([analyticsTab("views/encours.mdx", "Qui me doit")]);
});

test("an action is asked for once, however often it is clicked, and its period's plan is read", async () => {
  const { state, callsOf } = await openDesk("ses_1", {
    answers: {
      "provider.list": () => madeProviders({ Anthropic: [sonnet] }),
      "app.agents": () => [{ name: "comptable", mode: "primary" }],
    },
  });
  const { scope, askAgent, requests } = state;
  await vi.waitFor(() => expect(scope.restoring()).toBe(false));
  // Asked again until the desk can send: the try that returns true has sent the first message.
  await vi.waitFor(async () => expect(await requests.inSession("ses_1", "Prêt ?")).toBe(true));
  // Neither call is awaited, so the second comes while the first is still under way, as with a
  // double click.
  for (const _ of [1, 2]) void askAgent("Prépare la TVA.", "november");
  const reads = () => JSON.stringify(callsOf("/database/mcp-call"));
  // No closing brace may stand between the two words, so both belong to the same call.
  await vi.waitFor(() => expect(reads()).toMatch(/workflow[^}]*november/));
  // The opening message and one of the two equal requests.
  await vi.waitFor(() => expect(callsOf("session.promptAsync")).toHaveLength(2));
  await askAgent("Puis le bilan.", "november");
  // The list must match in length and order, so a late double of the second request would show
  // here.
  expect(callsOf("session.promptAsync")).toMatchObject(
    ["Prêt ?", "Prépare la TVA.", "Puis le bilan."].map((text) => ({ parts: [{ text }] })),
  );
});

/** A conversation in which the agent's tools have just shown this. */
function madeShowing(...presentations: readonly object[]) {
  const { messages } = madeConversation(2, 0, "ses_1");
  const answer = messages.find(({ role }) => role === "assistant");
  // The end lies a minute ahead, so the calls count as finished after the desk was opened and not
  // as part of an old conversation.
  const time = { start: Date.now(), end: Date.now() + 60_000 };
  // Completed tool calls of the one answer; the desk acts on the presentation in their metadata.
  // The place in the list gives each its own id.
  const parts = presentations.map((presentation, place) => ({
    id: `prt_${place}`,
    messageID: answer?.id,
    sessionID: "ses_1",
    type: "tool",
    tool: "tool",
    toolCallId: `call_${place}`,
    state: { status: "completed", input: {}, output: "", time, metadata: { presentation } },
  }));
  return messages.map((info) => ({ info, parts: info === answer ? parts : [] }));
}

test("a tool can turn the window to a company, and have a piece read before it is asked for", async () => {
  const switched = vi.fn();
  // listen returns the function that stops it, which runs when the test is over.
  onTestFinished(listen("tolvo-work-session-switch", switched));
  const company = { mode: "company", siren: "732829320" };
  const { state, callsOf } = await openDesk("ses_1", {
    answers: {
      "session.messages": () =>
        madeShowing(
          { action: "open_document", doc_id: "doc_7" },
          { action: "set_work_session", ...company },
        ),
    },
  });
  // The event carries the company alone, without the action that the tool named.
  await vi.waitFor(() => expect(switched).toHaveBeenCalledExactlyOnceWith(company));
  // The piece is fetched ahead, once, while the next line makes sure that no tab was opened for
  // it.
  expect(callsOf("/database/document/doc_7")).toHaveLength(1);
  expect(state.shown.tabs().all()).toEqual([]);
});

test("views that the agent opens leave the screen to whoever types, until they have finished", async () => {
  let answer = (_: unknown) => {};
  // The messages are held back until the field has the focus, so the views arrive while somebody
  // types.
  const answered = new Promise((resolve) => {
    answer = resolve;
  });
  const Piece = (props: ParentProps) => [<input aria-label="Description" />, props.children];
  const { state } = await openDesk("ses_1", {
    screens: Piece,
    answers: { "session.messages": () => answered },
  });
  const { calls, review, shown } = state;
  const opened = () => [shown.tabs().all(), review.target()?.kind];
  await page.getByRole("textbox", { name: "Description" }).click();
  const written = { component: "mdx", path: "views/encours.mdx", label: "Encours" };
  // The first names a file that was written, the second a view to be shown; they lead to a tab and
  // to the review's target.
  answer(madeShowing(written, { component: "mdx", name: "balance", show: true }));
  // Once both calls are known, the desk could have opened them, so the empty result below means
  // that it waits.
  await vi.waitFor(() => expect(calls()).toHaveLength(2));
  await userEvent.keyboard("La facture du papier");
  expect(opened()).toEqual([[], undefined]);

  // Leaving the field ends the typing, and then both views appear without being asked for again.
  await userEvent.tab();
  const tab = analyticsTab("views/encours.mdx", "Encours");
  await vi.waitFor(() => expect(opened()).toEqual([[tab], "view"]));
});

test("a page that is loaded anew shows the return that one was at, and not once more what the agent did", async () => {
  // Both desks get the same object as storage, as a page does that is loaded anew.
  const items = {};
  const balance = { component: "mdx", name: "balance", show: true };
  const answers = { "session.messages": () => madeShowing(balance) };
  const one = await openDesk("ses_1", { items, answers });
  const { review } = one.state;
  // The agent's view is shown the first time, which proves that the call would have an effect.
  await vi.waitFor(() => expect(review.activityTab()).toBe("views"));
  const form = { periodId: "november", code: "CA3" };
  review.focusDeclarations(null, { periodId: form.periodId, formCode: form.code });
  // The place is stored with a delay, so the first desk may be closed only after it has been
  // written.
  await vi.waitFor(() => expect(JSON.stringify(items)).toContain("CA3"));
  one.close();

  const { state } = await openDesk("ses_1", { items, answers });
  await vi.waitFor(() => expect(state.calls()).toHaveLength(1));
  // There is no event to wait for when nothing should happen, so the desk gets time in which it
  // could wrongly show the view again.
  await pause(50);
  expect(state.review.activityTab()).toBe("declarations");
  expect(state.review.declarations.place(null)).toEqual(form);
});

test("the plan of a new period is read where it takes the place of an empty section", async () => {
  const { state, callsOf } = await openDesk("ses_1");
  const { scope, review } = state;
  await vi.waitFor(() => expect(scope.restoring()).toBe(false));
  // The views are empty in this session, so the plan is what stands in their place and has to be
  // read for the new period.
  review.setActivityTab("views");
  await scope.choose({ kind: "period", periodId: "november" });
  const reads = () => JSON.stringify(callsOf("/database/mcp-call"));
  await vi.waitFor(() => expect(reads()).toMatch(/workflow_status[^}]*november/));
});

/**
 * Notices appear only where a region for them is drawn, and some of the tests click the buttons in
 * them.
 */
const Notices = (props: ParentProps) => [<Toast.Region />, props.children];

/** A window in whose conversation the agent can ask something. */
async function openAskable(screens: Component<ParentProps> = Notices) {
  const asked: QuestionRequest[] = [];
  const { state, emit, connected } = await openDesk("ses_1", {
    screens,
    // A page that has just opened may read it later than it hears of the question.
    answers: { "question.list": () => asked },
  });
  // An event sent before the connection stands would reach nobody.
  await expect.poll(connected).toBe(true);
  const question = { question: "Laquelle garder ?", options: [{ label: "FA-1" }] };
  const properties = { id: "que", sessionID: "ses_1", questions: [question] };
  function ask() {
    // The question joins the list before it is announced, so a list that is read late doesn't take
    // it away again.
    asked.push(properties);
    emit({ directory, payload: { type: "question.asked", properties } });
  }
  return { ...state, ask };
}

test("in a narrow window what one opens takes the place of the conversation, unless something is asked there", async () => {
  // Too narrow for the conversation and the panel side by side, so one of them has the whole room.
  await page.viewport(600, 800);
  const { panes, docks, ask } = await openAskable();
  announce("tolvo-open-view", { name: "balance" });
  expect(panes.isPanelAlone()).toBe(true);

  ask();
  await expect.element(page.getByText("Laquelle garder ?")).toBeVisible();
  // The question is told in a notice and doesn't push away what the user is looking at.
  expect(panes.isPanelAlone()).toBe(true);
  await page.getByRole("button", { name: "Aller à la session" }).click();
  // The notice leads to the conversation, where the question now blocks the composer.
  expect([panes.isPanelAlone(), docks.blocked()]).toEqual([false, true]);

  announce("tolvo-open-view", { name: "grand-livre" });
  // With a question open, a new view waits behind a notice of its own; its button brings the panel
  // to the front.
  expect(panes.isPanelAlone()).toBe(false);
  await page.getByRole("button", { name: "Afficher" }).click();
  expect(panes.isPanelAlone()).toBe(true);
});

test("who zooms in goes on with what he looks at, and finds the way back", async () => {
  await page.viewport(1200, 800);
  const { state, connected } = await openDesk("");
  await expect.poll(connected).toBe(true);
  announce("tolvo-open-view", { name: "balance" });
  // Half the width and height, as a page has when it is zoomed to twice its size.
  await page.viewport(600, 400);
  await expect.poll(state.panes.isWide).toBe(false);
  // The panel stays in front since it was opened last, and hasOther tells that the conversation
  // can still be reached.
  expect([state.panes.isPanelAlone(), state.panes.hasOther()]).toEqual([true, true]);
});

test("in a narrow window, what a screen opens in the panel is shown, however often it was left", async () => {
  await page.viewport(600, 400);
  const { state } = await openDesk("ses_1", {
    // The button for the context reads the conversation's data, which the provider gives it here.
    screens: (props: ParentProps) => (
      <DataProvider data={useSync().data} directory={directory}>
        <SessionContextUsage />
        {props.children}
      </DataProvider>
    ),
  });
  const { isPanelAlone, showConversation } = state.panes;
  // The second time the tab is already open and active, so a change of tabs can't be what brings
  // the panel forward.
  for (const _ of ["first", "again"]) {
    await page.getByRole("button", { name: "Voir l'utilisation du contexte" }).click();
    await expect.poll(isPanelAlone).toBe(true);
    expect(state.shown.tabs().active()).toBe("context");
    showConversation();
  }
});

test("a piece that has the whole room gives it back on Escape, and when its question's notice is followed", async () => {
  await page.viewport(1200, 800);
  const { panes, panelTabs, openTab, ask } = await openAskable();
  openTab("file://facture.txt");
  // The tab has to be the active one before it can be given the whole room.
  await expect.poll(panelTabs.activeFileTab).toBe("file://facture.txt");
  const tab = panelTabs.tabOf("file://facture.txt");
  tab.setWhole(true);
  // The window is wide here, so the panel stands alone only because its tab asked for the whole
  // room.
  expect(panes.isPanelAlone()).toBe(true);
  await userEvent.keyboard("{Escape}");
  expect(panes.isPanelAlone()).toBe(false);

  tab.setWhole(true);
  ask();
  // The conversation was hidden behind the piece, so following the notice also has to end the wide
  // view.
  await page.getByRole("button", { name: "Aller à la session" }).click();
  expect(panes.isPanelAlone()).toBe(false);
});

test("letters answer the question that stands in the prompt's place, unless a message was being written", async () => {
  let written = () => "";
  const Conversation = (props: ParentProps) => {
    const { docks, prompt } = useSessionDesk();
    const { current } = usePrompt();
    written = () => promptText(current());
    // While a question is open, the region shows it in place of the textarea, which then can't
    // take the letters itself.
    return (
      <>
        <SessionComposerRegion state={docks} ready>
          <textarea ref={prompt.ref} aria-label="Message" />
        </SessionComposerRegion>
        {props.children}
      </>
    );
  };
  const { ask } = await openAskable(Conversation);
  await page.getByLabelText("Message").click();
  await userEvent.keyboard("Bon");
  ask();
  await expect.element(page.getByText("Laquelle garder ?")).toBeVisible();
  await userEvent.keyboard("jour");
  // The textarea here has no handler that fills the draft, so the letters typed before the
  // question are missing from it. Those typed just after go into the draft and not into the
  // answer, as a message was being written.
  expect(written()).toBe("jour");

  // After a pause as long as this the writing counts as over, and letters belong to the question.
  await pause(1600);
  await userEvent.keyboard("Aucune");
  // The textarea is gone, so the only text field on the page is the one for an own answer.
  await expect.element(page.getByRole("textbox")).toHaveValue("Aucune");
  expect(written()).toBe("jour");
});

test("letters after a click go to the prompt, and find rows for who moves among them by key", async () => {
  const rows = ["Loyer", "Marge"].map((label) => ({ id: label, level: 0, label }));
  const Rows = (props: ParentProps) => {
    const { prompt } = useSessionDesk();
    return (
      <>
        <Tree aria-label="Sessions" rows={rows} />
        <button type="button">Période</button>
        <textarea ref={prompt.ref} aria-label="Message" />
        {props.children}
      </>
    );
  };
  await openDesk("ses_1", { screens: Rows });
  const row = (name: string) => page.getByRole("treeitem", { name });
  const message = page.getByLabelText("Message");
  await row("Loyer").click();
  // The text begins like the name of the other row, so a tree that searched its rows after a click
  // would take the first letter.
  await userEvent.keyboard("Marge ?");
  await expect.element(message).toHaveValue("Marge ?");
  await page.getByRole("button", { name: "Période" }).click();
  await userEvent.keyboard("!");
  await expect.element(message).toHaveValue("Marge ?!");

  await row("Loyer").click();
  // The arrow key shows that the user moves in the tree by key: from then on a letter looks for a
  // row instead of going to the message.
  await userEvent.keyboard("{ArrowUp}m");
  await expect.element(row("Marge")).toHaveFocus();
  // The event takes the focus out of the tree and back to the prompt.
  announce("tolvo-show-conversation");
  await expect.element(message).toHaveFocus();
});
