/*
 * Mounts a timeline over a made conversation and puts four functions on `window.conversation` that
 * open, close, scroll and measure it. `open` creates the list anew and `close` drops it, while the
 * questions live in a signal of their own, which `addOlder` shortens and then restores. `scroll`
 * and `addOlder` look for the pane in the document, so `open` has to come first.
 */
import { createSignal, Show } from "solid-js";
import type { UserMessage } from "../../../platform/agent-server/client";
import { MessageTimeline } from "../message-timeline";
import { createTimelineScroll } from "../scroll/timeline-scroll";
import { madeConversation } from "./made-conversation";
import { openSessionPage } from "./session-page";

/**
 * With no `messages` in the address there are 5,000, which makes 2,500 questions with an answer
 * each.
 */
const count = Number(new URLSearchParams(location.search).get("messages") ?? 5_000);
const conversation = madeConversation(count);
const [isOpen, setOpen] = createSignal(false);
const [questions, setQuestions] = createSignal<readonly UserMessage[]>(conversation.questions);

const frame = () => new Promise<number>((done) => requestAnimationFrame(done));
/** The browser has shown what was drawn in this frame. */
const painted = async () => {
  // A frame callback runs before the browser paints. The message posted after it is handled as a
  // task of its own, once that frame's drawing is done.
  await frame();
  const { port1, port2 } = new MessageChannel();
  await new Promise((done) => {
    port1.onmessage = done;
    port2.postMessage(undefined);
  });
};

const host = document.body.appendChild(document.createElement("div"));
host.style.height = "800px";
await openSessionPage({ host, conversation }, () => (
  <Show when={isOpen()}>
    <MessageTimeline userMessages={questions()} scroll={createTimelineScroll()} />
  </Show>
));
const pane = () => document.querySelector<HTMLElement>(".scroll-view__viewport");

/** Milliseconds until a conversation stands on the screen at its end. */
async function open(): Promise<number> {
  const start = performance.now();
  setOpen(true);
  await painted();
  return performance.now() - start;
}

async function close() {
  setOpen(false);
  await painted();
}

/** The frames, in milliseconds, while one scrolls so many pixels in each of them. */
async function scroll(step: number, frames: number): Promise<number[]> {
  const durations: number[] = [];
  // Each duration is the gap between two frame timestamps: at 60 Hz about 17, and about 33 where a
  // frame was missed.
  let last = await frame();
  for (let index = 0; index < frames; index += 1) {
    pane()?.scrollBy(0, step);
    const now = await frame();
    durations.push(now - last);
    last = now;
  }
  return durations;
}

/** How far the text on screen moves when older messages come above it. */
async function addOlder(shown: number): Promise<number> {
  setQuestions(conversation.questions.slice(-shown));
  await painted();
  const element = pane();
  if (!element) return Number.NaN;
  element.scrollTop = 600;
  await painted();
  await painted();
  const middle = element.getBoundingClientRect().top + 300;
  const row = [...element.querySelectorAll("[data-timeline-row]")].find(
    (each) => each.getBoundingClientRect().bottom > middle,
  );
  const before = row?.getBoundingClientRect().top ?? Number.NaN;
  setQuestions(conversation.questions);
  await painted();
  await painted();
  // 0 means that the text stayed in place, a positive number that it moved down. A row that was
  // drawn anew instead of kept gives NaN.
  return (row?.isConnected ? row.getBoundingClientRect().top : Number.NaN) - before;
}

Object.assign(window, { conversation: { open, close, scroll, addOlder } });
