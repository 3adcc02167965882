import type {
  AssistantMessage,
  FileDiff,
  Part,
  SessionStatus,
  UserMessage,
} from "../../../platform/agent-server/client";
import { renderable } from "../../message/grouping/grouping";
import { messageComments } from "./comments";
import { unwrapErrorMessage } from "./error-text";
import { reasoningHeading } from "./reasoning-heading";
import type { RowContent, TimelineRow } from "./row";
import { isShownCall } from "./shown-calls";

type PartsByMessage = Readonly<Record<string, readonly Part[] | undefined>>;

/** A question with everything that answers it. */
export interface Turn {
  readonly question: UserMessage;
  readonly answers: readonly AssistantMessage[];
  readonly parts: PartsByMessage;
  /** What the agent does, when this is the turn it works on; it may have asked the user something. */
  readonly work: SessionStatus["type"] | "asking";
  /** Why the agent can't go on with it yet. */
  readonly waiting?: string | undefined;
  readonly showsReasoning: boolean;
}

const partsOf = ({ parts }: Turn, { id }: { id: string }) => parts[id] ?? [];

/** The parts of an answer that are read in the conversation; of tool calls only a few are. */
const shownParts = (turn: Turn, answer: AssistantMessage) =>
  partsOf(turn, answer).filter(
    (part) =>
      renderable(part, turn.showsReasoning) && (part.type !== "tool" || isShownCall(part, answer)),
  );

function headingOf(turn: Turn): string | undefined {
  for (const part of turn.answers.flatMap((answer) => partsOf(turn, answer))) {
    const heading = part.type === "reasoning" ? reasoningHeading(part.text) : undefined;
    if (heading) return heading;
  }
  return undefined;
}

/** A file that was changed several times counts with its last change, where that stands. */
function changedFiles({ summary }: UserMessage): readonly FileDiff[] {
  const diffs = summary?.diffs ?? [];
  const last = new Map(diffs.map((diff, index) => [diff.file, index]));
  return diffs.filter(({ file }, index) => last.get(file) === index);
}

function* contentOf(turn: Turn): Generator<RowContent> {
  const { question, answers, work } = turn;
  const asked = partsOf(turn, question);
  if (messageComments(asked).length > 0) yield { _tag: "CommentStrip" };
  yield { _tag: "UserMessage" };

  const isCompaction = asked.some(({ type }) => type === "compaction");
  if (isCompaction) yield { _tag: "TurnDivider", label: "compaction" };

  const interrupted = answers.find(({ error }) => error?.name === "MessageAbortedError");
  let isSilent = true;
  for (const answer of answers) {
    for (const { id } of shownParts(turn, answer)) {
      isSilent = false;
      yield { _tag: "AssistantPart", messageID: answer.id, partID: id };
    }
    if (answer === interrupted && !isCompaction) {
      yield { _tag: "TurnDivider", label: "interrupted" };
    }
  }

  const failed = answers.find(({ error }) => error && error.name !== "MessageAbortedError");
  if (turn.waiting) yield { _tag: "Waiting", reason: turn.waiting };
  else if (work === "busy" && !failed && (isSilent || !turn.showsReasoning)) {
    yield { _tag: "Thinking", reasoningHeading: headingOf(turn) };
  }
  if (work === "retry") yield { _tag: "Retry" };
  const diffs = changedFiles(question);
  if (work === "idle" && diffs.length > 0) yield { _tag: "DiffSummary", diffs };
  if (failed?.error) {
    yield { _tag: "Error", text: unwrapErrorMessage(String(failed.error.data.message ?? "")) };
  }
}

/** The rows of one turn, from top to bottom. */
export function constructMessageRows(turn: Turn): TimelineRow[] {
  const userMessageID = turn.question.id;
  let place: TimelineRow["place"] = "opens-turn";
  return Array.from(contentOf(turn), (content) => {
    const row = { ...content, userMessageID, place };
    place = content._tag === "UserMessage" ? "after-question" : "after-answer";
    return row;
  });
}
