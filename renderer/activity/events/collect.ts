import type { TableMutations } from "../../../platform/accounting/records/changes";
import type { ToolPresentation } from "../../../platform/accounting/records/presentation";
import { type Fields, groupBy } from "../../foundation/values";
import type { ActivityEvent, BookChange } from "../records";
import { amountDue, factsOf, fateOf, fileNameIn } from "./facts";
import { otherWork } from "./other-work";
import { pointsOf } from "./points";
import { compact, isNatureOnly, isTechnical, joinParts } from "./text";
import { type ActivityTypology, typologyOf } from "./typologies";

/** What is read of a call of the agent. */
export interface ToldCall {
  readonly tool: string;
  readonly status: "running" | "completed";
  readonly input: Fields;
  readonly output: string;
  readonly presentation: ToolPresentation | undefined;
  readonly mutations: readonly TableMutations[];
}

type PeriodLabel = (periodId: string) => string | undefined;

/** What one call did to one record. */
interface Work {
  /** Place of the call among all. */
  readonly order: number;
  readonly change: BookChange;
  readonly mutations: readonly TableMutations[];
  readonly typology: ActivityTypology;
  readonly recordId: string;
  /** "Pièce importée" */
  readonly done: string;
  /** Name of the record, and what else is known of it. */
  readonly parts: readonly string[];
  readonly target: string | undefined;
  readonly isBlocked: boolean;
  readonly reason: string | undefined;
}

/** What the agent did to the books in a session: each record once, in the order of its first call. */
export function collectEvents(
  calls: readonly ToldCall[],
  periodLabel: PeriodLabel,
): ActivityEvent[] {
  const completed = calls.filter(({ status }) => status === "completed");
  const works = completed.flatMap(worksOf);
  const keyOf = ({ typology, recordId }: Work) => `${typology}:${recordId}`;
  const records = groupBy(works, keyOf);
  const points = pointsOf(
    completed.map(({ presentation }) => presentation?._workflow_effects ?? []),
  );
  const effects = groupBy(points, ({ entityId, order }) => {
    const piece = `documents:${entityId}`;
    const cause = works.find((work) => work.order === order);
    return records.has(piece) || !cause ? piece : keyOf(cause);
  });
  const events = [...records].map(([key, same]) => ({
    ...{ key, effects: effects.get(key) ?? [] },
    ...told(same, periodLabel),
  }));
  return [...events, ...otherWork(completed)];
}

function worksOf({ presentation, mutations }: ToldCall, order: number): Work[] {
  const {
    _correlation_id: correlationId,
    _workflow_effects,
    _tolvo_activity = [],
  } = presentation ?? {};
  if (!correlationId) return [];
  const change = { correlationId, periodId: _workflow_effects?.[0]?.period_id ?? null };
  const items = _tolvo_activity.flatMap(({ domain, items }) =>
    items.map((item) => ({ ...item, domain })),
  );
  return items.map(({ key, domain, label, detail, status, target, mandate }) => {
    const [tool = "", , id = ""] = key.split(":");
    // Numbers count in their own table alone.
    const recordId = /^\d+$/.test(id) ? `${tool}:${id}` : id || correlationId;
    return {
      ...{ order, change, target, recordId },
      isBlocked: status === "blocked" || status === "error",
      mutations: items.length > 1 ? onlyOf(mutations, id) : mutations,
      typology: typologyOf(domain, tool),
      done: label,
      parts: detail?.split(" · ") ?? [],
      reason: mandate && compact(mandate.reason),
    };
  });
}

/** Of a call that worked on several records, what concerns one of them. */
const onlyOf = (mutations: readonly TableMutations[], id: string) =>
  mutations.map(({ changes = [], ...table }) => ({
    ...table,
    changes: changes.filter(({ data }) => data.id === id || data.document_id === id),
  }));

/** The last call tells how the record is now; all of them can be taken back. */
function told(works: readonly Work[], periodLabel: PeriodLabel) {
  const last = works.findLast(({ parts }) => parts.length > 0) ?? (works.at(-1) as Work);
  const { typology, recordId } = last;
  const done = joinVerbs(works.map((work) => work.done));
  const [label = done, ...rest] = last.parts;
  const [, period = ""] = /^declaration:\/\/([^/]+)/.exec(last.target ?? "") ?? [];
  const reasons = works.flatMap(({ reason }) => (reason && !isTechnical(reason) ? reason : []));
  const mutations = works.flatMap((work) => work.mutations);
  const { isCreated, isDeleted } = fateOf(mutations, recordId);
  const target = isDeleted ? undefined : last.target;
  const name = (isNatureOnly(label) && fileNameIn(mutations)) || label;
  return {
    ...{ typology, target, done, isCreated },
    title: [name, periodLabel(period)].filter(Boolean).join(" — "),
    detail: joinParts([...rest, amountDue(mutations)])?.replace(/(^| )-(?=\d)/g, "$1\u2212"),
    isBlocked: works.at(-1)?.isBlocked ?? false,
    reasons: [...new Set(reasons)],
    facts: factsOf(mutations, last),
    // What was taken back can only be done anew.
    changes: typology === "undo" ? [] : works.map(({ change }) => change),
  };
}

/** "Pièce importée" and "Pièce annotée" are "Pièce importée, annotée". */
function joinVerbs(labels: readonly string[]): string {
  const [first = "", ...others] = new Set(labels);
  const noun = `${first.split(" ")[0]} `;
  const rest = others.map((label) => label.replace(noun, ""));
  return [first, ...rest.map((verb) => verb.charAt(0).toLowerCase() + verb.slice(1))].join(", ");
}
