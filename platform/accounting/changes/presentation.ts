import type { Request } from "../core/arguments";
import type { Reader } from "../core/database";
import type { RowChange } from "../core/recorded";
import type { Answer, Tool } from "../core/tool";
import type { Activity, ActivityDomain, ActivityItem, ChangeAnswer } from "../records/changes";
import { formatAmount, toCents } from "../records/money";
import type { Effects } from "./effects";
import type { Action } from "./history";
import { mutationsOf } from "./mutations";
import { newQuestions } from "./new-questions";

const domainLabels: Readonly<Record<ActivityDomain, string>> = {
  banque: "Banque",
  rapprochement: "Rapprochement",
  documents: "Documents",
  tiers: "Tiers",
  comptabilite: "Comptabilité",
  fiscal: "Fiscal",
  workflow: "Suivi comptable",
  engagements: "Engagements",
  declarations: "Déclarations",
};

/** Puts an answer's own presentation over the operation's label. */
export function labelled(answer: Answer, label: string): Answer {
  return { ...answer, presentation: { label, ...ownPresentation(answer) } };
}

function ownPresentation(answer: Answer): Answer {
  return (answer.presentation as Answer | undefined) ?? {};
}

/** What lets people follow a change on screen and take it back. */
export async function presentAction(
  tx: Reader,
  action: Action,
  effects: Effects,
  answer: Answer,
): Promise<Answer> {
  const told: ChangeAnswer = {
    effects: effects.summary,
    presentation: {
      label: action.label,
      _correlation_id: action.correlationId,
      ...(action.changes.some(approves) && { _is_final: true }),
      _workflow_effects: effects.periods,
      _tolvo_activity: [activityOf(action)],
      _db_mutations: await mutationsOf(tx, action.changes),
    },
  };
  const presentation = { ...told.presentation, ...ownPresentation(answer) };
  return { ...answer, ...newQuestions(action, answer), ...told, presentation };
}

const approves = (change: RowChange) =>
  change.table === "journal_entry_header" &&
  change.op !== "delete" &&
  change.after.decision === "APPROVED" &&
  (change.op === "insert" || change.before.decision !== "APPROVED");

function entityOf(tool: Tool, { entity = "" }: Request) {
  return "entities" in tool ? tool.entities?.[entity] : undefined;
}

/** A tool for records of all kinds is filed by what it was called for. */
export function domainOf(tool: Tool, request: Request): ActivityDomain {
  return entityOf(tool, request)?.domain ?? tool.domain;
}

/** Names the record: "Entité créée" is told as "Engagement créé", "Immobilisation créée". */
export function labelOf(tool: Tool, request: Request, label: string): string {
  const noun = entityOf(tool, request)?.noun;
  if (!noun) return label;
  return label
    .replace("Entité", noun)
    .replace(/ée$/, /^(Pièce|Immobilisation)/.test(noun) ? "ée" : "é");
}

function activityOf(action: Action): Activity {
  const { tool, request, label, subjects, details } = action;
  const domain = domainOf(tool, request);
  const key = `${tool.name}:${request.action ?? "CALL"}`;
  const { reason, basis, given } = request.motive;
  const common: Omit<ActivityItem, "key"> = {
    label,
    status: "ok",
    ...(given && { mandate: { reason, basisKind: basis.kind, basisRef: basis.ref } }),
  };
  const items = subjects.map((subject) => ({
    ...common,
    key: `${key}:${subject.entity_id}`,
    detail: (subject.entity_type === "company" && details.length > 0
      ? // The books have one company: what it got is the name to read.
        details
      : [
          subject.label,
          subject.detail,
          // A period alone doesn't say which of its formalities was done.
          ...(subject.entity_type === "period" ? details : []),
          subject.amount && formatAmount(toCents(subject.amount)),
        ]
    )
      .filter(Boolean)
      .join(" · "),
    ...(subject.target && { target: subject.target }),
  }));
  return {
    domain,
    label: domainLabels[domain],
    items: items.length > 0 ? items : [{ ...common, key: `${key}:` }],
  };
}
