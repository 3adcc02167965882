/*
 * Plays the timeline in a real browser, where layout, scrolling and frames are those a reader
 * gets. Each test opens a made conversation in a pane of known size, then writes answers, resizes
 * the pane, scrolls or replaces the questions, and compares positions in pixels. Mostly one choice
 * is at stake: the list either follows its end or holds in place what is being read, and
 * `scroll.userScrolled()` tells which. Changes reach the screen some frames later, so a test waits
 * with `frames`, `shows` or a poll before it measures.
 */
import { createSignal } from "solid-js";
import { expect, onTestFinished, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { UserMessage } from "../../platform/agent-server/client";
import { pause } from "../foundation/pause";
import { useSync } from "../sync/bundles/contexts";
import type { DirectorySync } from "../sync/sessions/directory-sync";
import { MessageTimeline } from "./message-timeline";
import { createTimelineScroll, type TimelineScroll } from "./scroll/timeline-scroll";
import { madeConversation } from "./testing/made-conversation";
import { openSessionPage } from "./testing/session-page";

/**
 * Callbacks run before their own frame is painted, so with the default of two, one whole frame has
 * been drawn in between.
 */
const frames = async (count = 2) => {
  for (let frame = 0; frame < count; frame += 1) {
    await new Promise((done) => requestAnimationFrame(done));
  }
};

/** Where a user sees it: a text that has just grown has its row put right before the next frame is drawn. */
const drawnTop = (element: Element) =>
  new Promise<number>((tell) => {
    // An observer reports once soon after it starts, even if nothing moves, and after the frame's
    // resize observers have run. Reading the rectangle in an animation frame would be too early to
    // see their corrections.
    const watch = new IntersectionObserver(([drawn]) => {
      watch.disconnect();
      // NaN is close to no number, so a missing entry fails the comparison instead of passing it.
      tell(drawn?.boundingClientRect.top ?? Number.NaN);
    });
    watch.observe(element);
  });

/**
 * `shows` counts how often this stands in the pane, so the count is right only while no other text
 * contains it.
 */
const LINE = "Une ligne de plus.";

/** A conversation in a pane of 600 pixels, and what a page does with it. */
async function openTimeline(count: number, from = 1_000) {
  const host = document.body.appendChild(document.createElement("div"));
  host.style.cssText = "width: 720px; height: 600px;";
  const made = madeConversation(count, from);
  const [questions, setQuestions] = createSignal<readonly UserMessage[]>(made.questions);
  const asked: string[] = [];
  let scroll: TimelineScroll | undefined;
  let sync: DirectorySync | undefined;

  // The sync store comes from a context and can only be taken while a component inside the page is
  // being drawn, so both it and the scroll are handed out from here.
  const opened = await openSessionPage({ host, conversation: made }, () => {
    sync = useSync();
    scroll = createTimelineScroll();
    return (
      <MessageTimeline
        userMessages={questions()}
        scroll={scroll}
        onNearStart={() => asked.push(questions()[0]?.id ?? "")}
      />
    );
  });
  // Registered before the waiting below, so that a page that never draws a row is still closed and
  // its host removed.
  onTestFinished(() => {
    opened.close();
    host.remove();
  });
  await expect.poll(() => host.querySelector("[data-timeline-row]")).toBeTruthy();
  await frames(4);
  const pane = host.querySelector<HTMLElement>(".scroll-view__viewport");
  if (!pane || !scroll || !sync) throw new Error("Nothing was drawn.");
  const { set } = sync;
  return {
    host,
    pane,
    scroll,
    made,
    /** The agent has written so many lines of its last answer, or so long is an earlier message. */
    write: (lines: number, message = -1) =>
      set("part", made.messages.at(message)?.id ?? "", 0, {
        text: `${LINE}\n\n`.repeat(lines),
      } as object),
    /** Until these lines are drawn, and the list knows how high its rows are. */
    async shows(lines: number) {
      // The room is the height the list reserves, its first child the rows really drawn. While
      // they differ by 2 pixels or more, some row still counts with a height that isn't its own,
      // and positions may yet shift.
      const room = pane.querySelector<HTMLElement>("[data-slot=timeline-rows]");
      const rows = room?.firstElementChild as HTMLElement | null;
      await expect
        .poll(() => [
          (pane.textContent ?? "").split(LINE).length - 1,
          Math.abs((room?.offsetHeight ?? 0) - (rows?.offsetHeight ?? 0)) < 2,
        ])
        .toEqual([lines, true]);
    },
    /** A question comes, and a moment later its whole answer. */
    async add(turn: number) {
      const { questions: added, messages, part } = madeConversation(2, 1_000 + 100 * turn);
      const [question, answer] = messages;
      if (!question || !answer) return;
      // The parts go into the store before their message, here and for the answer, so that a
      // message never shows up without its text.
      set("part", question.id, [...(part[question.id] ?? [])]);
      set("message", "ses", (before = []) => [...before, question]);
      setQuestions((before) => [...before, ...added]);
      // One frame with the question alone, so that the answer's 20 lines come as a second jump in
      // height.
      await frames(1);
      const text = `${LINE}\n\n`.repeat(20);
      set("part", answer.id, [{ ...part[answer.id]?.[0], text } as never]);
      set("message", "ses", (before = []) => [...before, answer]);
    },
    asked,
    setQuestions,
    // Pixels left below what is in sight, 0 at the very end. `scrollTop` can be a fraction while
    // the two heights are whole numbers, so the tests ask for less than 1.
    toGo: () => pane.scrollHeight - pane.clientHeight - pane.scrollTop,
    /** Where a question stands in the pane. */
    topOf: (id: string) =>
      host.querySelector(`[data-message-id="${id}"]`)?.getBoundingClientRect().top,
  };
}

test("a long conversation opens at its end and stays there while the agent writes", async () => {
  const { pane, write, shows, toGo, scroll } = await openTimeline(400);
  expect(toGo()).toBeLessThan(1);
  // Only rows near the pane are in the document: fewer than 30 for 400 messages.
  expect(pane.querySelectorAll("[data-timeline-row]").length).toBeLessThan(30);

  for (let step = 1; step <= 10; step += 1) {
    write(step * 3);
    await frames(1);
  }
  await expect.poll(toGo).toBeLessThan(1);

  await userEvent.wheel(pane, { delta: { y: -300 } });
  await expect.poll(toGo).toBeCloseTo(300, 0);
  expect(scroll.userScrolled()).toBe(true);
  // The last row is the one that grows. Its top must stay while it goes from 30 lines to 60, since
  // all that is new comes below the reader.
  const row = pane.querySelector("[data-timeline-row]:last-child");
  const top = row?.getBoundingClientRect().top;
  write(60);
  await shows(60);
  expect(row?.getBoundingClientRect().top).toBeCloseTo(top ?? Number.NaN, 0);

  await userEvent.click(page.getByRole("button", { name: "Aller au dernier message" }));
  await expect.poll(toGo).toBeLessThan(1);
  expect(scroll.userScrolled()).toBe(false);
});

test.each([2, 40])(
  "of %i messages, what is being marked stays in its place while the agent writes on",
  async (count) => {
    const { pane, write, shows, toGo, scroll } = await openTimeline(count);
    write(1);
    await shows(1);
    // The last row but one stands above the growing text. If the list went on following its end,
    // this row would move up by the height of the new lines.
    const row = [...pane.querySelectorAll("[data-timeline-row]")].at(-2) as HTMLElement;
    const { top } = row.getBoundingClientRect();
    row.dispatchEvent(new PointerEvent("pointerdown", { bubbles: true }));
    write(10);
    await shows(10);
    await frames(2);
    expect(row.getBoundingClientRect().top).toBeCloseTo(top, 0);
    // The selection is made before the pointer is let go, so there is no moment without a reason
    // to hold still: first the pressed pointer, then the marked text.
    getSelection()?.selectAllChildren(row);
    row.dispatchEvent(new PointerEvent("pointerup", { bubbles: true }));
    write(30);
    await shows(30);
    await frames(2);
    expect(row.getBoundingClientRect().top).toBeCloseTo(top, 0);

    // Nothing has cleared the selection, yet `resume` goes back to following the end.
    scroll.resume();
    write(60);
    await shows(60);
    await expect.poll(toGo).toBeLessThan(1);
  },
);

test("answers that arrive whole are followed to their end", async () => {
  const { scroll, toGo, add } = await openTimeline(40);
  for (let turn = 1; turn <= 4; turn += 1) {
    scroll.resume();
    await add(turn);
    await frames(10);
    // The jump of 20 lines moves the list by itself and must not be taken for the user's
    // scrolling.
    expect(scroll.userScrolled()).toBe(false);
    expect(toGo()).toBeLessThan(1);
  }
});

test("the end stays in sight while docks below it come and go", async () => {
  const { pane, host, write, toGo, scroll } = await openTimeline(40);
  host.style.transition = "height 80ms";
  for (let step = 0; step < 40; step += 1) {
    host.style.height = step % 2 ? "600px" : "420px";
    write(step % 7);
    // Three frames take about 50 ms at 60 a second, less than the 80 ms of the transition, so the
    // height turns back while it is still moving. The text meanwhile goes from 0 to 6 lines and
    // back to 0.
    await frames(3);
    expect(scroll.userScrolled()).toBe(false);
  }
  await expect.poll(toGo).toBeLessThan(1);
  // With nothing to scroll, `toGo` would be 0 as well. This shows that there was an end to keep up
  // with.
  expect(pane.scrollTop).toBeGreaterThan(0);
});

test("the end stays in sight when a dock comes right after another went while the agent wrote", async () => {
  const { host, write, toGo, scroll } = await openTimeline(40);
  // A dock of 130 pixels, then one of 80, goes away, and two frames later one of 180 comes. The
  // end must be reached within three frames, so there is no polling here.
  for (const height of [470, 520]) {
    host.style.height = `${height}px`;
    write(1);
    await frames(4);
    host.style.height = "600px";
    write(3);
    await frames(2);
    host.style.height = "420px";
    await frames(3);
    expect(scroll.userScrolled()).toBe(false);
    expect(toGo()).toBeLessThan(1);
  }
});

test.each([2, 40])("what is opened below %i messages is read from its beginning", async (count) => {
  const { pane, write, shows, toGo, scroll } = await openTimeline(count);
  const opener = document.createElement("button");
  opener.ariaExpanded = "false";
  pane.querySelector("[data-timeline-row]:last-child")?.append(opener);
  write(1);
  await shows(1);
  // What has nothing to show yet stays closed.
  opener.click();
  await expect.poll(scroll.userScrolled).toBe(false);

  // From now on a click really opens or closes. Before, `aria-expanded` stayed "false" after it,
  // and the list went on following its end.
  opener.onclick = () => {
    opener.ariaExpanded = String(opener.ariaExpanded === "false");
  };
  const { scrollTop } = pane;
  opener.click();
  // It comes in pieces, of which the first have room.
  write(2);
  await shows(2);
  // Ends after the pane has looked whether something was closed, which it does 100 ms after a change.
  await pause(150);
  write(60);
  await shows(60);
  await frames(2);
  // Following the end would have scrolled on by most of the 60 lines.
  expect(Math.abs(pane.scrollTop - scrollTop)).toBeLessThan(2);

  scroll.resume();
  write(80);
  await shows(80);
  await expect.poll(toGo).toBeLessThan(1);

  // Closed again, it leaves its reader at the end, also one who has gone on in it.
  for (const further of [0, 1_000]) {
    // The first round finds it still open from above, so it is set to closed for the next click to
    // open it. The second round finds it closed already.
    opener.ariaExpanded = "false";
    opener.click();
    write(200);
    await shows(200);
    await expect.poll(scroll.isFar).toBe(true);
    pane.scrollTop += further;
    await frames(2);
    expect(scroll.userScrolled()).toBe(true);
    opener.click();
    write(80);
    await expect.poll(scroll.userScrolled).toBe(false);
    await shows(80);
  }
});

test("what is opened stays in its place, wherever the end was before the last answer became short", async () => {
  // Another one than before, whose rows the list hasn't measured yet.
  const { pane, write, toGo, scroll } = await openTimeline(40, 1_202);
  const row = pane.querySelector<HTMLElement>("[data-timeline-row]:last-child");
  const opener = document.createElement("button");
  opener.ariaExpanded = "false";
  opener.onclick = () => {
    opener.ariaExpanded = "true";
  };
  row?.append(opener);
  // Counts in the last row alone: four earlier messages get the same line below, which a count
  // over the whole pane would include.
  const isDrawn = (lines: number) =>
    expect.poll(() => (row?.textContent ?? "").split(LINE).length - 1).toBe(lines);
  write(25);
  await isDrawn(25);
  // The list measures new rows at once only where nothing has moved for 150 ms.
  await pause(200);
  // Questions that come into sight then, and are longer than the list takes them to be.
  for (const message of [-10, -12, -14, -16]) write(5, message);
  write(1);
  await isDrawn(1);
  await frames(4);
  await expect.poll(toGo).toBeLessThan(1);

  const top = row?.getBoundingClientRect().top;
  opener.click();
  write(60);
  await isDrawn(60);
  await frames(4);
  expect(scroll.userScrolled()).toBe(true);
  expect(row?.getBoundingClientRect().top).toBeCloseTo(top ?? Number.NaN, 0);
});

test("what is read stays in its place when a text above it is drawn late, also on the way up", async () => {
  const { pane, toGo } = await openTimeline(40);
  await userEvent.wheel(pane, { delta: { y: -400 } });
  await expect.poll(toGo).toBeCloseTo(400, 0);
  pane.scrollTop -= 10;
  await frames(1);
  const edge = pane.getBoundingClientRect().top;
  const rows = [...pane.querySelectorAll<HTMLElement>("[data-timeline-row]")];
  // The first row that begins below the pane's upper edge, so its whole beginning is in sight.
  const read = rows.find((row) => row.getBoundingClientRect().top > edge) as HTMLElement;
  const top = await drawnTop(read);
  const late = document.createElement("div");
  late.style.height = "300px";
  rows.findLast((row) => row.getBoundingClientRect().bottom < edge)?.append(late);
  // Measured frame after frame: a shift of 300 pixels put right only one frame later would be seen
  // by the reader, and fails here.
  for (let frame = 0; frame < 4; frame += 1) expect(await drawnTop(read)).toBeCloseTo(top, 0);
  // Had no row stood above the edge, nothing would have been appended and the checks before this
  // would have passed for nothing.
  expect(late.isConnected).toBe(true);
});

test("what is read stays in its place when older messages come above it", async () => {
  const { pane, made, asked, setQuestions, scroll } = await openTimeline(60);
  await userEvent.wheel(pane, { delta: { y: -20_000 } });
  await expect.poll(() => pane.scrollTop).toBe(0);
  await expect.poll(() => asked.at(-1)).toBe(made.questions[0]?.id);

  pane.scrollTop = 500;
  await frames(4);
  const row = pane.querySelectorAll<HTMLElement>("[data-timeline-row]")[6];
  const before = row?.getBoundingClientRect().top;
  // 4,000 messages counted from -3,000 lead up to 1,000, where the open conversation begins.
  setQuestions([...madeConversation(4_000, -3_000).questions, ...made.questions]);
  await frames(6);
  // The same element is still in the document, so the row was moved along and not drawn anew.
  expect(row?.isConnected).toBe(true);
  expect(row?.getBoundingClientRect().top).toBe(before);
  expect(scroll.userScrolled()).toBe(true);
});

test("a question is shown below the title, also one that comes later", async () => {
  const { pane, scroll, made, setQuestions, topOf } = await openTimeline(400);
  const place = pane.getBoundingClientRect().top + 40;
  const [old, older] = [made.questions[20]?.id ?? "", madeConversation(2, 800).questions[0]];

  scroll.reveal(old);
  await expect.poll(() => topOf(old)).toBeCloseTo(place, 0);
  expect(scroll.readingID()).toBe(old);
  // This question isn't in the list yet. The wish to see it has to be kept until the next line
  // brings it.
  scroll.reveal(older?.id ?? "");
  setQuestions([...madeConversation(200, 800).questions, ...made.questions]);
  await expect.poll(() => topOf(older?.id ?? "")).toBeCloseTo(place, 0);
});
