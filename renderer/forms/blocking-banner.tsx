/*
 * Puts an open question before the user and carries the answer to the books. The code, kind and
 * schema of the blocking decide which buttons appear: to confirm, to choose, or to put the
 * question aside with a reason. Whatever is clicked ends in `settle`, which runs one task: it
 * checks what stands against a validation, makes the call, tells a failure, or reports success to
 * the parent and names the choice. The banner doesn't hide itself after an answer; the parent
 * learns of it through `onResolved`.
 */
import { createSignal, For, type JSX, Show } from "solid-js";
import type { Blocking } from "../../platform/accounting/records/blockings";
import type { ChangeAnswer } from "../../platform/accounting/records/changes";
import { isMcpError, type McpToolResult, mcpErrorText } from "../data/calls/answers";
import { useDatabase } from "../data/context";
import { counted } from "../foundation/plural";
import type { Fields } from "../foundation/values";
import { announce } from "../foundation/window-events";
import { TolvoButton } from "../kit/button/tolvo-button";
import { TolvoIconButton } from "../kit/button/tolvo-icon-button";
import { SectionActionBar } from "../kit/section/section";
import { TolvoTextInput } from "../kit/text-field/tolvo-text-input";
import { Alert } from "./alert";
import { decideDraft } from "./decide-draft";
import { tellFailure } from "./failure";
import { blockingDetailLines } from "./schema/blocking-errors";
import { blockingDisplayMessage, blockingDisplayTitle } from "./schema/blocking-text";
import { plainChoices } from "./schema/resolution";
import { createTask } from "./task";
import { tellAnswered } from "./tell-answered";

const MOST_LINES = 4;
/** Said where entries would become final with the old amounts. */
export const SAVE_FIRST = "Sauvegardez d'abord vos modifications, ou annulez-les.";
/**
 * Sent when the reason is empty or all blanks, so that the history has something to show.
 */
const SKIPPED = "Ignoré par l'utilisateur";

interface BlockingBannerProps {
  readonly blocking: Blocking;
  /** Nothing is wrong: it is only what comes next. */
  readonly isNextStep?: boolean | undefined;
  readonly entityType: "document" | "period";
  readonly entityId: string;
  /** Of the piece. */
  readonly day?: string | null | undefined;
  /**
   * Called after a successful answer and not after a failed one, so the question stays as it was
   * when the call didn't go through.
   */
  readonly onResolved: () => void;
  /** Something is typed that isn't saved: its entries have to wait for it. */
  readonly hasCorrections: boolean;
  /** Asked before entries become final: what stands against it. */
  readonly heldBackBy: () => Promise<string | undefined>;
  /** The form that answers it, where a click isn't enough. */
  readonly children?: JSX.Element;
}

/** An open question, with the answers that take one click. */
export function SectionBlockingBanner(props: BlockingBannerProps) {
  const database = useDatabase();
  const task = createTask();
  const schema = () => props.blocking.resolution_schema;
  // Whatever isn't "hard" counts as soft, a kind that is unknown here included.
  const isSoft = () => props.blocking.kind !== "hard";
  // A next step gets no tone at all, so it doesn't look like a warning; the tone of a real
  // question follows its kind.
  const look = () =>
    props.isNextStep
      ? ({ icon: "book-open" } as const)
      : ({ icon: "triangle-alert", tone: isSoft() ? "warning" : "critical" } as const);
  const isDraft = () => props.blocking.code === "draft_pending_confirmation";
  // Either mark is enough: the layout of the schema, or the type of the resolution where there is
  // no schema.
  const isAcknowledged = () =>
    schema()?.layout === "acknowledge" || props.blocking.resolution_type === "acknowledgment";
  const choices = () => plainChoices(props.blocking);
  // A soft question with choices has its ways out among them, so it gets no button to ignore it. A
  // hard one can't be put aside at all.
  const isSkippable = () => isSoft() && choices().length === 0;
  const isValidation = () => props.blocking.code === "accounting_validation_pending";
  // Holds back the validation alone. Other confirmations stay possible while something is unsaved,
  // since the amounts become final only here.
  const isHeld = () => isValidation() && props.hasCorrections;
  const title = () =>
    props.blocking.code === "extraction_failed"
      ? "Extraction à corriger"
      : blockingDisplayTitle(props.blocking);
  // A validation is no fault, so it comes without lines of detail.
  const lines = () => (isValidation() ? [] : blockingDetailLines(props.blocking));
  // With 6 lines four are shown and 2 are counted as others. With 3 this is -1, hence the test for
  // more than 0 below.
  const hidden = () => lines().length - MOST_LINES;

  // The order matters: the check before the call keeps entries from becoming final too early, and
  // an error returns before the parent is told. `chosen` is the label of a choice; confirming and
  // skipping pass none, so they end without a notice that names the answer.
  const settle = (run: () => Promise<McpToolResult<Partial<ChangeAnswer>>>, chosen?: string) =>
    task.start(async () => {
      // Asked at the click and not while drawing, as it needs a call of its own and has to be true
      // at that moment. For other questions `reason` is false and nothing is awaited.
      const reason = isValidation() && (await props.heldBackBy());
      if (reason) return tellFailure(reason);
      const answer = await run();
      if (isMcpError(answer)) return tellFailure(mcpErrorText(answer));
      props.onResolved();
      if (chosen) tellAnswered(database, answer, chosen);
    });
  // A plain confirmation passes no resolution; the code of the blocking then says all there is to
  // say.
  const resolve = (resolution?: Fields, chosen?: string) =>
    settle(
      () =>
        database.resolveBlocking(props.entityType, props.entityId, props.blocking.code, resolution),
      chosen,
    );
  // A draft of a piece is decided by its own action, where "reject" passes true and any other
  // value false. All else is sent under the key that the schema names: with the key "kind" and the
  // value "x" that is `{ kind: "x" }`, and without a key `{ action: "x" }`. A draft of a period
  // takes this second way too.
  const choose = (value: string, label: string) =>
    isDraft() && props.entityType === "document"
      ? settle(() =>
          database.runMutation({
            key: ["mutation", "document_action", props.entityId],
            run: () => decideDraft(database, props.entityId, value === "reject"),
          }),
        )
      : resolve({ [schema()?.choice_key ?? "action"]: value }, label);
  // Both ways run through `settle`, so a refusal is told in the same manner. For a piece without a
  // match the reason travels inside the resolution; otherwise it is an argument of the skip.
  const skip = (reason: string) => {
    const { entityType, entityId, blocking } = props;
    // A piece that no movement pays is an answer, not a question put aside.
    return entityType === "document" && blocking.code === "no_match"
      ? resolve({ action: "unpaid_invoice", reason })
      : settle(() => database.skipBlocking(entityType, entityId, blocking.code, reason));
  };
  return (
    <>
      <Alert {...look()} title={title()}>
        <Show when={blockingDisplayMessage(props.blocking)}>{(text) => <p>{text()}</p>}</Show>
        <For each={lines().slice(0, MOST_LINES)}>{(line) => <p>{line}</p>}</For>
        <Show when={hidden() > 0}>
          <p>et {counted(hidden(), "autre")}</p>
        </Show>
        <Show when={isSkippable() && props.blocking.skip_consequence}>
          {(text) => <p>Si vous l'ignorez, {text().charAt(0).toLowerCase() + text().slice(1)}</p>}
        </Show>
        <OtherPiece blocking={props.blocking} />
        {/* Its date may be right: then the period is to be opened, or added. */}
        <Show when={props.blocking.code === "period_mismatch"}>
          <button
            type="button"
            class="tolvo-canon-alert-link"
            onClick={() =>
              announce("tolvo-open-settings", { tab: "periods", day: props.day ?? undefined })
            }
          >
            Voir les périodes
          </button>
        </Show>
      </Alert>
      {props.children}
      <Show when={isSkippable() || isAcknowledged() || choices().length > 0}>
        <SectionActionBar
          left={
            <Show when={isSkippable()}>
              <SkipAction isBusy={task.running()} onSkip={skip} />
            </Show>
          }
          right={
            <>
              <Show when={isAcknowledged()}>
                <Show when={isHeld()}>
                  <span class="tolvo-canon-message">{SAVE_FIRST}</span>
                </Show>
                <TolvoButton
                  variant="primary"
                  size="small"
                  disabled={task.running() || isHeld()}
                  onClick={() => void resolve()}
                >
                  {isValidation() ? "Valider comptablement" : "Confirmer"}
                </TolvoButton>
              </Show>
              <For each={choices()}>
                {({ value, label }, index) => (
                  <TolvoButton
                    // A single one stands beside a form, which is the usual answer.
                    variant={
                      choices().length === 1 ? "secondary" : index() === 0 ? "primary" : "ghost"
                    }
                    size="small"
                    disabled={task.running()}
                    onClick={() => void choose(value, label)}
                  >
                    {label}
                  </TolvoButton>
                )}
              </For>
            </>
          }
        />
      </Show>
    </>
  );
}

/** Who is asked about a double wants to see the other one. */
function OtherPiece(props: { readonly blocking: Blocking }) {
  // Any part of the path may be missing, and then there is no link. The id is turned into text
  // only when it is announced.
  const id = () => props.blocking.details?.context?.other_document_id;
  return (
    <Show when={id()}>
      {(other) => (
        <button
          type="button"
          class="tolvo-canon-alert-link"
          onClick={() => announce("tolvo-open-document", { doc_id: String(other()) })}
        >
          Voir l'autre pièce
        </button>
      )}
    </Show>
  );
}

/** Puts a question aside, with the reason that the history shows. */
function SkipAction(props: {
  readonly isBusy: boolean;
  readonly onSkip: (reason: string) => Promise<void>;
}) {
  // Kept apart from the text: closing the field hides it, and opening it again brings back what
  // was typed. Confirming doesn't close it either, so after a failed call the reason is still
  // there for another try.
  const [isOpen, setOpen] = createSignal(false);
  const [reason, setReason] = createSignal("");
  return (
    <Show
      when={isOpen()}
      fallback={
        <TolvoButton
          variant="ghost"
          size="small"
          disabled={props.isBusy}
          onClick={() => setOpen(true)}
        >
          Ignorer
        </TolvoButton>
      }
    >
      <TolvoTextInput
        density="compact"
        aria-label="Motif"
        placeholder="Motif (optionnel)"
        value={reason()}
        onInput={({ currentTarget }) => setReason(currentTarget.value)}
      />
      <TolvoButton
        variant="secondary"
        size="small"
        disabled={props.isBusy}
        onClick={() => void props.onSkip(reason().trim() || SKIPPED)}
      >
        Confirmer
      </TolvoButton>
      <TolvoIconButton icon="x" aria-label="Fermer" onClick={() => setOpen(false)} />
    </Show>
  );
}
