import { untrack } from "solid-js";
import { createStore, unwrap } from "solid-js/store";
import type { QuestionRequest } from "../../../../platform/agent-server/client";
import { base64Encode } from "../../../foundation/base64";
import { persisted } from "../../../foundation/storage/persisted";
import { Persist } from "../../../foundation/storage/targets";
import { useSDK } from "../../../sync/bundles/contexts";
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

/** All that are kept for the folder, by the ids of their requests. */
function useKept() {
  const { scope, directory } = useSDK();
  return persisted(
    Persist.serverWorkspace(scope, directory, "begun-answers"),
    createStore<Record<string, Begun | undefined>>({}),
  );
}

/** Answers that were begun and not sent: a session comes back as it was left, also when the page is loaded anew. */
export function createBegunAnswers({ id, questions }: QuestionRequest, place: Place) {
  const [kept, setKept, , ready] = useKept();
  return {
    ready,
    read: (): Draft | undefined => untrack(() => kept[id]),
    keep(draft: Draft) {
      const answered = questions.flatMap(({ question }, index) => {
        const answer = draft.answers[index];
        const told = answer ? answerOf(answer).join(", ") : "";
        return told ? [`${question}\n${told}`] : [];
      });
      setKept(id, { ...draft, place, text: answered.join("\n\n") });
    },
    forget: () => setKept(id, undefined),
  };
}

/** Where the page's own storage kept them until January 2027: an update may have come before they were sent. */
const FORMER = "tolvo.begunAnswers.";

function takeFormerAnswers(dir: string): Begun[] {
  const keys = Object.keys(localStorage).filter((key) => key.startsWith(FORMER));
  return keys.flatMap((key) => {
    const begun = JSON.parse(localStorage.getItem(key) ?? "null") as Begun | null;
    if (begun?.place.dir !== dir) return [];
    localStorage.removeItem(key);
    return [begun];
  });
}

/** Takes the answers in the folder whose questions went with the end of the application. */
export async function takeLeftAnswers(isAsked: (requestID: string) => boolean): Promise<Begun[]> {
  const { directory } = useSDK();
  const [kept, setKept, , ready] = useKept();
  await ready.promise;
  const left = Object.entries(unwrap(kept)).flatMap(([id, begun]) => {
    if (!begun || isAsked(id)) return [];
    setKept(id, undefined);
    return [begun];
  });
  return [...takeFormerAnswers(base64Encode(directory)), ...left].filter(({ text }) => text);
}
