import type { TableMutations } from "../../../platform/accounting/records/changes";
import type { Day } from "../../../platform/accounting/records/days";
import { groupBy, recordOf } from "../../foundation/values";
import type { ActivityEvent, ActivityTone, BookChange } from "../records";
import { checkText, isCheck, toneOfStatus } from "./checks";
import { effectsOf } from "./effects";
import { amountDue, factsOf, fateOf, fileNameIn, returnName } from "./facts";
import { dayOfWork, readCall, withPresentation } from "./items";
import { nameOf } from "./names";
import { otherWork } from "./other-work";
import { pointsOf } from "./points";
import type { ReadCall } from "./read-call";
import { isNatureOnly, isTechnical, joinParts, type Text } from "./text";
import type { ActivityTypology } from "./typologies";

type PeriodLabel = (periodId: string) => string | undefined;

/** What one call did to one record. */
interface Work {
  /** Place of the call among all. */
  readonly order: number;
  readonly day: Day;
  /** Older records can't be taken back. */
  readonly change: BookChange | undefined;
  readonly mutations: readonly TableMutations[];
  readonly typology: ActivityTypology;
  readonly recordId: string;
  /** An entry that is written by hand comes as a piece, which is approved later. */
  readonly madePiece: Text;
  /** "Pièce importée" */
  readonly done: string;
  /** Name of the record, and what else is known of it. */
  readonly parts: readonly string[];
  readonly target: Text;
  readonly tone: ActivityTone;
  readonly reason: Text;
  /** What was checked after it. */
  readonly checks: readonly string[];
}

/** What the agent did to the books in a session: each record once, in the order of its first call. */
export function collectEvents(
  calls: readonly ReadCall[],
  periodLabel: PeriodLabel,
  undone: ReadonlySet<string> = new Set(),
): ActivityEvent[] {
  const ended = calls.filter(({ status }) => status === "completed").map(withPresentation);
  const own = new Set<unknown>(ended.flatMap((call) => call.presentation?._correlation_id ?? []));
  // What the session took back of its own is told by the record that it was done to.
  const completed = ended.filter(({ input }) => !own.has(recordOf(input.params).correlation_id));
  const works = completed.flatMap(worksOf);
  const keyOf = ({ typology, recordId, madePiece }: Work) =>
    madePiece ? `documents:${madePiece}` : `${typology}:${recordId}`;
  const records = groupBy(works, keyOf);
  const points = pointsOf(completed.map(({ presentation }) => effectsOf(presentation)));
  const effects = groupBy(points, ({ entityId, order }) => {
    const piece = `documents:${entityId}`;
    const cause = works.find((work) => work.order === order);
    return records.has(piece) || !cause ? piece : keyOf(cause);
  });
  const events = [...records].map(([key, same]) => ({
    key,
    effects: effects.get(key) ?? [],
    ...eventOf(same, periodLabel, undone),
  }));
  // A return that was taken back and prepared anew is told once.
  const isReplaced = ({ isUndone, target }: (typeof events)[number], index: number) =>
    isUndone &&
    target?.startsWith("declaration://") &&
    events.slice(index + 1).some((later) => later.target === target);
  const standing = events.filter((event, index) => !isReplaced(event, index));
  const told = new Set(works.map(({ order }) => order));
  return [...standing, ...otherWork(completed.filter((_, order) => !told.has(order)))];
}

function worksOf(call: ReadCall, order: number): Work[] {
  const correlationId = call.presentation?._correlation_id;
  const change = correlationId
    ? { correlationId, periodId: effectsOf(call.presentation)[0]?.period_id ?? null }
    : undefined;
  const day = dayOfWork(call);
  const { items, mutations } = readCall(call);
  const checks = items.filter(isCheck).map(checkText);
  const records = items.flatMap((item) => {
    const named = isCheck(item) ? undefined : nameOf(item);
    return named ? { ...item, ...named } : [];
  });
  return records.map((item, index) => {
    const { key = "", typology, parts, done, status, target, reason } = item;
    const [tool = "", , id = ""] = key.split(":");
    // Payments share their statement, a piece is alone in its place.
    const [, piece = ""] = /^document:\/\/([^#]+)/.exec(target ?? "") ?? [];
    const place = typology === "documents" && piece;
    const known = id || place || (key && correlationId) || [done, ...parts].join(" ");
    return {
      order,
      day,
      change,
      target,
      typology,
      reason,
      parts,
      done,
      // Numbers count in their own table alone.
      recordId: /^\d+$/.test(known) ? `${tool}:${known}` : known,
      madePiece: fateOf(mutations, piece).isCreated ? piece : undefined,
      tone: toneOfStatus(status),
      mutations: records.length > 1 ? onlyOf(mutations, id) : mutations,
      checks: index === 0 ? checks : [],
    };
  });
}

/** Of a call that worked on several records, what concerns one of them. */
const onlyOf = (mutations: readonly TableMutations[], id: string) =>
  mutations.map(({ changes = [], ...table }) => ({
    ...table,
    changes: changes.filter(({ data }) => data.id === id || data.document_id === id),
  }));

/** The last call that stands tells how the record is now; all that stand can be taken back. */
function eventOf(
  all: readonly Work[],
  periodLabel: PeriodLabel,
  undone: ReadonlySet<string>,
): Omit<ActivityEvent, "key" | "effects"> {
  const standing = all.filter(({ change }) => !undone.has(change?.correlationId ?? ""));
  const isUndone = standing.length === 0;
  const works = isUndone ? all : standing;
  const last = works.findLast(({ parts }) => parts.length > 0) ?? (works.at(-1) as Work);
  const { recordId } = last;
  const [{ typology, madePiece } = last] = works;
  const done = joinVerbs(works.map((work) => work.done));
  const [label = done, ...rest] = last.parts;
  const [, period = ""] = /^declaration:\/\/([^/]+)/.exec(last.target ?? "") ?? [];
  const reasons = works.flatMap(({ reason }) => (reason && !isTechnical(reason) ? reason : []));
  const mutations = works.flatMap((work) => work.mutations);
  const { isCreated, isDeleted } = fateOf(mutations, madePiece ?? recordId);
  const target = isDeleted || (isUndone && isCreated) ? undefined : last.target;
  const name =
    typology === "declarations"
      ? returnName(label)
      : (isNatureOnly(label) && fileNameIn(mutations)) || label;
  const title = [name, periodLabel(period)].filter(Boolean).join(" — ");
  const detail = joinParts([
    ...rest,
    typology === "declarations" && amountDue(mutations, recordId),
  ])?.replace(/(^| )-(?=\d)/g, "$1\u2212");
  return {
    typology,
    target,
    done,
    isUndone,
    title,
    detail,
    day: works.at(-1)?.day ?? "",
    tone: works.at(-1)?.tone ?? "neutral",
    reasons: [...new Set(reasons)],
    facts: [
      ...factsOf(mutations, last).filter(({ text }) => text !== joinParts([title, detail])),
      ...[...new Set(works.flatMap(({ checks }) => checks))].map((text) => ({ text })),
    ],
    // What was taken back can only be done anew.
    changes: typology === "undo" ? [] : works.flatMap(({ change }) => change ?? []),
  };
}

/** "Pièce importée" and "Pièce annotée" are "Pièce importée, annotée". */
function joinVerbs(labels: readonly string[]): string {
  const [first = "", ...others] = new Set(labels);
  const noun = `${first.split(" ")[0]} `;
  const rest = others.map((label) => label.replace(noun, ""));
  return [first, ...rest.map((verb) => verb.charAt(0).toLowerCase() + verb.slice(1))].join(", ");
}
