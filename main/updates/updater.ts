/*
 * Looks for a release through a feed, downloads it at once, and keeps it in memory until somebody
 * wants it installed. Checks from several callers share one run, and after a successful download
 * later checks are answered from memory. A failure of the feed during a check becomes part of the
 * answer instead of an exception. Prompting builds on the same check and adds the dialogs, and
 * installing does nothing until a download has completed.
 */
import type { UpdateCheckResult } from "../../bridge/shell";
import type { SystemDialogs } from "../../platform/shell/shell";
import { log } from "../logs/logger";

export interface Release {
  readonly version: string;
  readonly date?: string;
  /**
   * Name and notes may have any shape; `trimmed` and `joinedNotes` turn them into text or
   * undefined.
   */
  readonly name?: unknown;
  readonly notes?: unknown;
  readonly files: readonly string[];
}

/** The release storage and installer of a packaged build; unpackaged builds have none. */
export interface ReleaseFeed {
  /** Null when there is no newer release. */
  latest(): Promise<Release | null>;
  /**
   * Must settle only when the release is ready to install: the updater remembers it right
   * afterwards.
   */
  download(release: Release): Promise<void>;
  /** Quits, and starts the release. */
  install(release: Release): Promise<void>;
}

export interface Updater {
  readonly enabled: boolean;
  /**
   * A failing feed doesn't reject this; the answer then has `failed` set and no update.
   */
  checkForUpdate(): Promise<UpdateCheckResult>;
  /**
   * `alertOnFail` also covers the news that there is nothing new. The question about a restart is
   * asked either way.
   */
  promptForUpdate(alertOnFail: boolean): Promise<void>;
  installDownloadedUpdate(): Promise<void>;
}

interface UpdaterOptions {
  readonly feed: ReleaseFeed | undefined;
  readonly currentVersion: string;
  readonly dialogs: Pick<SystemDialogs, "message">;
}

/**
 * These values go into the log lines and choose nothing here.
 */
const rules = { channel: "latest", allowPrerelease: false, allowDowngrade: false };

export function createUpdater({ feed, currentVersion, dialogs }: UpdaterOptions): Updater {
  // Set after a completed download and not cleared again, so this run stays with the first release
  // it has downloaded.
  let downloaded: { release: Release; found: UpdateCheckResult } | undefined;
  let checking: Promise<UpdateCheckResult> | undefined;
  if (feed) log.info("auto updater configured", { ...rules, currentVersion });

  const look = async (from: ReleaseFeed): Promise<UpdateCheckResult> => {
    log.info("checking for updates", { currentVersion, ...rules });
    const release = await from.latest();
    log.info("update metadata fetched", {
      releaseVersion: release?.version ?? null,
      releaseDate: release?.date ?? null,
      releaseName: release?.name ?? null,
      releaseNotes: Boolean(release?.notes),
      files: release?.files ?? [],
    });
    if (!release?.version) {
      log.info("no update available", { reason: "provider returned no newer version" });
      return { updateAvailable: false };
    }
    const { version } = release;
    // Tests for equality, not order: whether a version is newer is for the feed to decide.
    if (version === currentVersion) {
      log.info("no update available", { reason: "release matches current version", version });
      return { updateAvailable: false };
    }
    const releaseName = trimmed(release.name);
    const releaseNotes = joinedNotes(release.notes);
    log.info("update available", {
      version,
      releaseName: releaseName ?? null,
      releaseNotes: releaseNotes !== undefined,
    });
    // Awaited before the answer is made, so `updateAvailable: true` means that the release can be
    // installed. If it rejects, `downloaded` stays unset and a later check starts over.
    await from.download(release);
    log.info("update download completed", { version });
    const found = {
      updateAvailable: true,
      version,
      ...(releaseName && { releaseName }),
      ...(releaseNotes && { releaseNotes }),
    };
    downloaded = { release, found };
    return found;
  };

  const checkForUpdate = async (): Promise<UpdateCheckResult> => {
    if (!feed) return { updateAvailable: false };
    if (downloaded) {
      log.info("returning cached downloaded update", { version: downloaded.release.version });
      return downloaded.found;
    }
    // Every window asks by itself, and two downloads of one release would spoil each other.
    checking ??= look(feed)
      .catch((error: unknown): UpdateCheckResult => {
        // Caught inside the shared promise, so all who wait for this check get the same failed
        // answer.
        log.error("update check failed", { error });
        return { updateAvailable: false, failed: true };
      })
      .finally(() => {
        // Lets the next check ask the feed again after a failure or when nothing was new. After a
        // download, `downloaded` answers first.
        checking = undefined;
      });
    return checking;
  };

  const installDownloadedUpdate = async () => {
    if (!feed || !downloaded) {
      log.info("install update skipped", { reason: "no downloaded update ready" });
      return;
    }
    log.info("installing downloaded update", { version: downloaded.release.version });
    // Unlike a failed check, a failed install rejects to the caller.
    await feed.install(downloaded.release);
  };

  return {
    enabled: feed !== undefined,
    checkForUpdate,
    installDownloadedUpdate,
    async promptForUpdate(alertOnFail) {
      if (!feed) return;
      log.info("checkForUpdates invoked", { alertOnFail });
      const found = await checkForUpdate();
      if (!found.updateAvailable) {
        log.info("no update decision", {
          reason: found.failed ? "update check failed" : "already up to date",
        });
        const message = found.failed ? "Update check failed." : "You're up to date.";
        if (alertOnFail) await dialogs.message({ message, buttons: ["OK"] });
        return;
      }
      // Name `Hiver` and notes `A` become two paragraphs. With neither, the text is empty and the
      // dialog gets no `detail`.
      const detail = [found.releaseName, found.releaseNotes].filter(Boolean).join("\n\n");
      const answer = await dialogs.message({
        message: `Update ${found.version ?? ""} downloaded. Restart now?`,
        ...(detail && { detail }),
        buttons: ["Restart", "Later"],
      });
      // The index of Restart in `buttons`; their order matters. Any other answer keeps the
      // download for a later install.
      const restartNow = answer === 0;
      log.info("update prompt response", { version: found.version ?? null, restartNow });
      if (restartNow) await installDownloadedUpdate();
    },
  };
}

/**
 * Blank text and values that aren't strings both become undefined, so callers have one case for
 * "nothing there".
 */
function trimmed(value: unknown): string | undefined {
  return (typeof value === "string" && value.trim()) || undefined;
}

/**
 * Takes one text or a list of entries. `[{ note: "A" }, null, { note: " " }]` gives `A`: the null
 * and the blank entry both drop out, and a list without any text gives undefined.
 */
function joinedNotes(notes: unknown): string | undefined {
  if (!Array.isArray(notes)) return trimmed(notes);
  const texts = notes.map((entry: { note?: unknown } | null) => trimmed(entry?.note));
  return texts.filter(Boolean).join("\n\n") || undefined;
}
