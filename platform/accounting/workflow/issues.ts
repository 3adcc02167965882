/*
 * Turns open matters into the issues that an action gives as its causes, one for each code, with
 * the ids concerned and lines to show. Missing statements go their own way and are gathered once
 * more by account. All others become lines one by one, where a till without a document tells its
 * balance and the rest get a title, a name and a size.
 */
import { accounts } from "../core/accounts";
import { ownDay } from "../periods/missing-work";
import { questionOf } from "../records/blockings";
import { formatDay } from "../records/days";
import { groupBy } from "../records/group";
import { abs, formatAmount, toCents } from "../records/money";
import { restOfMonthLabel } from "../records/months";
import type { IssueExample, IssueView, WorkflowIssue } from "../records/workflow-actions";
import type { Matter } from "./facts";

/** More than anybody reads in a list; the view behind the last line shows them all. */
const mostExamples = 50;

/**
 * Keyed by every kind of matter, so a new kind doesn't compile until it has a view.
 */
const views: Readonly<Record<Matter["kind"], IssueView>> = {
  piece: "documents",
  movement: "rapprochement",
  entry: "brouillard-comptable",
  statement: "rapprochement",
  month: "balance",
  equipment: "immobilisations",
  till: "grand-livre",
};

/** Why an action is there: what is open, gathered by its kind. */
export function issuesOf(matters: readonly Matter[]): WorkflowIssue[] {
  return [...groupBy(matters, ({ code }) => code)].map(([code, alike]) => {
    if (code === "statement_missing") return statementIssue(code, alike);
    const examples = alike.slice(0, mostExamples).flatMap(examplesOf);
    // The limit counts matters, not lines, as a till may give two. Of 53 matters, 50 are shown and
    // the last line says "3 de plus", while the ids stay complete: forAgent takes its count from
    // them.
    const more = alike.length - mostExamples;
    // The first matter speaks for the whole group, here and for the entry ids below.
    const view_name = views[alike[0]?.kind ?? "piece"];
    return {
      code,
      entity_ids: alike.map(({ kind, id, document_id }) =>
        kind === "entry" ? (document_id ?? id) : id,
      ),
      ...(alike[0]?.kind === "entry" && { entry_ids: alike.map(({ id }) => id) }),
      examples: more > 0 ? [...examples, { text: `${more} de plus`, view_name }] : examples,
    };
  });
}

/** One line for each account, with its months. */
function statementIssue(code: WorkflowIssue["code"], missing: readonly Matter[]): WorkflowIssue {
  // The id of such a matter is its bank account. One that lacks two months gives one id and one
  // line naming both, so the count is of accounts, not of months.
  const accounts = [...groupBy(missing, ({ id }) => id)];
  return {
    code,
    entity_ids: accounts.map(([id]) => id),
    examples: accounts.map(([id, months]) => ({
      text: `${months[0]?.name} : ${months.map(monthOf).join(", ")}`,
      entity_type: "bank_account",
      entity_id: id,
    })),
  };
}

const monthOf = ({ first_day, last_day }: Matter) =>
  restOfMonthLabel(first_day ?? "", last_day ?? "");

/**
 * A till matter that has a document is shown like a piece, by that document.
 */
const examplesOf = (matter: Matter): readonly IssueExample[] =>
  matter.kind === "till" && !matter.document_id ? ofTill(matter) : [exampleOf(matter)];

/** What moved it: the ledger shows no entry that waits for approval, and drafts no other. */
function ofTill({ first_day, amount, waiting }: Matter): readonly IssueExample[] {
  // The sign stays, unlike in exampleOf: a till below zero has to read as such.
  const text = `Caisse au ${formatDay(first_day ?? "")} : ${formatAmount(toCents(amount ?? 0))}`;
  const counted = { text, view_name: views.till, filters: { account_code: accounts.cash } };
  const drafts = { view_name: views.entry, filters: { compte: accounts.cash } };
  if (!waiting) return [counted];
  // With -300 in the till and all -300 waiting, one line leads to the drafts. With only -100
  // waiting, the first line leads to the ledger and a second one gives the -100.
  if (waiting === amount) return [{ text, ...drafts }];
  return [counted, { text: `Dont à valider : ${formatAmount(toCents(waiting))}`, ...drafts }];
}

function exampleOf(matter: Matter): IssueExample {
  const { kind, id, document_id, name, amount } = matter;
  const date = ownDay(matter);
  // An amount of zero counts as none: no size in the text, no label in the subject.
  const size = amount ? formatAmount(abs(toCents(amount))) : undefined;
  // Pages cut the text at this word to head their lists.
  const text = [titleOf(matter), "sur", name, size].filter(Boolean).join(" ");
  // Only for a piece does a sum below zero mean this; for a movement it is money going out.
  const isOverpaid = kind === "piece" && (amount ?? 0) < 0;
  const subject = {
    // Pages show this without the title: it would read as money that is still to come.
    label: isOverpaid ? `${name} (payé en trop)` : name,
    ...(date && { date }),
    ...(size && { amount_label: size }),
  };
  // The entity is the transaction itself, though its type says document; the kind in the subject
  // tells them apart. The matter's document is the statement here, so this has to come before the
  // branches that take it for the entity.
  if (kind === "movement") {
    return {
      text,
      entity_type: "document",
      entity_id: id,
      subject: {
        ...subject,
        kind: "bank_transaction",
        direction: (amount ?? 0) < 0 ? "outflow" : "inflow",
        ...(document_id && { statement_id: document_id }),
      },
    };
  }
  // Without a document there is no entity to open, so the line leads to the drafts instead.
  if (!document_id) return { text, view_name: views.entry, subject };
  return {
    text,
    entity_type: "document",
    entity_id: document_id,
    subject: { ...subject, kind: "document" },
  };
}

/**
 * From the most particular to the most general: the matter's own title, then what its kind tells,
 * then the title known for its code.
 */
function titleOf(matter: Matter): string {
  if ("title" in matter && matter.title) return matter.title;
  const { kind, code, question } = matter;
  if (kind === "till") return "Règlement à indiquer";
  // Strictly null: a piece whose question is merely undefined goes on to the title of its code.
  if (kind === "piece" && question === null) return "Lecture à faire";
  return questionOf(code)?.title ?? "À vérifier";
}
