/*
 * Checks that a work context survives the trip into session metadata and back, and that a session
 * can take one from its parents. Two tests pass hand-made metadata through merge and decode. The
 * last builds small trees of sessions and resolves each from session "a", expecting a period id, a
 * label or a bare status.
 */
import { expect, test } from "vitest";
import {
  decodeTolvoSessionWorkContextMetadata,
  mergeTolvoSessionWorkContextMetadata,
  resolveTolvoSessionWorkContextState,
} from "./session-record";

const march = { kind: "period", period_id: "P1", label: "TVA mars 2025", start_date: "2025-03-01" };
const inMetadata = (work_context: object) => ({ tolvo: { work_context } });

test("a context is added to the metadata that others keep, and read back", () => {
  const metadata = { pinned: true, tolvo: { color: "red", work_context: march } };
  const merged = mergeTolvoSessionWorkContextMetadata(metadata, { kind: "period", periodId: "P2" });
  expect(merged).toMatchObject({ pinned: true, tolvo: { color: "red" } });
  // Merging builds new objects, so the caller's metadata must still hold the very same context.
  expect(metadata.tolvo.work_context).toBe(march);
  // Only the id was given: the label falls back to it, and the fields left out come back as null.
  expect(decodeTolvoSessionWorkContextMetadata(merged)).toEqual({
    kind: "period",
    periodId: "P2",
    label: "P2",
    startDate: null,
    endDate: null,
    exerciseId: null,
    periodType: null,
  });
  // A list under `tolvo` counts as no record, so its "?" doesn't end up as a key "0" beside the
  // context.
  expect(mergeTolvoSessionWorkContextMetadata({ tolvo: ["?"] }, { kind: "global" })).toEqual(
    inMetadata({ kind: "global", label: "Global" }),
  );
});

test("what is no work context reads as none", () => {
  const metadata = [null, { tolvo: [] }, inMetadata({ kind: "period" }), inMetadata({ kind: "x" })];
  expect(metadata.map(decodeTolvoSessionWorkContextMetadata)).toEqual(metadata.map(() => null));
});

const global = (label: string) => inMetadata({ kind: "global", label });

test.each([
  ["its own period", { a: { metadata: inMetadata(march) } }, "P1"],
  ["a parent not loaded yet", { a: { parentID: "b" } }, "pending"],
  [
    "a period above its own whole-company context",
    { a: { parentID: "b", metadata: global("A") }, b: { metadata: inMetadata(march) } },
    "P1",
  ],
  [
    "the nearest of two whole-company contexts",
    { a: { parentID: "b", metadata: global("A") }, b: { metadata: global("B") } },
    "A",
  ],
  ["parents in a circle", { a: { parentID: "b" }, b: { parentID: "a" } }, "missing"],
])("a session works on: %s", (_, records, expected) => {
  const state = resolveTolvoSessionWorkContextState({
    sessionId: "a",
    sessions: Object.entries(records).map(([id, record]) => ({ id, ...record })),
  });
  // The row with two whole-company contexts gives "A" because the walk upwards keeps the first it
  // meets.
  const context = state.status === "resolved" ? state.context : undefined;
  expect(context?.kind === "period" ? context.periodId : (context?.label ?? state.status)).toBe(
    expected,
  );
});
