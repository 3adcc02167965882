/*
 * Checks the arithmetic behind the context figures: how full the window is, what a conversation
 * costs and how the input is shared out. The made messages are reused, with token counts replaced
 * so that each expected number can be worked out by hand.
 */
import { expect, test } from "vitest";
import {
  type AssistantMessage,
  type Message,
  type Part,
  type Provider,
  totalsOf,
} from "../../../platform/agent-server/client";
import { madeConversation } from "../testing/made-conversation";
import { estimateSessionContextBreakdown } from "./breakdown";
import { getSessionContextMetrics } from "./metrics";

const { messages } = madeConversation(4);
const none = { input: 0, output: 0, reasoning: 0, cache: { read: 0, write: 0 } };
/**
 * Only the message at index 1 gets the given tokens; other answers get zeros. The later answer
 * must therefore be passed over in favour of the earlier one that has a count.
 */
const withTokens = (tokens: Partial<AssistantMessage["tokens"]>) =>
  messages.map(
    (message, index): Message =>
      message.role === "user"
        ? message
        : { ...message, tokens: index === 1 ? { ...none, ...tokens } : none },
  );
/**
 * The cast allows a provider with just the fields that the metrics read.
 */
const providers = new Map([
  [
    "anthropic",
    {
      name: "Anthropic",
      models: { "claude-sonnet-4-5": { name: "Claude Sonnet 4.5", limit: { context: 200_000 } } },
    } as unknown as Provider,
  ],
]);

test("the latest answer that counted its tokens tells how full the window is", () => {
  const cache = { read: 60_000, write: 2_318 };
  const used = withTokens({ input: 75_686, output: 3_126, reasoning: 1_188, cache });
  // 75,686 + 3,126 + 1,188 + 60,000 + 2,318 = 142,318, which is 71.2 per cent of 200,000 and
  // rounds to 71.
  expect(getSessionContextMetrics(used, providers)).toMatchObject({
    modelLabel: "Claude Sonnet 4.5",
    total: 142_318,
    usage: 71,
  });
  // With no provider known, its id serves as the label, and without a limit there is no usage.
  expect(getSessionContextMetrics(used, new Map())).toMatchObject({
    providerLabel: "anthropic",
    usage: undefined,
  });
  expect(getSessionContextMetrics(withTokens({}), providers)).toBeUndefined();
});

test("the price of a conversation is unknown as soon as that of one answer is", () => {
  const answers = withTokens({ input: 10 });
  expect(totalsOf(answers)).toEqual({ messages: 4, answers: 2, cost: expect.closeTo(0.08) });
  const [question, answer] = answers;
  if (question?.role !== "user" || answer?.role !== "assistant") throw new Error("Missing");
  const local = { ...answer, cost: 0, hasUnknownPrice: true } as const;
  // toEqual treats an undefined property as absent, so this fails only if cost has a value.
  expect(totalsOf([question, answer, question, local])).toEqual({ messages: 4, answers: 2 });
});

const place = { messageID: "", sessionID: "" };
const text = (length: number): Part => ({
  ...place,
  id: "t",
  type: "text",
  text: "x".repeat(length),
});
/**
 * A running call has no output yet, so only its three arguments count: 48 characters, or 12
 * tokens.
 */
const call: Part = {
  ...place,
  id: "c",
  type: "tool",
  tool: "bash",
  toolCallId: "c",
  state: { status: "running", input: { a: 1, b: 2, c: 3 }, time: { start: 0 } },
};

// In the first case 401 characters round up to 101 tokens and 899 remain. In the second, 300, 200
// and 12 tokens exceed 400 and are scaled to 234, 156 and 9, with 1 left over from rounding down.
test.each([
  ["as estimated, the rest unknown", 1_000, 401, [], ["system 101 10.1", "other 899 89.9"]],
  [
    "cut to what the provider counted",
    400,
    1_200,
    [text(799), call],
    ["system 234 58.5", "assistant 156 39", "tool 9 2.3", "other 1 0.3"],
  ],
  ["nothing without a count", 0, 100, [text(10)], []],
])("the input is shared out %s", (_, input, prompt, answer, expected) => {
  const [question, reply] = messages;
  const segments = estimateSessionContextBreakdown({
    messages: question && reply ? [question, reply] : [],
    parts: { [reply?.id ?? ""]: answer },
    input,
    systemPrompt: "x".repeat(prompt),
  });
  expect(
    segments.map(({ key, tokens, share }) => `${key} ${tokens} ${Math.round(share * 10) / 10}`),
  ).toEqual(expected);
});
