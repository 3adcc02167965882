import { subscriptions } from "../../bridge/methods";
import type { ShellWindow } from "../../platform/shell/shell";

/** A start that takes longer than this shows what it is doing. */
const patience = 1_000;
const shortestShow = 1_000;
/** A page that stays silent must not keep the application closed. */
const completionLimit = 10_000;

/** Opens the loading window when a first start lasts; the window stays until it is closed. */
export async function showLongStart(
  ended: Promise<void>,
  open: () => Promise<ShellWindow>,
): Promise<ShellWindow | undefined> {
  const quick = await Promise.race([ended.then(() => true), after(patience).then(() => false)]);
  if (quick) return undefined;
  const window = await open();
  await after(shortestShow);
  return window;
}

/** Tells the loading page that the start is over, and lets it show that. */
export async function completeLoading(window: ShellWindow, complete: Promise<void>): Promise<void> {
  // Its own steps end with the agent server's answer, and a failed start reports no progress.
  window.push(subscriptions.onSqliteMigrationProgress, { type: "Done" });
  const closed = new Promise<void>((resolve) => {
    window.on("closed", resolve);
  });
  if (!window.closed) await Promise.race([complete, closed, after(completionLimit)]);
}

function after(milliseconds: number): Promise<void> {
  return new Promise((resolve) => {
    setTimeout(resolve, milliseconds);
  });
}
