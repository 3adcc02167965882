/*
 * Picks the application's own links out of arguments and queues them, also pushing them to the
 * main window if there is one. A pushed link stays queued until consume hands the queue over and
 * starts an empty one.
 */
import { subscriptions } from "../../bridge/methods";
import type { ShellWindow } from "../../platform/shell/shell";

export const linkScheme = "tolvo";

/** Links that opened the application, kept until a page takes them. */
export class DeepLinks {
  #queue: string[] = [];

  constructor(private readonly mainWindow: () => ShellWindow | undefined) {}

  queueDeepLinks(urls: string[]): void {
    if (urls.length === 0) return;
    this.#queue.push(...urls);
    this.mainWindow()?.push(subscriptions.onDeepLink, urls);
  }

  consume(): string[] {
    const urls = this.#queue;
    this.#queue = [];
    return urls;
  }
}

export function linksAmong(args: readonly string[]): string[] {
  return args.filter((arg) => arg.startsWith(`${linkScheme}://`));
}
