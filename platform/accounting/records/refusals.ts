/** A field that a tool didn't take: where it stands in what was sent, and why. */
export interface ValidationError {
  readonly loc: readonly (string | number)[];
  readonly msg: string;
}

/** What a tool answers instead of doing its work. */
export interface ToolRefusal {
  readonly status: "ERROR";
  /** For people, unless a message stands beside it. */
  readonly error: string;
  readonly message?: string;
  /** Of incomplete books the plan names every point. */
  readonly code?: "not_found" | "bad_request" | "incomplete_books";
  readonly validation_errors?: readonly ValidationError[];
  readonly suggested_alternative?: string;
  /** Surely nothing was carried out: the same call may be sent again. */
  readonly retryable?: true;
}
