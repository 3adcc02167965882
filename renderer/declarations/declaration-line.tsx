/*
 * Draws one return or formality as a table row, with a second row for the notes on its last step.
 * The button behind the document and the items of the menu both go through `take`, which leaves
 * the work to `desk` and then finds a new place for the keyboard focus if the old one is gone.
 * What is shown follows from the row, the step that `desk` reports for it and the place that
 * `desk` holds for the screen; the line keeps no state of its own but the reference to its
 * element.
 */
import { createEffect, createMemo, For, Show } from "solid-js";
import { isFormality } from "../../platform/accounting/records/declarations";
import { useDatabase } from "../data/context";
import { formatDate } from "../forms/document-values";
import { TolvoIconButton } from "../kit/button/tolvo-icon-button";
import { leadKeysTo } from "../kit/focusable";
import { DropdownMenu } from "../kit/menu/menus";
import { reveal } from "../kit/reveal";
import { TolvoTag } from "../kit/tag/tag";
import { balanceOf, missingDocument, statusBadge } from "./badges";
import type { DeclarationDesk } from "./desk";
import { nameWithoutForm, partOfPeriod } from "./full-name";
import { canBeShown, type DeclarationRow, documentTab, findForm, formsOf } from "./rows";
import { StepNotes } from "./step-notes";
import { nextStep, type Step, stepLabel, stepsFor } from "./steps";

export interface LineProps {
  readonly row: DeclarationRow;
  /** Formalities have none, and nothing to pay. */
  readonly hasForms: boolean;
  /** Whether any return of the screen tells what is to be paid. */
  readonly hasBalance: boolean;
  /** None for the whole company: its rows name their period. */
  readonly periodId: string | null;
  readonly desk: DeclarationDesk;
  readonly openTab: (tab: string) => void;
}

/** What comes next stands behind the document that there is. */
const nextIn = (place: Element | null | undefined) =>
  place?.querySelector<HTMLElement>(".declaration-document > button:last-of-type");

/** A filed return that is corrected moves up among those that are left to file. */
const bringIntoSight = (notes: HTMLElement) =>
  void requestAnimationFrame(() => {
    // A Solid ref is called before the row is in the document, so the scrolling waits a frame; by
    // then the line above can be found as well. The notes come first, then their line, and
    // `nearest` moves nothing that is already in view.
    for (const line of [notes, notes.previousElementSibling]) {
      line?.scrollIntoView({ block: "nearest" });
    }
  });

/** One form to file, and below it what its last step said. */
export function DeclarationLine(props: LineProps) {
  const database = useDatabase();
  // False on the screen of a single period, where each line would repeat the same label.
  const periodLabel = () => props.periodId === null && database.periodLabel(props.row.periodId);
  /** Its form stands beside it. */
  const isNamedByPeriod = () => {
    // The period may stand for the whole name only if the name contains it and the forms have a
    // column of their own; otherwise the reader couldn't tell which return it is.
    const period = periodLabel();
    return props.hasForms && period && partOfPeriod(props.row.label, period) !== undefined;
  };
  const status = () => statusBadge(props.row);
  const isRunning = () => props.desk.stepOf(props.row)?.kind === "running";
  // The short word is for the eye only: the button's `aria-label` keeps the full `stepLabel`.
  const shownStep = (step: Step) => (step === "correct" ? "Rectifier" : stepLabel(step, props.row));
  /** A long state takes the place of the document, which only says the same. */
  const spans = () => {
    // Where there is a balance column, a line comes to seven columns: two for name and forms, one
    // for the day, three for state, document and balance, one for the menu. A line without forms
    // draws no balance cell, so state and document share its column and have 3 instead of 2.
    // `after_returns` takes 2 of them, which leaves 1 for the document, or 0, and then that cell
    // isn't drawn.
    const rest = props.hasBalance && !props.hasForms ? 3 : 2;
    const state = props.row.standing === "after_returns" ? 2 : 1;
    return { state, document: rest - state };
  };
  /** Asked for before there was anything of it to show. */
  const isAskedFor = createMemo(() => {
    // The place may name one of the forms of this return instead of the return itself, so
    // `findForm` searches within the row.
    const place = props.desk.place(props.periodId);
    return (
      place?.periodId === props.row.periodId && findForm([props.row], place.code) !== undefined
    );
  });
  let line: HTMLTableRowElement | undefined;
  // `isAskedFor` is a memo and wakes nobody while it stays true. The effect therefore reads the
  // place itself too, or a form asked for a second time wouldn't be revealed.
  createEffect(() => {
    // Asked for anew, it comes back into sight.
    props.desk.place(props.periodId);
    // The screen may only open now: until then its lines stand nowhere.
    if (isAskedFor() && line) reveal(line);
  });
  async function take(step: Step) {
    // Looked up before the wait: afterwards the line may have left the document, and `closest`
    // would no longer lead to the summary.
    const summary = line?.closest(".declaration-summary");
    await props.desk.take(props.row, step);
    // The button of that step is gone; with what was filed goes its line, and one goes on with the first return left.
    if (document.activeElement !== document.body) return;
    // Focus falls back to the body when the element that had it is removed, so anything else in
    // focus means that the reader has gone on and isn't disturbed. A line that is still there
    // leads to its own button, otherwise the first one in the summary is taken.
    leadKeysTo(nextIn(line?.isConnected ? line : summary));
  }
  // The words of `missingDocument` stand only where there is neither a PDF nor a next step. Both
  // buttons must remain direct children of their cell, with the step last, because `nextIn` finds
  // it by that order; without a step it finds the PDF button. The notes span seven columns, the
  // most that a line has.
  return (
    <>
      <tr ref={line} data-selected={isAskedFor() ? "true" : undefined}>
        <td class="declaration-name" colSpan={props.hasForms ? 1 : 2}>
          <Show when={!isNamedByPeriod()} fallback={periodLabel()}>
            <Show when={periodLabel()}>{(label) => <small>{label()}</small>}</Show>
            {props.hasForms ? nameWithoutForm(props.row.label) : props.row.label}
          </Show>
        </td>
        <Show when={props.hasForms}>
          <td class="declaration-forms">
            <Show when={!isFormality(props.row.code)}>
              <Forms {...props} />
            </Show>
          </td>
        </Show>
        <td class="declaration-day" data-late={props.row.isLate ? "true" : undefined}>
          {formatDate(props.row.dueDate)}
        </td>
        <td class="declaration-status" colSpan={spans().state}>
          <TolvoTag variant={status().tone}>{status().label}</TolvoTag>
        </td>
        <Show when={spans().document > 0}>
          <td class="declaration-document" colSpan={spans().document}>
            <Show when={documentTab(props.row)}>
              {(tab) => (
                <>
                  <button
                    type="button"
                    class="tolvo-canon-link"
                    onClick={() => props.openTab(tab())}
                  >
                    PDF
                  </button>{" "}
                </>
              )}
            </Show>
            <Show
              when={nextStep(props.row)}
              fallback={
                <Show when={!documentTab(props.row)}>
                  <span class="declaration-quiet">{missingDocument(props.row)}</span>
                </Show>
              }
            >
              {(step) => (
                <button
                  type="button"
                  class="tolvo-canon-link"
                  disabled={isRunning()}
                  aria-label={stepLabel(step(), props.row)}
                  onClick={() => void take(step())}
                >
                  {isRunning() ? "En cours..." : shownStep(step())}
                </button>
              )}
            </Show>
          </td>
        </Show>
        <Show when={props.hasForms && props.hasBalance}>
          <td class="declaration-balance" data-align="right">
            <Show when={balanceOf(props.row)} fallback={<span class="tolvo-table-none">-</span>}>
              {(balance) => (
                <>
                  <small>{balance().direction}</small> {balance().amount}
                </>
              )}
            </Show>
          </td>
        </Show>
        <td class="declaration-menu">
          <Menu {...props} take={take} />
        </td>
      </tr>
      <StepNotes
        row={props.row}
        desk={props.desk}
        isAmongOthers={props.periodId === null}
        onReady={() => leadKeysTo(nextIn(line))}
        frame={(notes) => (
          <tr class="declaration-notes" ref={bringIntoSight}>
            <td colSpan={7}>{notes}</td>
          </tr>
        )}
      />
    </>
  );
}

/** The forms of a return, each to be looked at; before it is prepared all that it may have. */
function Forms(props: LineProps) {
  const forms = () => formsOf(props.row);
  // Several codes are shortened to the first and the last: A, B and C read "A à C". With none,
  // this is undefined and nothing is shown.
  const planned = () => (forms().length > 1 ? `${forms()[0]} à ${forms().at(-1)}` : forms()[0]);
  // The first argument says which screen shows the form, the second which period it belongs to.
  // They differ for the whole company, where `props.periodId` is null and only the row knows its
  // period.
  const Form = (form: { readonly code: string; readonly name: string | undefined }) => (
    <button
      type="button"
      class="tolvo-canon-link"
      onClick={() =>
        props.desk.show(props.periodId, { periodId: props.row.periodId, code: form.code })
      }
    >
      {form.name}
    </button>
  );
  // There are three stages. A return that can't be shown yet has its forms as plain text; one that
  // can, but has no declaration, gets a single button under its own code; with a declaration, each
  // form has a button.
  return (
    <Show when={canBeShown(props.row)} fallback={planned()}>
      <Show when={props.row.declaration} fallback={<Form code={props.row.code} name={planned()} />}>
        <For
          each={forms()}
          fallback={<span class="declaration-quiet">Aucun formulaire rempli</span>}
        >
          {(code) => <Form code={code} name={code} />}
        </For>
      </Show>
    </Show>
  );
}

function Menu(props: LineProps & { readonly take: (step: Step) => Promise<void> }) {
  const steps = () => stepsFor(props.row);
  // A document alone is enough for a menu, since it can be opened even when no step is left.
  const isEmpty = () => steps().length === 0 && !documentTab(props.row);
  const label = () => (isEmpty() ? "Aucune action disponible" : "Actions déclaratives");
  // The trigger is disabled while a step of this row runs, as the button in the line is, so that
  // neither can start a second one meanwhile.
  return (
    <DropdownMenu placement="bottom-end" gutter={4}>
      <DropdownMenu.Trigger
        as={TolvoIconButton}
        icon="ellipsis"
        aria-label={label()}
        title={label()}
        disabled={isEmpty() || props.desk.stepOf(props.row)?.kind === "running"}
      />
      <DropdownMenu.Portal>
        <DropdownMenu.Content>
          <For each={steps()}>
            {(step) => (
              <DropdownMenu.Item onSelect={() => void props.take(step)}>
                {stepLabel(step, props.row)}
              </DropdownMenu.Item>
            )}
          </For>
          <Show when={documentTab(props.row)}>
            {(tab) => (
              <DropdownMenu.Item onSelect={() => props.openTab(tab())}>Ouvrir</DropdownMenu.Item>
            )}
          </Show>
        </DropdownMenu.Content>
      </DropdownMenu.Portal>
    </DropdownMenu>
  );
}
