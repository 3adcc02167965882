import type { DraftAnswer } from "./answers";

export interface Draft {
  /** The question on screen. */
  readonly tab: number;
  readonly answers: readonly DraftAnswer[];
}

/** Answers that were begun and not sent: a session comes back as it was left, also when the page is loaded anew. */
export function begunAnswers(requestID: string) {
  const key = `tolvo.begunAnswers.${requestID}`;
  return {
    read() {
      const text = sessionStorage.getItem(key);
      // Written below, by this same window.
      return text ? (JSON.parse(text) as Draft) : undefined;
    },
    keep: (draft: Draft) => sessionStorage.setItem(key, JSON.stringify(draft)),
    forget: () => sessionStorage.removeItem(key),
  };
}
