/*
 * Turns the stored messages of one session into the rows of the timeline and offers them through a
 * context. Messages are grouped by the question they answer, each shown question gets a memo for
 * its own rows, and rows joins these in order. The memos are cut so that a change in one turn
 * leaves the others alone.
 */
import { createMemo, createSelector, mapArray } from "solid-js";
import { createStore } from "solid-js/store";
import type {
  AssistantMessage,
  Message,
  SessionStatus,
  UserMessage,
} from "../../../platform/agent-server/client";
import { useSettings } from "../../foundation/settings/context";
import { groupBy, sameList } from "../../foundation/values";
import { createSimpleContext } from "../../kit/context";
import { useData } from "../../message/data";
import type { MessageActions } from "../../message/user-message/message";
import { searchById } from "../../sync/records/sorted";
import { reuseTimelineRows, type TimelineRow } from "../rows/row";
import { constructMessageRows } from "../rows/turn-rows";
import { createShownTurns } from "./shown-turns";

/**
 * One shared list, so that a lack of messages or answers gives the same value each time and wakes
 * no memo.
 */
const none: readonly never[] = [];
const idle: SessionStatus = { type: "idle" };

/** The question that is being answered: that of an unfinished answer, else the latest. */
function questionAtWork(messages: readonly Message[]): string | undefined {
  const answer = messages.findLast(({ role }) => role === "assistant");
  // An answer without a completion time names its question by parentID, even if the user has
  // written a later message since.
  if (answer?.role === "assistant" && answer.time.completed === undefined) return answer.parentID;
  return messages.findLast(({ role }) => role === "user")?.id;
}

interface ConversationProps {
  sessionID: string;
  userMessages: readonly UserMessage[];
  actions?: MessageActions | undefined;
  isBlocked: boolean;
}

/** One session as the timeline tells it: its rows, and what their views ask about a turn. */
export const { provider: ConversationProvider, use: useConversation } = createSimpleContext({
  name: "Conversation",
  gate: false,
  init: (props: ConversationProps) => {
    const { store } = useData();
    const { general } = useSettings();
    const messages = () => store.message[props.sessionID] ?? none;
    const status = () => store.session_status[props.sessionID] ?? idle;

    const { questions, ...shownTurns } = createShownTurns(() => props.userMessages);
    const answers = createMemo(() => {
      const all = messages();
      // Starts at the first question shown; answers that stand before it aren't grouped.
      const shown = all.slice(searchById(all, questions()[0]?.id ?? "").index);
      return groupBy(
        shown.filter((message) => message.role === "assistant"),
        ({ parentID }) => parentID,
      );
    });
    const answersTo = (questionID: string) => answers().get(questionID) ?? none;

    const atWork = createMemo(() =>
      status().type === "idle" ? undefined : questionAtWork(messages()),
    );
    // A selector wakes only the turns whose result changes: the one that was at work and the one
    // that is now.
    const isWorking = createSelector(atWork);

    const turns = mapArray(questions, (question) => {
      // Grouping makes new lists for all questions at once; the comparison keeps a turn quiet when
      // its own is the same.
      const own = createMemo<readonly AssistantMessage[]>(() => answersTo(question.id), none, {
        equals: sameList,
      });
      return createMemo<readonly TimelineRow[]>((previous) => {
        // The status is read only for the question at work, so other turns don't depend on it.
        // Busy becomes "asking" while isBlocked holds; other types pass unchanged.
        const work = isWorking(question.id) ? status() : idle;
        return reuseTimelineRows(
          previous,
          constructMessageRows({
            question,
            answers: own(),
            parts: store.part,
            work: work.type === "busy" && props.isBlocked ? "asking" : work.type,
            waiting: work.type === "busy" ? work.waiting : undefined,
            showsReasoning: general.showReasoningSummaries(),
          }),
        );
      });
    });
    const rows = createMemo(() => turns().flatMap((turn) => turn()));

    // Rows come and go with their views; what the user opened stays open.
    const [openCalls, setOpenCalls] = createStore<Record<string, boolean | undefined>>({});

    return {
      ...shownTurns,
      rows,
      messages,
      status,
      answersTo,
      isWorking,
      // Looks through all user messages, not just the questions shown.
      question(id: string) {
        const { found, index } = searchById(props.userMessages, id);
        return found ? props.userMessages[index] : undefined;
      },
      // A getter, so that readers follow the prop instead of its first value.
      get actions() {
        return props.actions;
      },
      // Undefined until it is set, which a view can tell from closed.
      isCallOpen: (partID: string) => openCalls[partID],
      setCallOpen: (partID: string, isOpen: boolean) => setOpenCalls(partID, isOpen),
    };
  },
});
