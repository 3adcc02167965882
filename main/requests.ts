import type { PageMessages, ShellWindow } from "../platform/shell/shell";

type Handler<Method> = Method extends (...args: infer Args) => infer Result
  ? (caller: ShellWindow, ...args: Args) => Result | Awaited<Result>
  : never;

/** A handler for each method of a table in `bridge/methods.ts`; the page's arguments follow the caller. */
export type Handlers<Methods, Table> = {
  readonly [Name in keyof Table & keyof Methods]: Handler<Methods[Name]>;
};

/**
 * Answers a family of bridge requests. A table names channels that pages call with the types of
 * `bridge/api.ts`, so a missing or ill-typed handler doesn't compile.
 */
export function answerRequests<Methods>() {
  return <Table extends { readonly [Name in keyof Methods]?: string }>(
    messages: PageMessages,
    table: Table,
    handlers: Handlers<Methods, Table>,
  ): void => {
    for (const [name, channel] of Object.entries(table)) {
      const handler = handlers[name as keyof typeof handlers] as (...args: unknown[]) => unknown;
      messages.handle(channel as string, handler);
    }
  };
}
