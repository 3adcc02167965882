import { onCleanup } from "solid-js";
import { usePlatform } from "../../foundation/platform/context";
import { announce } from "../../foundation/window-events";
import { createCompany, type NewCompany } from "./create-company";

/**
 * Makes a company. That stops the database of the one in use, which goes on when the user leaves before
 * the end, unless the window has turned to another one meanwhile.
 */
export function createMaking() {
  const platform = usePlatform();
  const registration: { registered?: string } = {};
  let former: string | null | undefined;
  let last: Promise<string> | undefined;
  let isDone = false;

  async function make(company: NewCompany): Promise<string> {
    if (former === undefined) former = await platform.getLastSessionSiren().catch(() => null);
    return createCompany(platform, company, registration);
  }

  async function goBack(made: Promise<string>) {
    await made.catch(() => {});
    if (former && platform.dbReady() === false) await platform.bootDatabase(former).catch(() => {});
    // What was made stays: it can be opened and finished.
    if (registration.registered) announce("companies-changed");
  }
  onCleanup(() => {
    if (last && !isDone) void goBack(last);
  });

  return {
    /** Gives the working folder. A further attempt goes on where the last one failed. */
    make(company: NewCompany): Promise<string> {
      last = make(company);
      return last;
    },
    /** The user goes on to the new company. */
    finish: () => {
      isDone = true;
    },
  };
}
