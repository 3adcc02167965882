export interface ValidationError {
  readonly loc: readonly (string | number)[];
  readonly msg: string;
}

interface RefusalDetails {
  /** Text of `error` when it must differ from the sentence shown to people. */
  readonly error?: string;
  readonly code?: "not_found" | "bad_request";
  readonly validation_errors?: readonly ValidationError[];
  readonly suggested_alternative?: string;
  /** Surely nothing was executed: the same call may be sent again. */
  readonly retryable?: true;
}

/** The one way to say no: a polite French sentence that says what to do instead. */
export class Refusal extends Error {
  override readonly name = "Refusal";

  constructor(
    message: string,
    readonly details: RefusalDetails = {},
  ) {
    super(message);
  }
}

export function notFound(what: string): Refusal {
  return new Refusal(what, { code: "not_found" });
}
