import type { Shell } from "../../platform/shell/shell";
import type { Application } from "../application";
import { releaseFeed } from "../build-settings";
import { log } from "../logs/logger";
import { acceptVersion, failedTry, ownInstallation, tryNext } from "./installation";
import type { ReleaseFeed } from "./updater";

/** Where this application finds newer releases of itself; none where it can't put them. */
export async function openFeed(
  { shell, channel }: Application,
  restart: () => Promise<void>,
): Promise<ReleaseFeed | undefined> {
  const { app } = shell;
  const { address, publicKey } = releaseFeed;
  const installation = ownInstallation();
  if (!app.packaged || channel === "dev" || !address || !publicKey || !installation)
    return undefined;
  const { createReleaseFeed } = await import("./release-feed");
  return createReleaseFeed({
    address,
    publicKey,
    channel,
    installation,
    currentVersion: app.version,
    restart,
  });
}

/** Time that a first page has on a slow machine, and after an error in it. */
const PAGE_LIMIT = 90_000;
const ERROR_LIMIT = 20_000;

/** Whether the window of this version works. Only a first try is held to a time. */
export class WindowSigns {
  readonly works: Promise<boolean>;
  #tell: (works: boolean) => void = () => {};
  readonly #isTry = Boolean(process.env.TOLVO_TRIED);
  #failed = process.env.TOLVO_RETURNED ? failedTry() : undefined;

  constructor() {
    this.works = new Promise((resolve) => {
      this.#tell = resolve;
    });
  }

  /** The page can offer the next version from now on. Answers the one that gave way to this one, once. */
  shown(): string | null {
    this.#tell(true);
    const failed = this.#failed ?? null;
    this.#failed = undefined;
    return failed;
  }

  /** Some errors do no harm: a page that lives shows itself soon after. */
  erred(): void {
    this.expect(ERROR_LIMIT);
  }

  /** The page itself says that it can't go on. */
  failed(): void {
    this.expect(0);
  }

  expect(limit = PAGE_LIMIT): void {
    if (this.#isTry) setTimeout(this.#tell, limit, false).unref();
  }
}

/**
 * A version works once its window does: whatever else it lacks, a mended one can then take its place. One that
 * has its first try ends otherwise.
 */
export async function settleVersion(
  { app }: Shell,
  started: Promise<{ readonly credentials: Promise<unknown> }>,
  signs: WindowSigns,
): Promise<void> {
  const works = await started
    .then(({ credentials }) => credentials)
    .then(
      () => {
        signs.expect();
        return signs.works;
      },
      () => false,
    );
  if (!works) {
    if (!process.env.TOLVO_TRIED) return;
    log.error("the version doesn't work, and gives way to the one before it");
    return app.quit(1);
  }
  const installation = ownInstallation();
  if (!app.packaged || !installation) return;
  await acceptVersion(installation, app.version).catch((error: unknown) => {
    log.error("the version could not be accepted", { error });
  });
}

/** A start that only showed the running window was no try. */
export async function keepTry(version: string): Promise<void> {
  const installation = ownInstallation();
  if (process.env.TOLVO_TRIED && installation) await tryNext(installation, version);
}
