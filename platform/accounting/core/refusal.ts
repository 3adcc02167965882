import type { ToolRefusal } from "../records/refusals";

/** `error` only where it must differ from the sentence shown to people. */
type Details = Partial<Omit<ToolRefusal, "status" | "message">>;

/** The one way to say no: a polite French sentence that says what to do instead. */
export class Refusal extends Error {
  override readonly name = "Refusal";

  constructor(
    message: string,
    readonly details: Details = {},
  ) {
    super(message);
  }
}

export function notFound(what: string): Refusal {
  return new Refusal(what, { code: "not_found" });
}

/** Somebody else changed what the caller has read, and would write over. */
export const outdated = () => changedMeanwhile("Ces données ont", { code: "outdated" });

/** What an answer was about is no longer so: "Cette pièce a". */
export const changedMeanwhile = (what: string, details?: Details) =>
  new Refusal(`${what} changé entre-temps. Vérifiez avant de recommencer.`, details);
