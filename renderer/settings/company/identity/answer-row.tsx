/*
 * Shows what was answered about a source of sales and lets the user replace it, in one form per
 * question. Choosing another answer only drafts it; below it the row then asks since when, and
 * what held before if that isn't clear. The draft lives in three signals, which are also handed to
 * keepEntered so that unsaved work can be found and resumed. It goes to onSave once it is complete
 * and is dropped when that reports success.
 */
import { createEffect, createSignal, on, type ParentProps, Show } from "solid-js";
import { type Day, formatDay, isDay } from "../../../../platform/accounting/records/days";
import { keepEntered } from "../../../forms/keep-entered";
import { createTask } from "../../../forms/task";
import { TolvoButton } from "../../../kit/button/tolvo-button";
import { firstFocusable } from "../../../kit/focusable";
import { SettingsRow, SettingsSelectRow } from "../../../kit/settings-row/settings-row";
import type { UnsavedWork } from "../../../state/unsaved-work";
import { TolvoDateInput } from "../../../tables/date-field/date-input";
import { type Answer, answerBefore, labelOf, type ToldOfSource } from "./source-answers";
import "./answer-row.css";

/**
 * Without a day the answer holds from the start.
 */
export interface NewAnswer {
  readonly answer: Answer;
  readonly since?: Day | undefined;
  /** What held until that day, where something else was said. */
  readonly before?: Answer | undefined;
}

/** What ends a change of a source; it comes into sight with it, and stays there when more is asked. */
export function SourceActions(props: ParentProps<{ readonly isLower?: boolean }>) {
  let host!: HTMLDivElement;
  // Runs once the element is there and again when isLower changes, as a further row then pushes
  // the buttons down; on() keeps it from following anything else.
  createEffect(
    on(
      () => props.isLower,
      () => host.scrollIntoView({ block: "nearest" }),
    ),
  );
  return (
    <div ref={host} class="source-answer-actions">
      {props.children}
    </div>
  );
}

/** "Depuis le 01/05/2026. Avant : toutes." */
function historyOf({ answers }: ToldOfSource): string | undefined {
  // The answers are ordered from oldest to newest, so reversing a copy puts the one in force first
  // and the one it replaced second.
  const [last, former] = answers.toReversed();
  if (!last) return undefined;
  if (!last.since) return "Depuis toujours.";
  const before = former && ` Avant\u00a0: ${labelOf(former.answer).toLowerCase()}.`;
  return `Depuis le ${formatDay(last.since)}.${before ?? ""}`;
}

/** An answer, changed only once it is said since when: a mistake is put right from the start, a new program isn't. */
export function AnswerRow(props: {
  readonly told: ToldOfSource;
  readonly unsaved: UnsavedWork;
  /** Whether it was taken. */
  readonly onSave: (answer: NewAnswer) => Promise<boolean>;
}) {
  // Undefined while nothing is being changed; this alone decides whether the lower rows are there.
  const [next, setNext] = createSignal<Answer>();
  /** As typed where that is no day. */
  const [since, setSince] = createSignal("");
  const [before, setBefore] = createSignal<Answer>();
  const task = createTask();
  let form!: HTMLFormElement;
  // Kept under the question's own name, so that drafts of several questions about a source stay
  // apart. Without a chosen answer there is nothing to keep.
  keepEntered(props.unsaved, props.told.about, {
    left() {
      const answer = next();
      return answer && { answer, since: since(), before: before() };
    },
    resume(left) {
      setNext(left.answer);
      setSince(left.since);
      setBefore(left.before);
    },
    stored: () => props.told.answers,
  });

  const current = () => props.told.answers.at(-1)?.answer;
  // The signal may hold half a date, which counts as no day yet but already replaces "Depuis
  // toujours" by the submit button.
  const day = () => (isDay(since()) ? since() : undefined);
  const held = () => answerBefore(props.told, since());
  /** The same before and after would be no change. */
  const formerly = () => before() ?? (held() === next() ? undefined : held());
  const asksBefore = () => day() !== undefined && held() !== undefined;
  // Complete with a real day and a former answer that differs. If "none" held and "all" is chosen,
  // a day is enough; if "all" held already, it waits until something else is chosen for the time
  // before.
  const isWhole = () => day() !== undefined && (formerly() !== undefined || held() === undefined);

  // Choosing anew clears the day and the former answer, since both belonged to the previous
  // choice.
  function begin(answer: Answer | undefined) {
    setNext(answer);
    setSince("");
    setBefore(undefined);
  }
  // The button that was pressed vanishes with the lower rows, so focus is moved to the first
  // control of the form and isn't lost.
  function close() {
    begin(undefined);
    firstFocusable(form)?.focus();
  }
  const save = (answer: NewAnswer) =>
    task.start(async () => {
      // A refused answer leaves the draft open to be sent again.
      if (await props.onSave(answer)) close();
    });
  function saveFromDay() {
    const answer = next();
    // Tested here as well, because a form can be submitted by the Enter key and not just by its
    // button.
    if (!answer || !isWhole()) return;
    // A former answer that merely repeats what the history says is left out; it is sent only where
    // it corrects it.
    void save({ answer, since: day(), before: before() === held() ? undefined : before() });
  }

  return (
    <form
      ref={form}
      class="source-answer"
      data-entered={next() !== undefined}
      onSubmit={(event) => {
        // Otherwise the browser would send the form itself and load the page anew.
        event.preventDefault();
        saveFromDay();
      }}
    >
      <SettingsSelectRow
        title={props.told.title}
        description={
          <>
            {props.told.description}. {historyOf(props.told)}{" "}
            <Show when={!next() && current()}>
              {(answer) => (
                <button
                  type="button"
                  class="tolvo-canon-link"
                  aria-description={props.told.title}
                  onClick={() => begin(answer())}
                >
                  Changer la date
                </button>
              )}
            </Show>
          </>
        }
        options={props.told.options}
        current={next() ?? current()}
        placeholder="Pas encore dit"
        disabled={task.running()}
        onSelect={(answer) => begin(answer === current() ? undefined : answer)}
      />
      <Show when={next()}>
        {(answer) => (
          <>
            <SettingsRow
              title={"Depuis quand\u00a0?"}
              description="À dire pour enregistrer&nbsp;: la date du changement, si votre caisse ou votre logiciel a changé."
            >
              <TolvoDateInput
                aria-label={"Depuis quand\u00a0?"}
                value={since()}
                disabled={task.running()}
                onValueChange={setSince}
                onUnread={setSince}
              />
            </SettingsRow>
            <Show when={asksBefore()}>
              <SettingsSelectRow
                title="Avant cette date"
                description="Ce qui reste vrai pour les ventes d’avant."
                options={props.told.options.filter(({ value }) => value !== answer())}
                current={formerly()}
                placeholder="À dire"
                disabled={task.running()}
                onSelect={setBefore}
              />
            </Show>
            <SourceActions isLower={asksBefore()}>
              <TolvoButton variant="ghost" disabled={task.running()} onClick={close}>
                Annuler
              </TolvoButton>
              <Show
                when={since()}
                fallback={
                  <TolvoButton
                    variant="secondary"
                    disabled={task.running()}
                    onClick={() => void save({ answer: answer() })}
                  >
                    Depuis toujours
                  </TolvoButton>
                }
              >
                <TolvoButton type="submit" disabled={task.running() || !isWhole()}>
                  {task.running() ? "Enregistrement..." : "Enregistrer"}
                </TolvoButton>
              </Show>
            </SourceActions>
          </>
        )}
      </Show>
    </form>
  );
}
