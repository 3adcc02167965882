import { useLocation, useNavigate } from "@solidjs/router";
import { createEffect, on, untrack } from "solid-js";
import { useLayout } from "../../state/layout/context";
import { useSync } from "../../sync/bundles/contexts";
import type { TimelineScroll } from "../../timeline/scroll/timeline-scroll";
import type { ShownSession } from "../shown-session";

const named = (hash: string) => /^#?message-(.+)$/.exec(hash)?.[1];

/** Leads the conversation to the message that the address names, and the address to where one reads. */
export function createMessageWays(shown: ShownSession, scroll: TimelineScroll) {
  const { session } = useSync();
  const { pendingMessage } = useLayout();
  const location = useLocation();
  const navigate = useNavigate();

  const setHash = (hash: string) => {
    if (location.hash === hash) return;
    navigate(`${location.pathname}${location.search}${hash}`, { replace: true, scroll: false });
  };

  /** Older messages come until it is enough, or there are no more. */
  async function loadUntil(isEnough: () => boolean) {
    const id = shown.id();
    while (id && shown.id() === id && !isEnough() && shown.historyMore()) {
      try {
        await session.history.loadMore(id);
      } catch {
        // It is told by what is missing; the reader's next move tries again.
        return;
      }
    }
  }

  /** Up to another question: a page can hold nothing but the agent's steps. */
  function loadOlder() {
    const first = () => shown.visibleUserMessages()[0]?.id;
    const known = first();
    return loadUntil(() => first() !== known);
  }

  function show(messageID: string) {
    scroll.reveal(messageID);
    return loadUntil(() => shown.userMessages().some(({ id }) => id === messageID));
  }

  createEffect(
    on([shown.sessionKey, shown.messagesReady, () => location.hash], ([key, isReady, hash]) => {
      if (!shown.id() || !isReady) return;
      const target = pendingMessage.consume(key) ?? named(hash);
      if (target) void untrack(() => show(target));
    }),
  );
  createEffect(
    on(
      scroll.userScrolled,
      (hasLeftEnd) => {
        if (!hasLeftEnd && named(location.hash)) setHash("");
      },
      { defer: true },
    ),
  );

  let steppedTo: string | undefined;
  /** Near the end several messages are in sight: the one that the last step led to comes first. */
  function currentID() {
    if (steppedTo && scroll.isRevealed(steppedTo)) return steppedTo;
    return scroll.userScrolled() ? scroll.readingID() : undefined;
  }

  return {
    loadOlder,
    /** To the user's next message, or with -1 to the one before; after the last comes the end. */
    step(offset: 1 | -1) {
      const messages = shown.visibleUserMessages();
      const from = messages.findIndex(({ id }) => id === currentID());
      const next = (from < 0 ? messages.length : from) + offset;
      const message = messages[next];
      steppedTo = message?.id;
      if (message) {
        setHash(`#message-${message.id}`);
        scroll.reveal(message.id);
      } else if (next >= messages.length) {
        scroll.resume();
      }
    },
  };
}

export type MessageWays = ReturnType<typeof createMessageWays>;
