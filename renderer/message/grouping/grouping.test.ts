/*
 * Pins down how parts are cut into runs, when two groupings count as equal and which parts are
 * shown. Small builders make the parts, and `outline` reduces each group to its key and size.
 */
import { expect, test } from "vitest";
import type { Part, ToolState } from "../../../platform/agent-server/client";
import { groupParts, renderable, sameGroups } from "./grouping";

const place = { messageID: "msg", sessionID: "ses" };
const text = (id: string, content = "Voici."): Part => ({
  ...place,
  id,
  type: "text",
  text: content,
});

function call(id: string, tool: string, status: ToolState["status"] = "completed"): Part {
  // The record covers each status of the union, so a new one doesn't compile until it has a state
  // here.
  const states: Record<ToolState["status"], ToolState> = {
    pending: { status: "pending", input: {}, raw: "" },
    running: { status: "running", input: {}, time: { start: 0 } },
    completed: {
      status: "completed",
      input: {},
      output: "",
      metadata: {},
      time: { start: 0, end: 1 },
    },
    error: { status: "error", input: {}, error: "Refusé", time: { start: 0, end: 1 } },
  };
  return { ...place, id, type: "tool", tool, toolCallId: id, state: states[status] };
}

const group = (...parts: Part[]) => groupParts(parts.map((part) => ({ messageID: "msg", part })));
const outline = (...parts: Part[]) =>
  group(...parts).map((entry) => [entry.key, entry.type === "part" ? 1 : entry.refs.length]);

test("reads and accounting calls stand together, whatever is between them apart", () => {
  // The failed `grep` stays in its run, because context tools are told apart before the status is
  // looked at. The text ends the run, so `d` opens another under its own id.
  expect(
    outline(call("a", "read"), call("b", "grep", "error"), text("c"), call("d", "glob")),
  ).toEqual([
    ["context:a", 2],
    ["part:msg:c", 1],
    ["context:d", 1],
  ]);
  // The failed `c` stands alone and thereby ends the run of `b`; `d` can't join it again and gets
  // a key of its own.
  expect(
    outline(
      call("a", "list"),
      call("b", "document_action"),
      call("c", "period_action", "error"),
      call("d", "query", "running"),
      call("e", "bash"),
    ),
  ).toEqual([
    ["context:a", 1],
    ["tolvo-mcp:b", 1],
    ["part:msg:c", 1],
    ["tolvo-mcp:d", 1],
    ["part:msg:e", 1],
  ]);
});

test("groups are equal as long as they hold the same parts", () => {
  const reads = [call("a", "read"), call("b", "read")];
  // Each call of `group` builds new objects, so this equality rests on keys and refs, not on
  // identity.
  expect(sameGroups(group(...reads), group(...reads))).toBe(true);
  expect(sameGroups(group(...reads), group(...reads, call("c", "read")))).toBe(false);
  // No grouping at all differs from an empty one.
  expect(sameGroups(undefined, group())).toBe(false);
});

test.each([
  ["an open question", call("a", "question", "running"), false],
  ["an answered question", call("a", "question"), true],
  ["the list of tasks", call("a", "todowrite"), false],
  ["blank text", text("a", " \n"), false],
  ["the mark of a summary", { ...place, id: "a", type: "compaction" } as const, true],
])("%s is shown: %j", (_, part, isShown) => {
  expect(renderable(part)).toBe(isShown);
});
