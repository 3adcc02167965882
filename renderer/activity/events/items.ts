/*
 * Turns a call of the agent into the items it tells and the rows it changed. `withPresentation`
 * fills a missing presentation from the answer and has to run first, as `readCall` looks no
 * further than the presentation it is given. Items come from the groups of that presentation;
 * where these yield none, they are derived from the changed rows.
 */
import type { RowMutation, TableMutations } from "../../../platform/accounting/records/changes";
import { type Day, localDay } from "../../../platform/accounting/records/days";
import {
  type Fields,
  isRecord,
  listOf,
  onOneLine,
  readJson,
  recordOf,
  textOf,
} from "../../foundation/values";
import { recordsIn } from "./effects";
import type { ReadCall, ReadItem } from "./read-call";
import { itemsOfRows } from "./row-items";
import type { Text } from "./text";

/**
 * Blank text counts as missing, so that a `??` behind it falls through to the next source.
 */
const filled = (value: unknown): Text =>
  typeof value === "string" && value.trim() ? onOneLine(value) : undefined;

/** Of messages that aren't loaded the answers aren't either. */
export const answerOf = ({ output }: Pick<ReadCall, "output">) => recordOf(readJson(output));

/**
 * An unknown time, 0, gives an empty day instead of one in 1970.
 */
export const dayOfWork = ({ at }: ReadCall): Day => (at ? localDay(new Date(at)) : "");

/** Older records tell what was done within their answer alone. */
export function withPresentation(call: ReadCall): ReadCall {
  // The raw text is searched first, so an answer with neither key isn't parsed here.
  if (call.presentation || !/_(?:tolvo_activity|db_mutations)"/.test(call.output)) return call;
  const answer = answerOf(call);
  return { ...call, presentation: { ...answer, ...recordOf(answer.presentation) } };
}

/** What a call tells, record by record, and which rows it changed. */
export function readCall({ presentation = {}, mutations: listed, input }: ReadCall) {
  const { _tolvo_activity, _db_mutations, _correlation_id } = presentation;
  // The two sources are never added up: mutations of the presentation count only where the call
  // lists none.
  const told = recordsIn<TableMutations>(listed.length > 0 ? listed : _db_mutations);
  const mutations = told.map(({ changes, ...table }) => ({
    ...table,
    ...(changes && { changes: listOf<RowMutation>(changes).filter((one) => isRecord(one?.data)) }),
  }));
  const common = { reason: reasonOf(input), isAction: Boolean(_correlation_id) };
  const items = listOf(_tolvo_activity).flatMap((group) => {
    const { domain, items } = recordOf(group);
    return listOf(items).flatMap((item) => itemOf(recordOf(item), textOf(domain), common));
  });
  // Row items are spread last, so their own `isAction: true` stands even without a correlation id,
  // while the call's reason is kept.
  return {
    mutations,
    items:
      items.length > 0 ? items : itemsOfRows(mutations).map((item) => ({ ...common, ...item })),
  };
}

function itemOf(
  item: Fields,
  domain: string,
  { reason, isAction }: Pick<ReadItem, "reason" | "isAction">,
): ReadItem[] {
  const label = filled(item.label);
  if (!label) return [];
  return [
    {
      domain,
      label,
      isAction,
      key: filled(item.key),
      detail: filled(item.detail),
      status: filled(item.status)?.toLowerCase(),
      target: filled(item.target),
      reason: filled(recordOf(item.mandate).reason) ?? reason,
    },
  ];
}

/** Why the agent called a tool, by what it gave it. */
function reasonOf(input: Fields): Text {
  // Reasons within a `context` win over direct ones: with "a" in `input.reason` and "b" in
  // `params.context.reason` the result is "b".
  const [params, args] = [recordOf(input.params), recordOf(input.args)];
  const given = [input, params, args].map(({ context }) => recordOf(context).reason);
  const spoken = [params, args, input].flatMap((told) => [
    ...[told.reason, told.justification, told.rejection_reason, told.credit_note_reason],
  ]);
  return [...given, ...spoken].map(filled).find(Boolean);
}
