/** A call of the client library, its arguments still unchecked. */
export interface OperationRequest {
  readonly args: Record<string, unknown>;
  /** Folder of the request, exactly as received. */
  readonly directory?: string;
}

/** Gives the answer's body, or throws a `RequestError`. Nothing to say is `null`. */
export type Operation = (request: OperationRequest) => unknown;
