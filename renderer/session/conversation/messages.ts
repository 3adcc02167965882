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

  async function loadOlder() {
    const id = shown.id();
    // A failure is told by what is missing; the reader's next move tries again.
    if (id) await session.history.loadMore(id).catch(() => {});
  }

  /** Older messages come until the message is there, or there are no more, or a load brings none. */
  async function show(messageID: string) {
    scroll.reveal(messageID);
    const key = shown.sessionKey();
    const isThere = () => shown.userMessages().some(({ id }) => id === messageID);
    while (shown.sessionKey() === key && !isThere() && shown.historyMore()) {
      const before = shown.messages().length;
      await loadOlder();
      if (shown.messages().length === before) return;
    }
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

  return {
    loadOlder,
    /** To the user's next message, or with -1 to the one before; after the last comes the end. */
    step(offset: 1 | -1) {
      const messages = shown.visibleUserMessages();
      const reading = scroll.userScrolled()
        ? messages.findIndex(({ id }) => id === scroll.readingID())
        : -1;
      const next = (reading < 0 ? messages.length : reading) + offset;
      const message = messages[next];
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
