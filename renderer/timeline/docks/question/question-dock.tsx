/*
 * Shows the questions of one request one at a time and sends all answers together after the last.
 * A draft holds the tab on screen and one answer for each question; the rows change it through
 * setAnswer, and an effect keeps each new draft once the storage is ready. The kept draft is
 * forgotten only when the server has taken the reply or the rejection, so a failure loses nothing.
 * Keys that the rows leave alone arrive at onKeyDown, which moves the focus, goes on or dismisses.
 */
import { useParams } from "@solidjs/router";
import { createEffect, createSignal, createUniqueId, For, on, Show } from "solid-js";
import type { QuestionRequest } from "../../../../platform/agent-server/client";
import { useLanguage } from "../../../foundation/language/context";
import { TolvoButton } from "../../../kit/button/tolvo-button";
import { takeFreeFocus } from "../focus";
import { RequestDock } from "../request-dock";
import { AnswerField, OptionRow, OwnAnswerRow } from "./answer-rows";
import { answerOf, chooseOption, chooseOwn, type DraftAnswer, noAnswer } from "./answers";
import { createBegunAnswers, type Draft } from "./begun-answers";
import { createQuestionReply } from "./send-answers";
import "./question-dock.css";

/**
 * Each gives the row wanted, without regard to the ends: ArrowUp on row 0 gives -1, and onKeyDown
 * brings that back into range.
 */
const steps: Readonly<Record<string, (row: number, last: number) => number>> = {
  ArrowDown: (row) => row + 1,
  ArrowRight: (row) => row + 1,
  ArrowUp: (row) => row - 1,
  ArrowLeft: (row) => row - 1,
  Home: () => 0,
  End: (_row, last) => last,
};

interface QuestionDockProps {
  request: QuestionRequest;
  onSubmit?: (() => void) | undefined;
}

/** The agent asks: one question after the other, all answered together. */
export function SessionQuestionDock(props: QuestionDockProps) {
  const { t } = useLanguage();
  const id = createUniqueId();
  // Read once, so one dock stands for one request as long as it is mounted.
  const { request } = props;
  const { questions } = request;
  // The spread copies the parameters of the route, so the place kept with the answers stays the
  // one where the dock was opened.
  const begun = createBegunAnswers(request, { ...useParams<{ dir: string; id?: string }>() });
  const { isSending, reply, reject } = createQuestionReply(request.id, () => props.onSubmit?.());
  const [draft, setDraft] = createSignal<Draft>({
    tab: 0,
    answers: questions.map(() => noAnswer),
  });
  // Not part of the draft: whether the field is open isn't kept with the answers.
  const [isWriting, setWriting] = createSignal(false);
  let list: HTMLFieldSetElement | undefined;
  let nextButton: HTMLButtonElement | undefined;

  // Gives the same object as long as the tab stays, so a changed answer doesn't make the keyed
  // Show below draw its rows anew, which would cost the focus.
  const question = () => questions[draft().tab] ?? { question: "", options: [] };
  const answer = () => draft().answers[draft().tab] ?? noAnswer;
  // Replaces the answer at the tab on screen; the other answers stay the same objects at the same
  // places, as answers and questions are matched by index.
  const setAnswer = (next: DraftAnswer) =>
    setDraft(({ tab, answers }) => ({
      tab,
      answers: answers.map((answer, index) => (index === tab ? next : answer)),
    }));
  // With three questions this is true from tab 2 on. An empty list counts as its own end too,
  // since 0 >= -1.
  const isLast = () => draft().tab >= questions.length - 1;

  // Read from the document each time, in the order shown. While the user's own answer is being
  // written, its row is a label without the attribute and is missing here.
  const rows = () => [...(list?.querySelectorAll<HTMLElement>("[data-answer-row]") ?? [])];
  // The own answer is the last row. Without any choice the first row is taken, which is also the
  // text field of a question without options.
  const chosenRow = () =>
    answer().isOwnChosen
      ? rows().at(-1)
      : (rows().find((row) => row.ariaChecked === "true") ?? rows()[0]);
  // Rows that were out of use have lost the focus.
  createEffect(on(isSending, (isNow) => isNow || takeFreeFocus(chosenRow), { defer: true }));
  // They are read before anybody can have answered.
  createEffect(() => begun.ready() && setDraft((draft) => begun.read() ?? draft));
  // Has to stay after the effect that reads: run first, it would write the empty draft over the
  // kept one.
  createEffect(() => begun.ready() && begun.keep(draft()));

  function show(tab: number) {
    // Ends the writing first, so that the last row is a button again and chosenRow can find it.
    // The focus comes last, when the rows of the new question are drawn.
    setWriting(false);
    setDraft(({ answers }) => ({ tab, answers }));
    chosenRow()?.focus();
  }

  async function next() {
    // The key combination still arrives while the buttons are disabled. send refuses a second call
    // by itself, but show would move to another question meanwhile.
    if (isSending()) return;
    setWriting(false);
    if (!isLast()) show(draft().tab + 1);
    else if (await reply(draft().answers.map(answerOf))) begun.forget();
  }

  // Puts the whole request aside from whichever question is on screen, not just that question.
  async function dismiss() {
    if (await reject()) begun.forget();
  }

  function onKeyDown(event: KeyboardEvent & { currentTarget: HTMLElement }) {
    // A default already prevented means that a row has used the key: Escape in a text field ends
    // the writing and must not dismiss the questions as well.
    if (event.defaultPrevented || event.isComposing || event.altKey) return;
    const isCommand = event.ctrlKey || event.metaKey;
    // Arrows and Home move in words.
    const isWords = event.target instanceof HTMLTextAreaElement;
    // This is -1 when the focus is on something other than a row, such as a button of the footer;
    // the arrows then do nothing.
    const row = rows().indexOf(event.target as HTMLElement);
    const step = isCommand || isWords ? undefined : steps[event.key];
    // The dock itself has the focus until the first step into it.
    const isEntering = event.target === event.currentTarget;
    // A held Ctrl+Enter would run through questions nobody has read, hence the test for repeat.
    if (event.key === "Escape") void dismiss();
    else if (event.key === "Enter" && isCommand && !event.repeat) void next();
    else if (isEntering && (step || (event.key === "Tab" && !event.shiftKey))) {
      chosenRow()?.focus();
    } else if (step && row >= 0) {
      // The focus stops at the ends and doesn't go round: with four rows, ArrowDown on row 3 wants
      // 4 and stays on 3.
      const last = rows().length - 1;
      rows()[Math.min(last, Math.max(0, step(row, last)))]?.focus();
    } else return;
    // Reached only when a branch above took the key; others, such as Tab between the rows, keep
    // what the browser does with them.
    event.preventDefault();
    event.stopPropagation();
  }

  return (
    <RequestDock
      name="question-dock"
      titleID={`${id}-question`}
      detailsID={`${id}-hint`}
      onKeyDown={onKeyDown}
    >
      {/* A single one has no progress to tell. */}
      <Show when={questions.length > 1}>
        <header>
          <span>
            {t("session.question.progress", {
              current: Math.min(draft().tab + 1, questions.length),
              total: questions.length,
            })}
          </span>
          <For each={questions}>
            {(_, index) => (
              <button
                type="button"
                data-slot="question-segment"
                aria-label={`${t("ui.tool.questions")} ${index() + 1}`}
                aria-current={index() === draft().tab ? "step" : undefined}
                data-answered={
                  answerOf(draft().answers[index()] ?? noAnswer).length > 0 ? "" : undefined
                }
                disabled={isSending()}
                onClick={() => show(index())}
              />
            )}
          </For>
        </header>
      </Show>
      <div data-slot="question-body">
        <h2 id={`${id}-question`}>{question().question}</h2>
        <Show when={question().options.length > 0}>
          <p id={`${id}-hint`}>
            {t(question().multiple ? "ui.question.multiHint" : "ui.question.singleHint")}
          </p>
        </Show>
        {/* Another question has rows of its own, also where they read the same. */}
        <Show when={question()} keyed>
          {(current) => (
            <fieldset ref={list} aria-labelledby={`${id}-question`} aria-describedby={`${id}-hint`}>
              <Show
                when={current.options.length > 0}
                fallback={
                  <AnswerField
                    labelledBy={`${id}-question`}
                    text={answer().own}
                    disabled={isSending()}
                    onWrite={(own) => setAnswer({ ...answer(), own, isOwnChosen: true })}
                    onEnd={(key) => {
                      // The dock gets the focus, so a second Escape dismisses the questions. Enter
                      // on blank words stays in the field.
                      if (key === "Escape") list?.closest("section")?.focus();
                      else if (answer().own.trim()) nextButton?.focus();
                    }}
                  />
                }
              >
                <For each={current.options}>
                  {(option) => (
                    <OptionRow
                      {...option}
                      multiple={current.multiple}
                      isChosen={answer().chosen.includes(option.label)}
                      disabled={isSending()}
                      onChoose={() => {
                        // The field closes, but its words stay in the draft, and with several
                        // answers they stay chosen too.
                        setWriting(false);
                        setAnswer(chooseOption(answer(), option.label, current));
                      }}
                    />
                  )}
                </For>
                <OwnAnswerRow
                  multiple={current.multiple}
                  isChosen={answer().isOwnChosen}
                  text={answer().own}
                  disabled={isSending()}
                  isWriting={isWriting()}
                  onChoose={() => {
                    // Pressing again in the open field changes neither value, so the field isn't
                    // drawn anew under the cursor.
                    setAnswer(chooseOwn(answer(), current));
                    setWriting(true);
                  }}
                  onEnd={() => setWriting(false)}
                  onDone={() => nextButton?.focus()}
                  onLeave={() => {
                    setWriting(false);
                    // Only the choice is taken back; own keeps the words for when the row is
                    // chosen again.
                    setAnswer({ ...answer(), isOwnChosen: false });
                  }}
                  onWrite={(own) => setAnswer({ ...answer(), own })}
                />
              </Show>
            </fieldset>
          )}
        </Show>
      </div>
      <footer>
        <TolvoButton
          variant="ghost"
          size="small"
          disabled={isSending()}
          aria-keyshortcuts="Escape"
          onClick={() => void dismiss()}
        >
          {t("ui.common.dismiss")}
        </TolvoButton>
        <Show when={draft().tab > 0}>
          <TolvoButton size="small" disabled={isSending()} onClick={() => show(draft().tab - 1)}>
            {t("ui.common.back")}
          </TolvoButton>
        </Show>
        <TolvoButton
          ref={nextButton}
          variant={isLast() ? "primary" : "secondary"}
          size="small"
          disabled={isSending()}
          aria-keyshortcuts="Control+Enter Meta+Enter"
          onClick={({ detail: clicks }) => {
            // A double click would pass over the next question, which nobody has read yet.
            if (clicks < 2) void next();
          }}
        >
          {t(isLast() ? "ui.common.submit" : "ui.common.next")}
        </TolvoButton>
      </footer>
    </RequestDock>
  );
}
