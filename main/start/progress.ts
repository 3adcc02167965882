import { composedChannels } from "../../bridge/methods";
import type { InitStep, LocalServerCredentials } from "../../bridge/shell";
import type { ShellWindow } from "../../platform/shell/shell";
import { log } from "../logs/logger";

/** Where the start stands; pages wait here for the local agent server. */
export class StartProgress {
  readonly #waiting = new Set<ShellWindow>();
  readonly #credentials: Promise<LocalServerCredentials>;
  #step: InitStep = { phase: "server_waiting" };

  constructor(credentials: Promise<LocalServerCredentials>) {
    this.#credentials = credentials;
    // A start that failed is told to every page that asks, and there may be none.
    credentials.catch(() => {});
  }

  setInitStep(step: InitStep): void {
    this.#step = step;
    log.info("init step", { step });
    for (const page of this.#waiting) page.push(composedChannels.initStep, step);
  }

  async awaitInitialization(page: ShellWindow): Promise<LocalServerCredentials> {
    page.push(composedChannels.initStep, this.#step);
    this.#waiting.add(page);
    log.info("awaiting server ready");
    try {
      const credentials = await this.#credentials;
      log.info("server ready", { url: credentials.url });
      return credentials;
    } finally {
      this.#waiting.delete(page);
    }
  }
}
