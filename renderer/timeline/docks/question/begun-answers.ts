import type { QuestionRequest } from "../../../../platform/agent-server/client";
import { answerOf, type DraftAnswer } from "./answers";

export interface Draft {
  /** The question on screen. */
  readonly tab: number;
  readonly answers: readonly DraftAnswer[];
}

/** The address of the conversation that shows the questions. */
interface Place {
  readonly dir: string;
  readonly id?: string;
}

interface Begun extends Draft {
  readonly place: Place;
  /** What was answered, in words that the agent understands without its questions. */
  readonly text: string;
}

const PREFIX = "tolvo.begunAnswers.";

function read(key: string): Begun | undefined {
  const text = localStorage.getItem(key);
  // Written below, by this same application.
  return text ? (JSON.parse(text) as Begun) : undefined;
}

/** Answers that were begun and not sent: a session comes back as it was left, also when the page is loaded anew. */
export function begunAnswers({ id, questions }: QuestionRequest, place: Place) {
  const key = PREFIX + id;
  return {
    read: (): Draft | undefined => read(key),
    keep(draft: Draft) {
      const answered = questions.flatMap(({ question }, index) => {
        const answer = draft.answers[index];
        const told = answer ? answerOf(answer).join(", ") : "";
        return told ? [`${question}\n${told}`] : [];
      });
      const begun: Begun = { ...draft, place, text: answered.join("\n\n") };
      localStorage.setItem(key, JSON.stringify(begun));
    },
    forget: () => localStorage.removeItem(key),
  };
}

/** Takes the answers in a folder whose questions went with the end of the application. */
export function takeLeftAnswers(dir: string, isAsked: (requestID: string) => boolean): Begun[] {
  const keys = Object.keys(localStorage).filter((key) => key.startsWith(PREFIX));
  return keys.flatMap((key) => {
    const begun = read(key);
    if (begun?.place.dir !== dir || isAsked(key.slice(PREFIX.length))) return [];
    localStorage.removeItem(key);
    return begun.text ? [begun] : [];
  });
}
