import { covers, isSkipped, subjectOf } from "../pieces/answers";
import type { Raised } from "../pieces/blocking";
import type { Piece } from "../pieces/facts";

/** Questions that nobody has answered yet, or only for what is no longer so. */
export function unanswered(asked: readonly Raised[], { read, skipped, answers }: Piece): Raised[] {
  return asked
    .map((one) => ({
      ...one,
      about: [...new Set([...subjectOf(one.code, read), ...(one.about ?? [])])],
    }))
    .filter(({ code, kind, about }) => {
      const answer = answers[code];
      const isAnswered = answer !== undefined && covers(answer, about);
      return !isAnswered && !(kind === "soft" && isSkipped(skipped, code, about));
    });
}
