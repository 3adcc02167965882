import {
  createEffect,
  createMemo,
  createSignal,
  For,
  Index,
  type JSX,
  on,
  onMount,
  Show,
  untrack,
} from "solid-js";
import { plainReason } from "../../data/plain-reason";
import type { Reading } from "../../data/reading";
import { FormRefusal } from "../../forms/form-refusal";
import { createTask } from "../../forms/task";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { enterControl, firstFocusable } from "../../kit/focusable";
import { reveal } from "../../kit/reveal";
import { SectionActionBar } from "../../kit/section/section";
import { TolvoTag } from "../../kit/tag/tag";
import { TolvoTextInput } from "../../kit/text-field/tolvo-text-input";
import { createUnsavedWork } from "../../state/unsaved-work";
import { formatAmount } from "../../tables/amount";
import { LineFields } from "./settlement-line-fields";
import {
  balanceOf,
  choicesFor,
  isBlank,
  isLineComplete,
  kindOf,
  newLine,
  restOf,
  type SettlementKind,
  type SettlementLine,
  saySame,
  shareProblem,
  totalOf,
  withChanged,
  withoutLine,
  withSuggested,
} from "./settlement-lines";
import type { Suggestion } from "./suggestion";
import "./settlement-form.css";

const UNSENT = "settlement";

/** What was typed and not sent, on top of which lines. */
interface LeftLines {
  readonly on: string;
  readonly lines?: readonly SettlementLine[];
  readonly justification?: string;
}

/** Fails with the reason why it wasn't taken. */
type Send = (lines: readonly SettlementLine[], justification: string) => Promise<void>;

interface SettlementFormProps {
  /** Id of the piece or movement: what was typed for it comes back after Escape. */
  readonly subject: string;
  readonly kinds: readonly SettlementKind[];
  /** Begins with these; what stands in the books already is only sent once it was changed. */
  readonly initialLines: readonly SettlementLine[];
  readonly isStored: boolean;
  /** What somebody wrote beside it before. */
  readonly justification?: string | undefined;
  readonly expected: number;
  /** "Document" or "Mouvement": whose amount is expected. */
  readonly expectedLabel: string;
  /** More than what is expected can't be told. */
  readonly isLimited?: boolean | undefined;
  /** Offered before all else; one that alone is sure is filled in. */
  readonly suggestions?: readonly Suggestion[] | undefined;
  /** Where the choices come from: one that can't be read says why it has none. */
  readonly readings: readonly Pick<Reading, "value" | "failure">[];
  /** Tells more of what was filled in, and may propose more. */
  readonly remark?:
    | ((
        lines: readonly SettlementLine[],
        take: (suggestion: Suggestion) => void,
        /** Sends the form with what it can't tell itself. */
        sendBy: (send: Send) => void,
      ) => JSX.Element)
    | undefined;
  readonly onSubmit: Send;
  readonly onBack: () => void;
}

/** Says where money came from or went to, in as many lines as it takes. */
export function SettlementForm(props: SettlementFormProps) {
  const initial = props.initialLines;
  const [lines, setLines] = createSignal(initial);
  const before = props.justification ?? "";
  const [justification, setJustification] = createSignal(before);
  const [problem, setProblem] = createSignal<string>();
  const task = createTask();
  let form: HTMLFormElement | undefined;
  let submitButton: HTMLButtonElement | undefined;

  const unsaved = createUnsavedWork(props.subject);
  const base = () => JSON.stringify(props.initialLines);
  function edit(next: readonly SettlementLine[]) {
    setLines(next);
    // What was refused is told no more.
    setProblem(undefined);
    keep();
  }
  function keep() {
    // Lines that say nothing yet would keep what is likely from being filled in the next time.
    const isBegun = props.isStored || lines().some(saysWhatFor);
    const left: LeftLines = {
      on: base(),
      ...(isBegun && { lines: lines() }),
      ...(justification() !== before && { justification: justification() }),
    };
    unsaved.write(UNSENT, left.lines || left.justification !== undefined ? left : undefined);
  }
  /** An amount alone does only where there is nothing to choose. */
  const saysWhatFor = (line: SettlementLine) =>
    Boolean(line.choice) || (!isBlank(line) && !kindOf(props.kinds, line)?.choices);
  const forget = () => unsaved.write(UNSENT, undefined);
  createEffect(
    on(unsaved.ready, (isReady) => {
      const left = isReady ? unsaved.read<LeftLines>(UNSENT) : undefined;
      if (left?.on !== base()) return;
      if (left.lines) setLines(left.lines);
      if (left.justification !== undefined) setJustification(left.justification);
    }),
  );

  const unread = () =>
    props.readings.map((one) => (one.value() ? undefined : one.failure())).find(Boolean);
  const rest = () => restOf(props.kinds, lines(), props.expected);
  const chosen = createMemo(() => new Set(lines().map(({ choice }) => choice)));
  const told = () => lines().filter((line) => !isBlank(line));
  const isChanged = () =>
    !props.isStored || !saySame(told(), props.initialLines) || justification().trim() !== before;
  const isTooMuch = () => props.isLimited === true && rest() < 0;
  const canSubmit = () =>
    isChanged() &&
    !isTooMuch() &&
    (props.isStored || told().length > 0) &&
    told().every((line) => isLineComplete(props.kinds, told(), line)) &&
    !shareProblem(props.kinds, told());
  const submitLabel = () => {
    if (!props.isStored) return "Rapprocher";
    return told().length > 0 ? "Enregistrer" : "Supprimer le rapprochement";
  };
  const add = (kind: SettlementKind) => {
    const line = newLine(kind, rest());
    // Who asks for another kind has no use for a line that still waits.
    const kept = lines().filter((one) => !isBlank(one) || one.kind === kind.value);
    edit(kind.isAlone ? [line] : [...kept, line]);
    // Keys go on with what the new line is about.
    const added = [...(form?.querySelectorAll(".settlement-line") ?? [])].at(-1);
    enterControl(added?.querySelectorAll<HTMLElement>("button, input[inputmode=decimal]")[1]);
  };
  /** Once all is told, Enter confirms it. */
  const leadOn = () => {
    if (canSubmit() && rest() === 0) submitButton?.focus();
  };
  const isTaken = ({ lines }: Suggestion) => lines.every(({ choice }) => chosen().has(choice));
  const withLikely = ({ lines: next }: Suggestion) =>
    withSuggested(props.kinds, lines(), next, props.expected, props.isLimited);
  function take(suggestion: Suggestion) {
    edit(withLikely(suggestion));
    if (canSubmit()) submitButton?.focus();
  }
  async function submit(send: Send) {
    setProblem(undefined);
    const sending = send(told(), justification().trim());
    await sending.then(forget, (error) => {
      setProblem(plainReason(error));
      // Others may have told something else since: what was typed comes back on top of that.
      if (unsaved.has(UNSENT)) keep();
    });
  }
  const sendBy = (send: Send) => {
    if (canSubmit()) void task.start(() => submit(send));
  };
  /** Beside a piece the button that opened the form is gone: keys go on in it. */
  let beginning: HTMLElement | undefined;
  onMount(() => {
    if (!form) return;
    reveal(form);
    if (document.activeElement !== document.body) return;
    beginning = firstFocusable(form);
    beginning?.focus({ preventScroll: true });
  });
  createEffect(() => {
    const [only, ...others] = props.suggestions?.filter(({ state }) => state === "sure") ?? [];
    if (only && others.length === 0 && untrack(lines) === initial) {
      setLines(untrack(() => withLikely(only)));
      // Enter goes on through a statement, unless somebody went elsewhere meanwhile.
      queueMicrotask(() => {
        const { activeElement: current } = document;
        if (current && (current === beginning || current.matches("[role=dialog]")))
          submitButton?.focus();
      });
    }
  });
  return (
    <form
      ref={form}
      class="settlement-form"
      // What was typed comes back with it.
      data-entered="false"
      lang="fr"
      onSubmit={(event) => {
        event.preventDefault();
        sendBy(props.onSubmit);
      }}
    >
      <Show when={unread()}>
        <p class="tolvo-canon-message" data-tone="critical" role="alert">
          {unread()}
        </p>
      </Show>
      <For each={props.suggestions}>
        {(suggestion) => (
          <div class="settlement-suggestion">
            <span title={suggestion.label}>{suggestion.label}</span>
            <small>{suggestion.description}</small>
            <TolvoButton
              size="small"
              disabled={isTaken(suggestion)}
              onClick={() => take(suggestion)}
            >
              {isTaken(suggestion) ? "Ajouté" : "Ajouter"}
            </TolvoButton>
          </div>
        )}
      </For>
      {/* By place: who types in a line stays in it while it changes. */}
      <Index each={lines()}>
        {(line, position) => (
          <LineFields
            kinds={props.kinds}
            line={line()}
            position={position}
            choices={choicesFor(props.kinds, lines(), line())?.filter(
              ({ value }) => value === line().choice || !chosen().has(value),
            )}
            rest={rest()}
            isTooMuch={isTooMuch()}
            isLimited={props.isLimited}
            onChange={(next) =>
              edit(withChanged(props.kinds, lines(), position, next, props.expected))
            }
            onRemove={() => edit(withoutLine(props.kinds, lines(), position, props.expected))}
            // The list gives the focus back as it closes.
            onChosen={() => queueMicrotask(leadOn)}
          />
        )}
      </Index>
      <div class="settlement-add">
        {/* They stay while movements come in: a click in between would be lost. */}
        <Index each={props.kinds.filter(({ addLabel }) => addLabel)}>
          {(kind) => (
            <TolvoButton variant="ghost" size="small" icon="plus-small" onClick={() => add(kind())}>
              <span class="sr-only">Ajouter&nbsp;: </span>
              {kind().addLabel}
            </TolvoButton>
          )}
        </Index>
      </div>
      <p class="settlement-total">
        <span>
          Total <b>{formatAmount(totalOf(props.kinds, lines()))}</b>
        </span>
        <span>
          {props.expectedLabel} <b>{formatAmount(props.expected)}</b>
        </span>
        <span role="status">
          <TolvoTag variant={isTooMuch() ? "critical" : balanceOf(rest())[1]}>
            {balanceOf(rest())[0]}
          </TolvoTag>
        </span>
      </p>
      <Show when={shareProblem(props.kinds, told())}>
        {(reason) => (
          <p class="tolvo-canon-message" data-tone="warning" role="status">
            {reason()}
          </p>
        )}
      </Show>
      {props.remark?.(lines(), take, sendBy)}
      <TolvoTextInput
        aria-label="Justification"
        placeholder="Justification (optionnelle)"
        value={justification()}
        onInput={({ currentTarget }) => {
          setJustification(currentTarget.value);
          keep();
        }}
      />
      <Show when={problem()}>
        <div>
          <FormRefusal reason={problem()} />
        </div>
      </Show>
      <SectionActionBar
        left={
          <TolvoButton
            variant="ghost"
            size="small"
            disabled={task.running()}
            onClick={() => {
              forget();
              props.onBack();
            }}
          >
            Annuler
          </TolvoButton>
        }
        right={
          <TolvoButton
            ref={submitButton}
            type="submit"
            variant="primary"
            size="small"
            disabled={task.running() || !canSubmit()}
          >
            {task.running() ? "Enregistrement..." : submitLabel()}
          </TolvoButton>
        }
      />
    </form>
  );
}
