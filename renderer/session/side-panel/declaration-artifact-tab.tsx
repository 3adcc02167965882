/*
 * Shows the printed PDF of one declaration, with its state and the steps that this state allows.
 * The declaration id drives the reading of a row through the "view" call; the row's path then
 * drives the shown file and the viewer. A step chosen in the menu runs against the database, and
 * once it succeeds the row is read again, so that the badge, the menu and the PDF follow the new
 * state. News of changed books rereads the row in the same way.
 */
import { createEffect, createSignal, For, on, onCleanup, Show } from "solid-js";
import { answerOrThrow } from "../../data/calls/answers";
import { useDatabase } from "../../data/context";
import { plainReason } from "../../data/plain-reason";
import { tellDeclarationStep } from "../../declarations/declaration-step";
import { useFilingQuestion } from "../../declarations/filing-question";
import { type Step, stepDone, stepLabel } from "../../declarations/steps";
import { listen } from "../../foundation/window-events";
import { TolvoIconButton } from "../../kit/button/tolvo-icon-button";
import { DropdownMenu } from "../../kit/menu/menus";
import { PlaceState } from "../../kit/place-state/place-state";
import { TolvoTag } from "../../kit/tag/tag";
import { useFile } from "../../state/files/context";
import { createShownFile } from "../../state/files/shown-file";
import { getFiscalFormShortLabel } from "../../state/suggestions/fiscal-forms";
import { PdfViewer } from "../../viewers/pdf/pdf-viewer";
import { type Artifact, readArtifact, stateBadge } from "./declaration-artifact";
import { PrintButton } from "./print-button";
import "./declaration-artifact-tab.css";

export function DeclarationArtifactTab(props: { declarationId: string }) {
  const database = useDatabase();
  const file = useFile();
  const [artifact, setArtifact] = createSignal<Artifact>();
  // Concerns the row alone. The PDF has a loading state of its own, and `message` joins the two.
  const [status, setStatus] = createSignal<"loading" | "ready" | { readonly error: string }>(
    "loading",
  );
  const [isBusy, setBusy] = createSignal(false);

  async function load(): Promise<void> {
    // Taken before the await, so that the answer can be compared with the declaration that is
    // shown when it arrives.
    const { declarationId } = props;
    setStatus("loading");
    let next: { row?: Artifact; status: "ready" | { error: string } };
    try {
      const answer = await database.mcpCall("view", {
        name: "declaration-artifact",
        params: { declaration_id: declarationId },
        limit: 1,
      });
      const [row] = answerOrThrow(answer).rows;
      // An empty answer is "ready" without a row: the header then falls back to "PDF déclaration"
      // and the body to "PDF introuvable.".
      next = { ...(row && { row: readArtifact(row) }), status: "ready" };
    } catch (error) {
      next = { status: { error: plainReason(error) } };
    }
    // Another declaration may be shown by now: this one must never be filed in its place.
    if (props.declarationId !== declarationId) return;
    // After a failure `next.row` is undefined. This clears the earlier artifact and its menu with
    // it, so no step is offered for a row that could not be read.
    setArtifact(next.row);
    setStatus(next.status);
  }
  createEffect(
    on(
      () => props.declarationId,
      () => void load(),
    ),
  );
  // It may be filed elsewhere.
  onCleanup(listen("tolvo-db-changed", () => void load()));
  const { state, pdf } = createShownFile(() => artifact()?.path);

  const askFiling = useFilingQuestion();
  // Takes the steps that file nothing: `correct` passes true as the last argument, `prepare_again`
  // passes false.
  const prepare = (step: Step, { periodId, formCode }: Artifact) =>
    database.declarationPrepare(periodId ?? "", formCode, step === "correct");

  async function run(step: Step) {
    const current = artifact();
    // A step needs a loaded row, and is ignored while the call of another one is running.
    if (!current || isBusy()) return;
    const { declarationId, periodId, formCode } = current;
    // The long name would push the period out of the title.
    const label = getFiscalFormShortLabel(formCode);
    const isSent = step === "submit_as_sent";
    const isFiling = step === "submit" || isSent;
    const asked = { label, periodId, declarationId, payable: null, isSent };
    // Filing needs a submission date, and without an answer the run ends before anything is
    // called. Other steps skip the question, so `submittedAt` stays undefined and leads them to
    // `prepare` below.
    const submittedAt = isFiling ? await askFiling(asked) : undefined;
    if (isFiling && !submittedAt) return;
    setBusy(true);
    const call = submittedAt
      ? database.declarationSubmit(declarationId, { submittedAt }, periodId)
      : prepare(step, current);
    if (await tellDeclarationStep(call, stepDone[step])) {
      // Not awaited: the period's inventory is refreshed while this tab reads its own row again.
      if (current.periodId) void database.loadInventory(current.periodId);
      await load();
      // Taken from the row just read, not from `current`, which still holds the path from before
      // the step.
      const path = artifact()?.path;
      // It may have been printed anew under its old name.
      if (path) void file.load(path, { force: true });
    }
    // Lowered after the rereading, so the menu stays disabled until that is over.
    setBusy(false);
  }

  const message = () => {
    // Stands in the viewer's place while there is no PDF. Loading of the row or the file comes
    // first, then the row's error; what remains is a row without a file to show.
    const current = status();
    if (current === "loading" || state()?.loading) return "Chargement du PDF...";
    return typeof current === "object" ? current.error : "PDF introuvable.";
  };

  return (
    <div data-component="declaration-artifact" lang="fr">
      <header>
        <Show
          when={artifact()}
          fallback={status() === "loading" ? "Chargement..." : "PDF déclaration"}
        >
          {(shown) => (
            <>
              <div data-slot="artifact-name">
                <h2>{shown().formLabel}</h2>
                <p>{shown().filename}</p>
              </div>
              <TolvoTag variant={stateBadge(shown().state)[1]}>
                {stateBadge(shown().state)[0]}
              </TolvoTag>
              <Show when={shown().path}>{(path) => <PrintButton path={path()} />}</Show>
              <Show when={shown().steps.length > 0}>
                <DropdownMenu placement="bottom-end" gutter={4}>
                  <DropdownMenu.Trigger
                    as={TolvoIconButton}
                    icon="ellipsis"
                    aria-label="Actions"
                    disabled={isBusy()}
                  />
                  <DropdownMenu.Portal>
                    <DropdownMenu.Content>
                      <For each={shown().steps}>
                        {(step) => (
                          <DropdownMenu.Item onSelect={() => void run(step)}>
                            {step === "submit"
                              ? "Déposer la déclaration"
                              : stepLabel(step, { code: shown().formCode, declaration: undefined })}
                          </DropdownMenu.Item>
                        )}
                      </For>
                    </DropdownMenu.Content>
                  </DropdownMenu.Portal>
                </DropdownMenu>
              </Show>
            </>
          )}
        </Show>
      </header>
      <Show when={pdf()} fallback={<PlaceState state="empty" message={message()} />}>
        {(src) => <PdfViewer src={src()} />}
      </Show>
    </div>
  );
}
