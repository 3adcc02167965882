/** A call of the client library, its arguments still unchecked. */
export interface OperationRequest {
  readonly args: Record<string, unknown>;
  /** Folder of the request, under the text by which pages know it. */
  readonly directory?: string;
}

/** Gives the answer's body, or throws a `RequestError`. Nothing to say is `null`. */
export type Operation = (request: OperationRequest) => unknown;

/** An answer that goes on with the next call, from this cursor. */
export class Page<Body> {
  constructor(
    readonly body: Body,
    readonly next: string | undefined,
  ) {}
}
