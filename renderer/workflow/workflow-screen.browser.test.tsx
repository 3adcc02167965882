/*
 * The tests mount ActionView under its providers with canned database answers, then check what a
 * user can see and click. Each one goes through openPlan, which builds the page for one company
 * and hands back the mock that receives agent prompts. After that, a test changes the page by two
 * routes: the plan accessor, which can be a signal, and window events sent with announce once the
 * canned answers have changed. Each test uses its own siren, so that nothing remembered for
 * another company leaks in.
 */
import { createSignal, type ParentProps } from "solid-js";
import { expect, onTestFinished, test, vi } from "vitest";
import { page } from "vitest/browser";
import type { ActionPlan } from "../../platform/accounting/records/workflow-actions";
import { DatabaseProvider } from "../data/context";
import { actionPlan, ofPeriod } from "../data/testing/workflow-action";
import { base64Encode } from "../foundation/base64";
import { UiI18nBridge } from "../foundation/language/context";
import { announce } from "../foundation/window-events";
import { DialogProvider } from "../kit/dialog/stack";
import { openState } from "../state/testing/open-state";
import { SDKProvider } from "../sync/bundles/contexts";
import { ActionView } from "./workflow-screen";
import "../kit/styles/base.css";

const ask = { kind: "prompt_agent", prompt: "Aidez-moi", period_id: "P1" } as const;
const bank = ofPeriod("P1", { id: "bank", subject_key: "bank", title: "Importer le relevé" });
const entries = ofPeriod("P1", {
  id: "entries",
  subject_key: "entries",
  title: "Valider les écritures",
  summary: "3 écritures attendent.",
  execution: ask,
});
/**
 * The summary is the title plus a full stop, so a text search that includes the full stop finds
 * the summary and not the title.
 */
const piece = (id: string, title: string) =>
  ofPeriod("P1", { id, subject_key: id, family: "document.validate", title, summary: `${title}.` });
const read = piece("read", "Faire lire les pièces");
/**
 * The minute goes into the time without padding, so it needs two digits: 10 gives T10:10:00Z,
 * while 5 would give the malformed T10:5:00Z. A label is also the entity id, so equal labels mean
 * the same document.
 */
const done = (id: string, minute: number, ...pieces: string[]) => ({
  correlation_id: id,
  business_action: "document_action",
  actor: "LLM",
  action_at: `2026-01-01T10:${minute}:00Z`,
  summary: `Action ${id}`,
  subjects: pieces.map((label) => ({ entity_type: "document", entity_id: label, label })),
});

/** The page remembers of a company what other tests have told of it. */
async function openPlan(
  siren: string,
  periodId: string | null,
  plan: () => ActionPlan | null,
  told: { readonly history?: () => readonly object[]; readonly contexts?: readonly object[] } = {},
) {
  // The same directory goes, encoded, into the route and, plain, to SDKProvider; the two have to
  // agree for the page to work on one company.
  const directory = `/books/${siren}`;
  const onPromptAgent = vi.fn();
  const host = document.createElement("div");
  document.body.append(host);
  // Registered before the page opens, so the host is removed even when opening fails.
  onTestFinished(() => host.remove());
  // ActionView stands after DatabaseProvider because it calls useDatabase. The plan is read within
  // the JSX, so a signal passed as plan updates the mounted screen. History is likewise asked for
  // at each "view" call, which lets a test change later answers.
  await openState({
    host,
    path: `/${base64Encode(directory)}/session/ses_1`,
    platform: { dbReady: () => true },
    providers: [
      UiI18nBridge,
      DialogProvider,
      (props: ParentProps) => <SDKProvider directory={directory}>{props.children}</SDKProvider>,
      DatabaseProvider,
      (props: ParentProps) => (
        <>
          <ActionView
            periodId={periodId}
            actionPlan={plan()}
            planProjection={null}
            mode="actions"
            onMode={() => {}}
            onPromptAgent={onPromptAgent}
          />
          {props.children}
        </>
      ),
    ],
    use: () => undefined,
    answers: {
      "/database/mcp-call": ({ tool }) =>
        tool === "view"
          ? { status: "OK", rows: told.history?.() ?? [] }
          : { status: "OK", contexts: told.contexts ?? [] },
    },
  });
  return onPromptAgent;
}

test("a company that is left, or whose periods aren't read yet, isn't told to be up to date", async () => {
  const contexts = [{ period_id: "P1", stage: "open" }];
  // The plan exists but has no actions and the periods are unread, which has to show as loading
  // and not as an empty plan.
  await openPlan("512345671", null, () => actionPlan({}), { contexts });
  const upToDate = page.getByText("Les périodes suivies sont à jour");
  const loading = page.getByRole("status", { name: "Chargement" });
  await expect.element(loading).toBeVisible();
  announce("tolvo-company-scope-changed", { mode: "company", siren: "512345671" });
  await expect.element(upToDate).toBeVisible();
  await expect.element(page.getByText("1 période ouverte")).toBeVisible();
  // Moving to another siren has to bring the loading state back, not leave the first company's
  // message standing.
  announce("tolvo-company-scope-changed", { mode: "company", siren: "732829320" });
  await expect.element(loading).toBeVisible();
  await expect.element(upToDate).not.toBeInTheDocument();
});

test("what is open stays so, in its place, while the agent works on the plan", async () => {
  let history = [done("first", 10, "a.pdf", "b.pdf")];
  const [plan, setPlan] = createSignal<ActionPlan | null>(
    actionPlan({ quick_actions: [bank, entries, read, piece("complete", "Compléter")] }),
  );
  const onPromptAgent = await openPlan("443061841", "P1", plan, { history: () => history });
  const row = page.getByRole("button", { name: "Valider les écritures", exact: true });
  await row.click();
  // The DOM node itself is kept, to be compared after the update: a row built anew with the same
  // text would fail the test.
  const element = row.element();
  await page.getByRole("button", { name: "Afficher les détails" }).click();
  await expect.element(page.getByRole("button", { name: "b.pdf" })).toBeVisible();

  await page.getByRole("button", { name: "Pièces à traiter", exact: true }).click();

  // The new answer must be in place before the event is announced, since the event is what makes
  // the page read the history again.
  history = [done("second", 12, "c.pdf"), ...history];
  announce("tolvo-db-changed", {});
  // Entries keeps its id and changes only its summary, so its row should be updated in place. The
  // bank action and one of the two pieces are gone.
  setPlan(actionPlan({ quick_actions: [{ ...entries, summary: "2 écritures attendent." }, read] }));
  await expect.element(page.getByText("2 écritures attendent.")).toBeVisible();
  await expect.element(page.getByText("Importer le relevé")).not.toBeInTheDocument();
  await expect.element(page.getByText("Action second")).toBeVisible();
  await expect.element(page.getByRole("button", { name: "b.pdf" })).toBeVisible();
  expect(row.element()).toBe(element);
  // All that is left of the pieces.
  await expect.element(page.getByText("Faire lire les pièces.")).toBeVisible();

  // The name can match several buttons and a click needs exactly one, hence last(). The expected
  // prompt is the one carried by entries, so its row must still work after the update.
  await page.getByRole("button", { name: "Demander à l'agent", exact: true }).last().click();
  expect(onPromptAgent).toHaveBeenCalledWith("Aidez-moi", "P1");
});

test("entries that wait in several periods are approved at once, without opening each", async () => {
  const waiting = (period: string) =>
    ofPeriod(period, {
      id: period,
      subject_key: "entries.approve",
      caused_by: [{ code: "accounting_validation_pending", entity_ids: [], entry_ids: [period] }],
    });
  // Each period has one pending entry, which gives the 2 in the button's label. The page is opened
  // without a period because the shared approval is offered only there.
  const plan = () => actionPlan({ later: [waiting("P1"), waiting("P2")] });
  await openPlan("552081317", null, plan);
  await page.getByRole("button", { name: "Valider 2 écritures" }).click();
  // This click also serves as the assertion: it fails if no dialog opened. The answer "Pas encore"
  // declines the approval.
  await page.getByRole("dialog").getByRole("button", { name: "Pas encore" }).click();
});
