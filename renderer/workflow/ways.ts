/*
 * Works out what the user can do about an action by a click, and carries it out. wayOf tries the
 * kinds one after the other and the first that fits wins; otherWayOf gives what stands beside it,
 * and wayOfAll one click for a group. Some ways only announce a window event that opens a form or
 * a page. The others send a step through tellChange, and take, reply or the answer itself then
 * tells the user what came of it. Undefined means that there is nothing to click.
 */
import type { ChangeAnswer, LeftToDo } from "../../platform/accounting/records/changes";
import { monthLabel } from "../../platform/accounting/records/months";
import type {
  TaxDeduction,
  WorkflowAction,
} from "../../platform/accounting/records/workflow-actions";
import type { OpenBooks } from "../data/open-books";
import {
  getWorkflowActionFormCode,
  getWorkflowActionPeriodId,
  isWorkflowActionExecutable,
} from "../data/workflow/actions";
import { tellChange } from "../forms/tell-change";
import { tellDone } from "../forms/tell-done";
import { counted } from "../foundation/plural";
import { capitalise } from "../foundation/values";
import { announce } from "../foundation/window-events";
import { getSirenFromWorktree } from "../state/layout/company-folder";
import { formatAmount } from "../tables/amount";
import { approvalLabel, entriesOf, isApproval } from "./approval";
import type { EntryApproval } from "./approve-entries";
import { type Decision, decisionOn } from "./decisions";

/** What the user can do about an action without the agent. */
export interface Way {
  readonly label: string;
  /** Settled when it is done. */
  readonly go: () => unknown;
  /** Also begun by another button, or by this one before it was drawn anew. */
  readonly isGoing?: (() => boolean) | undefined;
  /** What has to be said with it: one of these takes its place. */
  readonly choices?: readonly Way[];
  /** Asked before what can't be taken back. */
  readonly question?: { readonly title: string; readonly text: string } | undefined;
}

/** Where the answer is written down, by the family of the action. */
const settings: Readonly<
  Record<string, { readonly label: string; readonly tab: string; readonly isNew?: boolean }>
> = {
  "company.identity": { label: "Compléter la fiche", tab: "company" },
  "company.tax_setup": { label: "Choisir le régime", tab: "company" },
  "regime.review_thresholds": { label: "Ouvrir les paramètres", tab: "company" },
  "bank.setup": { label: "Ajouter un compte", tab: "banks", isNew: true },
};

/** What begins with files of the user. */
const needsFiles =
  /^(document\.(import|collect)|bank\.import_statements|opening_balances\.import_fec)$/;

/** The tool checks what the compiler can't: an action that a table names. */
type Named = never;

/** From a period to the plan of the whole company. */
export const toAllPeriods: Way = {
  label: "Voir toutes les périodes",
  go: () => announce("tolvo-select-workflow-period", {}),
};

/** Carries out a step of a period, and tells what came out of it: a tax, or what a closed year still lacks. */
async function take(title: string, books: OpenBooks, step: Parameters<typeof tellChange>[1]) {
  // tellChange may come back with nothing; the empty object then leaves no text, and no notice is
  // shown.
  const { message, to_check = [] }: StepAnswer = (await tellChange(books, step)) ?? {};
  // One line for the message and one for each thing to check, so a message with two checks makes
  // three lines. An absent message leaves no blank line.
  const told = [message, ...to_check].filter(Boolean).join("\n");
  if (told) tellDone(title, told);
}

/** Answers a question of the plan. It is gone then, and its returns may be: the notice brings them back. */
async function reply(
  question: string,
  label: string,
  books: OpenBooks,
  step: Parameters<typeof tellChange>[1],
) {
  const { presentation }: StepAnswer = (await tellChange(books, step)) ?? {};
  // The notice offers to undo, which needs the correlation id of this very change; without a
  // presentation there is none, so nothing is told.
  if (!presentation) return;
  const { _correlation_id: correlation_id } = presentation;
  tellDone(question, label, () => {
    void tellChange(books, ({ callAction }) =>
      callAction("undo_action", "UNDO", { correlation_id }),
    );
  });
}

/**
 * All fields may be absent, as the steps answer with different parts of it: take reads the message
 * and the checks, reply the presentation, toAnswer what is left to do.
 */
interface StepAnswer extends Partial<Pick<ChangeAnswer, "presentation"> & LeftToDo> {
  readonly message?: string;
  readonly to_check?: readonly string[];
}

/** Of a period that has nothing left to do. */
export const toClose = (period_id: string, books: OpenBooks): Way => ({
  label: "Clôturer",
  go: () =>
    take("Période clôturée", books, ({ callAction }) =>
      callAction("period_action", "CLOSE", { period_id }),
    ),
});

/**
 * Absent counts are taken as 0. With 2 to approve and 0 to answer only the first sentence is told;
 * with neither the text is empty.
 */
const toldLeft = ({ to_approve = 0, to_answer = 0 }: StepAnswer) =>
  [
    to_approve > 0 && "Les nouvelles écritures attendent votre validation.",
    to_answer > 0 &&
      `${counted(to_answer, "pièce attend", "pièces attendent")} d’abord une réponse.`,
  ]
    .filter(Boolean)
    .join(" ");

/** What one answer settles for all pieces of these actions. */
function toAnswer(actions: readonly WorkflowAction[], books: OpenBooks): Way | undefined {
  // The first action gives the title, the code and the choices for all of them.
  const { title = "", answers } = actions[0] ?? {};
  const { code, choices = [] } = answers ?? {};
  // Only causes with the code of the answer count, since an action may have others that this
  // answer doesn't settle. The set keeps a piece that two actions name from being sent or counted
  // twice.
  const document_ids = [
    ...new Set(
      actions.flatMap(({ caused_by }) =>
        caused_by.flatMap((issue) => (issue.code === code ? issue.entity_ids : [])),
      ),
    ),
  ];
  // One call carries one code, so actions that ask different things can't be answered together.
  if (!code || document_ids.length === 0 || actions.some(({ answers }) => answers?.code !== code)) {
    return undefined;
  }
  const several = document_ids.length > 1;
  // The question comes only when several pieces are changed at once; "keep" goes through without
  // one, however many there are.
  const ways = choices.map(
    ({ value, label }): Way => ({
      label,
      question:
        several && value !== "keep"
          ? {
              title: `${title}\u00a0?`,
              text: `${document_ids.length} écritures validées seront contrepassées, puis proposées de nouveau à votre validation.`,
            }
          : undefined,
      go: async () => {
        const resolution = { action: value };
        const answer: StepAnswer | undefined = await tellChange(books, ({ callAction }) =>
          callAction("document_action", "RESOLVE_ALIKE", { document_ids, code, resolution }),
        );
        // Told only when an answer came back, with what the change has left to approve or to
        // answer.
        if (answer) tellDone("Réponse enregistrée", toldLeft(answer));
      },
    }),
  );
  const [only] = ways;
  // A single choice becomes the button itself, with its own label and question. With none at all
  // the result is undefined.
  if (ways.length < 2) return only;
  return {
    label: several ? "Répondre pour toutes" : "Répondre",
    // Does nothing by design: WayButton opens a menu when there are choices and calls the go of
    // the one picked.
    go: () => undefined,
    choices: ways,
  };
}

const toApprove = (
  actions: readonly WorkflowAction[],
  { approve, isApproving }: EntryApproval,
): Way => ({
  label: approvalLabel(entriesOf(actions).length),
  // Approving is left to the shared EntryApproval, so isGoing tells the same to all buttons that
  // were given it.
  go: () => approve(actions),
  isGoing: isApproving,
});

export function wayOf(
  action: WorkflowAction,
  books: OpenBooks,
  approval: EntryApproval,
): Way | undefined {
  // Approval and questions come before all that goes by family, form or entry, so an action that
  // also carries an entry is still approved or answered first.
  if (isApproval(action)) return toApprove([action], approval);
  if (action.answers) return toAnswer([action], books);
  const periodId = getWorkflowActionPeriodId(action);
  const formCode = getWorkflowActionFormCode(action);
  if (formCode) {
    // Without a period the key is left out of the event instead of being sent as null.
    const place = { formCode, ...(periodId && { periodId }) };
    return {
      label: "Ouvrir la déclaration",
      go: () => announce("tolvo-open-declarations", place),
    };
  }
  if (action.family === "mobility.review_allowances") {
    return {
      label: "Déclarer les kilomètres",
      go: () => announce("tolvo-open-view", { name: "ik" }),
    };
  }
  const setting = settings[action.family];
  if (setting) {
    // The label is for the button; what remains, the tab and perhaps isNew, is what the settings
    // are opened with.
    const { label, ...place } = setting;
    return { label, go: () => announce("tolvo-open-settings", place) };
  }
  if (needsFiles.test(action.family)) {
    return { label: "Choisir des fichiers", go: () => announce("tolvo-attach-files", {}) };
  }
  const { entry, asset } = action;
  if (asset) {
    return {
      label: "Ajouter une immobilisation",
      go: () => announce("tolvo-record-asset", asset),
    };
  }
  const decision = decisionOn(action);
  // Final even when decide gives undefined: an action that can't be executed doesn't fall back to
  // its entry.
  if (decision) return decide(action, decision, books);
  return entry && { label: "Saisir l'écriture", go: () => announce("tolvo-write-entry", entry) };
}

/** The second answer, where an action is a question; else what may have to be written before it. */
export function otherWayOf(action: WorkflowAction, books: OpenBooks): Way | undefined {
  const decision = decisionOn(action);
  // The second answer takes over the decision and overrides what it names itself. The months are
  // cleared first, so it asks for none unless it brings its own.
  if (decision?.otherwise)
    return decide(action, { ...decision, months: undefined, ...decision.otherwise }, books);
  if (action.subject_key === "regime.review_thresholds:franchise") return toExempt(books);
  const choices = action.entry_choices?.map((entry) => ({
    label: entry.libelle,
    go: () => announce("tolvo-write-entry", entry),
  }));
  // Without entry_choices the result is undefined, and no second button is offered.
  return choices && { label: "Saisir une écriture", go: () => undefined, choices };
}

/** Nobody outgrows the franchise by care or lessons. */
const toExempt = (books: OpenBooks): Way => ({
  label: "Mes ventes sont exonérées (soins, enseignement…)",
  // Goes through reply and not take, so the notice can offer to undo the change.
  go: () =>
    reply(
      "Ventes exonérées de TVA",
      "Vos prochaines factures citeront l’article 261-4 du CGI.",
      books,
      ({ mcpCall, directory }) =>
        mcpCall("init_fiscal_config", {
          siren: getSirenFromWorktree(directory) ?? "",
          ventes_exonerees: true,
        }),
    ),
});

/**
 * Turns a decision from the table into a button. What is told as done falls back to the title of
 * the action.
 */
function decide(
  action: WorkflowAction,
  { label, action: tool, method, params, months, done = action.title, otherwise }: Decision,
  books: OpenBooks,
): Way | undefined {
  const period_id = getWorkflowActionPeriodId(action);
  // The step is always sent for a period, so an action without one can't be carried out here.
  if (!period_id || !isWorkflowActionExecutable(action)) return undefined;
  const go = (told: string, more: object = {}) => {
    // Later parts win: a chosen month or deduction overrides the params of the decision, and those
    // could override the period.
    const asked = { period_id, ...params?.(action), ...more };
    const step: Parameters<typeof tellChange>[1] = ({ callAction }) =>
      callAction(tool, method as Named, asked as Named);
    // A decision with a second answer is a question, so it is answered with a notice that can undo
    // it. Only there is the told text used; take tells what the tool sends back.
    return otherwise ? reply(done, told, books, step) : take(done, books, step);
  };
  // Needs both: a decision that can take a month, and an action that lists some. Otherwise it is
  // undefined and the deductions get their turn.
  const untilWhen =
    months &&
    action.months?.map((month) => {
      const name = `jusqu’à ${monthLabel(month)}`;
      return { label: capitalise(name), go: () => go(`${label} ${name}`, months(month)) };
    });
  const lessThese = action.deductions && choicesOf(action.deductions, (told) => go(label, told));
  const choices = untilWhen ?? lessThese;
  // go stays on the way also beside choices, and sends the step without month or deductions.
  return { label, go: () => go(label), ...(choices && { choices }) };
}

/**
 * All selections, those with the first item before those without it: for a and b these are [a, b],
 * [a], [b] and []. The number doubles with each item, so this is for short lists. An undefined
 * item would end the list early.
 */
function subsetsOf<One>([first, ...rest]: readonly One[]): (readonly One[])[] {
  if (first === undefined) return [[]];
  const others = subsetsOf(rest);
  return [...others.map((taken) => [first, ...taken]), ...others];
}

/** Each of them may be taken off or not. */
function choicesOf(deductions: readonly TaxDeduction[], go: (told: object) => unknown): Way[] {
  const list = new Intl.ListFormat("fr");
  return subsetsOf(deductions).map((taken) => {
    // The French list joins two sums with "et", as in "3 900,00 € de pertes antérieures et 950,00
    // € de dividendes exonérés".
    const sums = taken.map(({ label, amount }) => `${formatAmount(amount)}\u00a0€ ${label}`);
    // Every deduction is named, those not taken with 0, so the tool is told of a refusal too.
    // Taking only dividends of 950 beside losses of 3900 gives 0 for the losses and 950 for the
    // dividends. The comparison is by identity, which holds because the subsets keep the same
    // objects.
    const told = deductions.map((one) => [one.name, taken.includes(one) ? one.amount : 0]);
    return {
      label: taken.length > 0 ? `En déduisant ${list.format(sums)}` : "Sans rien déduire",
      go: () => go(Object.fromEntries(told)),
    };
  });
}

/** One click for several alike. */
export function wayOfAll(
  actions: readonly WorkflowAction[],
  books: OpenBooks,
  approval: EntryApproval,
): Way | undefined {
  const [first] = actions;
  if (!first) return undefined;
  // Judged by the first action alone, so the caller has to pass actions that are alike. The
  // summary is opened, as no single form fits them all.
  if (first.family.startsWith("declaration.")) {
    const open = () => announce("tolvo-open-declarations", { formCode: "SUMMARY" });
    return { label: "Ouvrir les déclarations", go: open };
  }
  // One pick of files serves the whole group, so the way of the first action will do.
  if (needsFiles.test(first.family)) return wayOf(first, books, approval);
  if (first.answers) return toAnswer(actions, books);
  // One action that isn't up for approval leaves the group without a button. Decisions and single
  // entries have no common click either; they are settled action by action.
  return actions.every(isApproval) ? toApprove(actions, approval) : undefined;
}
