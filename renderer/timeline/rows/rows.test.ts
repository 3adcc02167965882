/*
 * Checks how a turn becomes rows, and the small readers that rows rely on for comments, headings
 * and error texts. Small builders make messages and parts with fixed ids, and `outline` turns the
 * rows into short strings, so that a test can compare a whole turn at a glance. Nothing is drawn
 * here: the functions take plain values and return plain values. The order in the expected lists
 * matters, as it is the order on screen.
 */
import { expect, test } from "vitest";
import type {
  AssistantMessage,
  MessageError,
  Part,
  ToolPart,
  UserMessage,
} from "../../../platform/agent-server/client";
import { messageComments } from "./comments";
import { unwrapErrorMessage } from "./error-text";
import { reasoningHeading } from "./reasoning-heading";
import { reuseTimelineRows, type TimelineRow } from "./row";
import { constructMessageRows, type Turn } from "./turn-rows";

const sessionID = "ses";
const model = { providerID: "p", modelID: "m" };
/**
 * Its id "q" comes back in the answers' `parentID`, as the key of the question's own parts, and as
 * the `toolCallId` of a command the user ran.
 */
const question: UserMessage = {
  id: "q",
  sessionID,
  role: "user",
  agent: "comptable",
  model,
  time: { created: 0 },
};

const answer = (
  id: string,
  error?: MessageError["name"],
  message = "Refusé",
): AssistantMessage => ({
  id,
  sessionID,
  role: "assistant",
  parentID: "q",
  agent: "comptable",
  ...model,
  time: { created: 0 },
  cost: 0,
  tokens: { input: 0, output: 0, reasoning: 0, cache: { read: 0, write: 0 } },
  ...(error && { error: { name: error, data: { message } } as MessageError }),
});

/**
 * The id comes from the message's id alone, so two texts in one message share it unless `fields`,
 * spread last, brings another.
 */
const said = (messageID: string, text = "Voici.", fields: object = {}): Part => ({
  id: `${messageID}-text`,
  messageID,
  sessionID,
  type: "text",
  text,
  ...fields,
});
const thought = (messageID: string, text: string): Part => ({
  id: `${messageID}-thought`,
  messageID,
  sessionID,
  type: "reasoning",
  text,
});
const call = (messageID: string, fields: Partial<ToolPart>): Part => ({
  id: `${messageID}-call`,
  messageID,
  sessionID,
  type: "tool",
  tool: "bash",
  toolCallId: "call",
  state: { status: "running", input: {}, time: { start: 0 } },
  ...fields,
});

/**
 * An idle turn with no answers, so that each test names only what it is about.
 */
const turn = (fields: Partial<Turn> = {}): Turn => ({
  question,
  answers: [],
  parts: {},
  work: "idle",
  showsReasoning: false,
  ...fields,
});

/** "Thinking Taux", "AssistantPart a-text": what a turn shows, in a few words. */
const outline = (fields: Partial<Turn>) =>
  constructMessageRows(turn(fields)).map((row) => {
    // All details are worked out and the row's tag picks one. A tag that isn't listed gives
    // undefined, which the filter below drops, so "Waiting" stands without its reason.
    const detail = {
      TurnDivider: "label" in row ? row.label : "",
      AssistantPart: "partID" in row ? row.partID : "",
      Thinking: "reasoningHeading" in row ? row.reasoningHeading : "",
      Error: "text" in row ? row.text : "",
      DiffSummary: "diffs" in row ? row.diffs.map(({ patch }) => patch).join() : "",
    }[row._tag as string];
    return [row._tag, detail].filter(Boolean).join(" ");
  });

test("a turn is told from the question to what became of it", () => {
  const file = (name: string, patch: string) => ({
    file: name,
    patch,
    additions: 1,
    deletions: 0,
    status: "modified" as const,
  });
  // File "a" changed twice. Only its last patch is told, in its later place, hence "2,3" below.
  const diffs = [file("a", "1"), file("b", "2"), file("a", "3")];
  const changing = { ...question, summary: { diffs } };
  const answers = [answer("a"), answer("b", "APIError", 'Error: {"message":"Trop de demandes"}')];
  // The thought has no row because reasoning is off and the turn is idle, and the text of "b" has
  // none because it is blank.
  const parts = { a: [thought("a", "**Taux**"), said("a")], b: [said("b", "  ")] };

  expect(outline({ question: changing, answers, parts })).toEqual([
    "UserMessage",
    "AssistantPart a-text",
    "DiffSummary 2,3",
    "Error Trop de demandes",
  ]);
  // While the agent works, the summary of changes is held back although the question already has
  // one.
  expect(outline({ question: changing, work: "busy" })).toEqual(["UserMessage", "Thinking"]);
  expect(outline({ question: changing, work: "asking" })).toEqual(["UserMessage"]);
  expect(outline({ work: "retry" })).toEqual(["UserMessage", "Retry"]);
  // A reason to wait takes the place of the "Thinking" row that a busy turn would otherwise end
  // with.
  const waiting = { work: "busy", waiting: "En attente", showsReasoning: true } as const;
  expect(outline({ answers: [answer("a")], parts, ...waiting })).toEqual([
    "UserMessage",
    "AssistantPart a-thought",
    "AssistantPart a-text",
    "Waiting",
  ]);
});

test("thoughts are read whole by those who want them, else only their heading", () => {
  const answers = [answer("a")];
  const parts = { a: [thought("a", "**Taux de TVA**\n\nLe pain est à 5,5 %.")] };
  expect(outline({ answers, parts, work: "busy" })).toEqual([
    "UserMessage",
    "Thinking Taux de TVA",
  ]);
  // With the thought itself on screen, a "Thinking" row with its heading would say the same twice.
  expect(outline({ answers, parts, work: "busy", showsReasoning: true })).toEqual([
    "UserMessage",
    "AssistantPart a-thought",
  ]);
});

test("an interruption stands where it happened, and not below a summary", () => {
  const answers = [answer("a"), answer("b", "MessageAbortedError"), answer("c")];
  const parts = { a: [said("a")], b: [said("b")], c: [said("c")] };
  expect(outline({ answers, parts })).toEqual([
    "UserMessage",
    "AssistantPart a-text",
    "AssistantPart b-text",
    "TurnDivider interrupted",
    "AssistantPart c-text",
  ]);
  const compaction: Part = { id: "s", messageID: "q", sessionID, type: "compaction" };
  // Only the interrupted answer is left, without parts. Its divider would otherwise stand right
  // below the one for the compaction.
  expect(outline({ answers: answers.slice(1, 2), parts: { q: [compaction] } })).toEqual([
    "UserMessage",
    "TurnDivider compaction",
  ]);
});

test("of tool calls only the user's own commands and answers and the ways to sub-agents are shown", () => {
  const task = (metadata: object) =>
    call("a", {
      tool: "task",
      state: { status: "running", input: {}, metadata: { ...metadata }, time: { start: 0 } },
    });
  // Cuts off the "UserMessage" row that every turn here begins with, so an empty list means that
  // the part isn't shown.
  const shown = (part: Part, error?: Parameters<typeof answer>[1]) =>
    outline({ answers: [answer("a", error)], parts: { a: [part] } }).slice(1);

  expect(shown(call("a", {}))).toEqual([]);
  // The call carries the question's own id, which marks a command run by the user.
  expect(shown(call("a", { toolCallId: "q" }))).toEqual(["AssistantPart a-call"]);
  // A task can be followed only once its metadata names the session of the sub-agent. Without
  // that, in the next check, it has no row.
  expect(shown(task({ sessionId: "child" }))).toEqual(["AssistantPart a-call"]);
  expect(shown(task({}))).toEqual([]);
  const time = { start: 0, end: 1 };
  const answered = { status: "completed", input: {}, output: "", metadata: {}, time } as const;
  expect(shown(call("a", { tool: "question", state: answered }))).toEqual(["AssistantPart a-call"]);
  const left = { status: "error", input: {}, error: "", time } as const;
  const open = call("a", { tool: "question", state: left });
  // A question left unanswered is shown only if the answer was interrupted. `toContain` leaves
  // room for the divider that an interruption adds.
  expect(shown(open, "MessageAbortedError")).toContain("AssistantPart a-call");
  expect(shown(open)).toEqual([]);
  const end = '<task id="child" state="completed"></task>';
  expect(shown(said("a", end, { metadata: { taskResult: "Lu" } }))).toEqual([]);
});

test("comments on lines come before the question, which then no longer opens the turn", () => {
  const text =
    "The user made the following comment regarding lines 12 through 20 of caisse.csv: Fermé";
  const kept = {
    path: "releve.csv",
    comment: "Un apport",
    selection: { startLine: 118, endLine: 118, startChar: 0, endChar: 3 },
  };
  // Three kinds of text: the user's own words, a comment that must be read from its sentence, and
  // one kept in metadata with an empty text. Only the last two are comments, and they keep their
  // order.
  const parts = [
    said("q", "Corrige"),
    said("q", text, { synthetic: true }),
    said("q", "", { synthetic: true, metadata: { ferrolinComment: kept } }),
  ];
  expect(messageComments(parts).map(({ path }) => path)).toEqual(["caisse.csv", "releve.csv"]);
  // A link to the question leads to the row that opens the turn, so with comments that is the
  // strip above it.
  const rows = constructMessageRows(turn({ parts: { q: parts } }));
  expect(rows.map(({ _tag, place }) => `${_tag} ${place}`)).toEqual([
    "CommentStrip opens-turn",
    "UserMessage after-answer",
  ]);
});

test("rows that say the same keep their object, a list of them too", () => {
  const answers = [answer("a")];
  const rows = (text: string) =>
    constructMessageRows(turn({ answers, parts: { a: [said("a", text)] }, work: "busy" }));
  const before = rows("Voi");
  // Rows hold no message text, so "Voi" growing to "Voici" changes none of them, and the very same
  // list comes back.
  expect(reuseTimelineRows(before, rows("Voici"))).toBe(before);

  const more: TimelineRow[] = constructMessageRows(turn({ answers, parts: { a: [said("a")] } }));
  const after = reuseTimelineRows(before, more);
  expect(after).toHaveLength(2);
  // The turn has gone from busy to idle, but the answer's row has the same key and place and so
  // stays the same object.
  expect(after[1]).toBe(before[1]);
});

// In the first case the bold line comes earlier, but the form with "##" is tried first and wins.
// In the second each tag becomes a space, which leaves two before "réduit". In the last the bold
// words don't fill their line, so they are no heading.
test.each([
  ["Je regarde.\n**Apport ou vente**\n\n## Le `455` et [la TVA](x) ##", "Le 455 et la TVA"],
  ["<h2>Taux <b>réduit</b></h2>", "Taux  réduit"],
  ["Le pétrin\r\n---\r\n", "Le pétrin"],
  ["  __Four__  ", "Four"],
  ["Le **four** est payé.", undefined],
])("the heading of %j is %j", (text, heading) => expect(reasoningHeading(text)).toBe(heading));

const refused = '{"error":{"type":"authentication_error","message":"clé refusée"}}';
// The second case is JSON within a JSON string, the third has to be cut out by its braces. "Error:
// plein" keeps its prefix because the message is returned as it came. The array can be read whole,
// so the braces inside it are never tried.
test.each([
  [`Error: ${refused}`, "authentication_error: clé refusée"],
  [JSON.stringify(refused), "authentication_error: clé refusée"],
  [`401 Unauthorized ${refused}`, "authentication_error: clé refusée"],
  ['{"error":{"code":"quota"}}', "quota"],
  ['{"error":"plein"}', "plein"],
  ["Error: plein", "Error: plein"],
  ['[{"message":"a"}]', '[{"message":"a"}]'],
])("the error %s is told as %s", (message, text) => expect(unwrapErrorMessage(message)).toBe(text));
