import { isRecord, readJson } from "../../unknown";
import { type EventStreamOptions, openEventStream, type ServerAccess } from "./event-stream";
import { type AnswerOf, type ArgsOf, type OperationName, operations } from "./operations";
import type { ServerEvent } from "./records";

export type { AnswerOf, ArgsOf } from "./operations";
export type * from "./records";
export { totalsOf } from "./totals";

interface ClientOptions<Throws extends boolean = boolean> extends ServerAccess {
  throwOnError?: Throws;
  /** Working folder of every call that names no other. */
  directory?: string;
}

/** The decoded body of an error answer. */
interface ErrorBody {
  name: string;
  data: { message: string; [detail: string]: unknown };
}

type Result<Answer, Throws extends boolean> =
  | { data: Answer; error: undefined; response: Response }
  | (Throws extends true ? never : { data: undefined; error: ErrorBody; response: Response });

type Call<Name extends OperationName, Throws extends boolean> = (
  ...args: Partial<ArgsOf<Name>> extends ArgsOf<Name>
    ? [args?: ArgsOf<Name> & { directory?: string }, options?: { signal?: AbortSignal }]
    : [args: ArgsOf<Name> & { directory?: string }, options?: { signal?: AbortSignal }]
) => Promise<Result<AnswerOf<Name>, Throws>>;

type Segment<Name, Prefix extends string> = Name extends `${Prefix}${infer Rest}`
  ? Rest extends `${infer Head}.${string}`
    ? Head
    : Rest
  : never;

type Group<Prefix extends string, Throws extends boolean> = {
  readonly [Key in Segment<OperationName, Prefix>]: `${Prefix}${Key}` extends OperationName
    ? Call<`${Prefix}${Key}`, Throws>
    : Group<`${Prefix}${Key}.`, Throws>;
};

/** Operations by the parts of their name: `client.session.list({ directory })`. */
export type FerrolinClient<Throws extends boolean = boolean> = Group<"", Throws> & {
  readonly global: {
    event(options?: EventStreamOptions): Promise<{ stream: AsyncIterable<ServerEvent> }>;
  };
};

export function createFerrolinClient<Throws extends boolean = false>(
  options: ClientOptions<Throws>,
): FerrolinClient<Throws> {
  const client = {
    global: { event: (events?: EventStreamOptions) => openEventStream(options, events) },
  };
  for (const name of Object.keys(operations)) place(client, name.split("."), caller(options, name));
  return client as FerrolinClient<Throws>;
}

/** An answer that says no, for callers that asked for rejections. */
class FerrolinError extends Error {
  readonly data: unknown;

  constructor(body: unknown, status: number) {
    const { name, data } = isRecord(body) ? body : {};
    const message = isRecord(data) && typeof data.message === "string" ? data.message : undefined;
    super(message ?? `Le serveur a répondu ${status}.`, { cause: { status, body } });
    if (typeof name === "string") this.name = name;
    this.data = data;
  }
}

/** The folder as it is, or encoded as a whole when it holds what no header can carry. */
export function directoryHeader(directory: string): string {
  return /[^\u0020-\u00ff]/.test(directory) ? encodeURIComponent(directory) : directory;
}

function caller(options: ClientOptions, name: string) {
  return async (args: Record<string, unknown> = {}, call: { signal?: AbortSignal } = {}) => {
    const { directory = options.directory, ...body } = args;
    const signals = [options.signal, call.signal].filter((signal) => signal !== undefined);
    const health = name === "global.health";
    const headers = new Headers(options.headers);
    if (typeof directory === "string") {
      headers.set("x-ferrolin-directory", directoryHeader(directory));
    }
    if (!health) headers.set("Content-Type", "application/json");
    const response = await (options.fetch ?? fetch)(
      new URL(health ? "/global/health" : `/api/${name}`, options.baseUrl),
      {
        headers,
        ...(signals.length > 0 && { signal: AbortSignal.any(signals) }),
        ...(!health && { method: "POST", body: JSON.stringify(body) }),
      },
    );
    const text = await response.text();
    const json = readJson(text);
    // A body that is no JSON came from something else on the way, such as a proxy.
    const answer = json === undefined ? text : json;
    if (response.ok) return { data: answer, error: undefined, response };
    if (options.throwOnError) throw new FerrolinError(answer, response.status);
    return { data: undefined, error: answer, response };
  };
}

function place(group: Record<string, unknown>, [head = "", ...rest]: string[], call: unknown) {
  if (rest.length === 0) {
    group[head] = call;
    return;
  }
  const inner = isRecord(group[head]) ? group[head] : {};
  group[head] = inner;
  place(inner, rest, call);
}
