/*
 * Checks in a real browser that a long conversation, served in pages, shows the right question
 * when it opens, scrolls or steps. openConversation makes the messages and answers the requests
 * for them, Conversation draws them in a box of fixed height, and questionsInSight reads from the
 * page which questions lie wholly within it.
 */
import { type ParentProps, Show } from "solid-js";
import { expect, onTestFinished, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { AssistantMessage } from "../../../platform/agent-server/client";
import { FileComponentProvider } from "../../foundation/file-component";
import { DataProvider } from "../../message/data";
import { useSync } from "../../sync/bundles/contexts";
import { MessageTimeline } from "../../timeline/message-timeline";
import { madeConversation } from "../../timeline/testing/made-conversation";
import { File } from "../../viewers/file/file";
import { MarkedProvider } from "../../viewers/markdown/context";
import { useSessionDesk } from "../desk";
import { openDesk } from "../testing/open-desk";

/**
 * The height of 600px is the lower bound that questionsInSight measures against; the two must
 * change together.
 */
function Conversation(props: ParentProps) {
  const { data } = useSync();
  const { shown, scroll, messages } = useSessionDesk();
  return (
    <MarkedProvider>
      <FileComponentProvider component={File}>
        <DataProvider data={data} directory="/books/552100554">
          <div style={{ height: "600px" }}>
            <Show when={shown.messagesReady()}>
              <MessageTimeline
                userMessages={shown.visibleUserMessages()}
                scroll={scroll}
                onNearStart={messages.loadOlder}
              />
            </Show>
          </div>
        </DataProvider>
      </FileComponentProvider>
      {props.children}
    </MarkedProvider>
  );
}

/** So many questions, of which the last was answered in many steps; the server tells them in pages. */
async function openConversation(count: number, steps: number, hash = "") {
  const made = madeConversation(2 * count, 0, "ses_1");
  const answer = made.messages.at(-1) as AssistantMessage;
  // The last answer becomes many messages with the same content but other ids. All suffixes have
  // four digits, so the ids sort as they stand: 300 steps run from _1000 to _1299, and _9999 ends
  // them. Only that last one finds the answer's parts; the steps stay empty.
  const all = [
    ...made.messages.slice(0, -1),
    ...Array.from({ length: steps }, (_, step) => ({
      ...answer,
      id: `${answer.id}_${1_000 + step}`,
    })),
    { ...answer, id: `${answer.id}_9999` },
  ].map((info) => ({ info, parts: made.part[info.id.replace("_9999", "")] ?? [] }));
  const { state, close } = await openDesk(`ses_1${hash}`, {
    screens: Conversation,
    answers: {
      "session.messages": ({ limit, before }) => {
        // The cursor is the index where the page before ended. Of 360 messages with a limit of
        // 100, the first page is 260 to 360 and names 260, the next is 160 to 260. A page that
        // begins at 0 names none, which ends the loading.
        const end = before ? Number(before) : all.length;
        const start = Math.max(0, end - Number(limit));
        const headers = start > 0 ? { "x-next-cursor": String(start) } : undefined;
        return Response.json(all.slice(start, end), { headers });
      },
    },
  });
  onTestFinished(close);
  return { ...state, questions: made.questions };
}

const questionsInSight = () =>
  [...document.querySelectorAll('[data-timeline-row="UserMessage"]')].flatMap((row) => {
    const { top, bottom } = row.getBoundingClientRect();
    return top >= 0 && bottom <= 600 ? [row.getAttribute("data-message-id")] : [];
  });

test("an answer of hundreds of steps opens with its question, and all older ones follow", async () => {
  const { questions } = await openConversation(30, 300);
  // This question has 301 messages after it, the 300 steps and the final answer.
  await expect.poll(questionsInSight).toContain(questions.at(-1)?.id);
  const pane = page.getByRole("region").element();
  await userEvent.wheel(pane, { delta: { y: -100_000 } });
  await expect.poll(questionsInSight).toContain(questions[0]?.id);
});

test("the message that an address names is shown, however far back it is", async () => {
  const { id } = madeConversation(60).questions[2] ?? {};
  await openConversation(30, 300, `#message-${id}`);
  await expect.poll(() => questionsInSight()[0]).toBe(id);
});

test("steps through the messages leave none out, also of those that the end shows together", async () => {
  const { messages, scroll, questions } = await openConversation(8, 0);
  await expect.poll(questionsInSight).toContain(questions.at(-1)?.id);
  // Counts from behind the last question: the offsets lead to -1, -2, -3, -4, -5, back to -4, then
  // -5 and -6.
  let place = 0;
  for (const offset of [-1, -1, -1, -1, -1, 1, -1, -1] as const) {
    messages.step(offset);
    place += offset;
    const next = questions.at(place)?.id ?? "";
    // The next step starts from the message that is revealed, so the loop waits for it before it
    // goes on.
    await expect.poll(() => scroll.isRevealed(next)).toBe(true);
    await expect.poll(questionsInSight).toContain(next);
  }
  expect(questionsInSight()[0]).toBe(questions.at(-6)?.id);
});
