import type { PageMessages, ShellWindow } from "../platform/shell/shell";
import { explainFailure } from "./failures";

/** A handler for each method in a table of `bridge/methods.ts`; the page's arguments follow the caller. */
export type Handlers<Methods, Table> = {
  readonly [Name in keyof Table & keyof Methods]: Methods[Name] extends (
    ...args: infer Args
  ) => infer Result
    ? (caller: ShellWindow, ...args: Args) => Result | Awaited<Result>
    : never;
};

/** Answers every request of a table. Declare the handlers as `Handlers<Api, typeof table>`. */
export function answerRequests<Name extends string>(
  messages: Pick<PageMessages, "handle">,
  table: Readonly<Record<Name, string>>,
  handlers: Readonly<Record<Name, (caller: ShellWindow, ...args: never[]) => unknown>>,
): void {
  for (const name of Object.keys(table) as Name[]) {
    messages.handle(table[name], handlers[name] as (...args: unknown[]) => unknown);
  }
}

/** What fails reaches the page with what a user can do about it. */
export const explaining = (messages: PageMessages): PageMessages => ({
  on: messages.on,
  handle: (channel, handler) =>
    messages.handle(channel, async (...args) => {
      try {
        return await handler(...args);
      } catch (error) {
        throw explainFailure(error);
      }
    }),
});
