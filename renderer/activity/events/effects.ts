/*
 * Gives the workflow effects that came with a call a regular shape. Collecting events relies on it
 * twice: for the period of a change, and for the points that calls added or resolved.
 */
import type {
  BlockingReference,
  PeriodEffects,
  PeriodTransitions,
} from "../../../platform/accounting/records/changes";
import type { ToolPresentation } from "../../../platform/accounting/records/presentation";
import { isRecord, listOf, recordOf } from "../../foundation/values";

/**
 * Entries that aren't records, such as null, are dropped. The fields of the others aren't checked:
 * Item is the caller's claim.
 */
export const recordsIn = <Item extends object>(value: unknown) =>
  listOf<Item>(value).filter(isRecord) as readonly Item[];

/** What a call did to each period. Sessions keep answers as they came, whoever wrote them. */
export const effectsOf = (presentation: ToolPresentation | undefined): readonly PeriodEffects[] =>
  recordsIn<PeriodEffects>(presentation?._workflow_effects).map((effects) => ({
    ...effects,
    messages: listOf(effects.messages),
    resolved_blockings: recordsIn<BlockingReference>(effects.resolved_blockings),
    added_blockings: recordsIn<BlockingReference>(effects.added_blockings),
    transitions: recordOf(effects.transitions) as unknown as PeriodTransitions,
  }));
