import { existsSync, watch } from "node:fs";
import type { PiecesDetectedEvent } from "../../../bridge/companies";
import { scopedLogger } from "../../logs/logger";
import { Queue } from "../queue";
import { type Digests, scanPiecesFolder } from "./scan";

const debounce = 300;
const log = scopedLogger("companies");

interface WatchedFolder {
  readonly siren: string;
  readonly folder: string;
}

interface Watch extends WatchedFolder {
  close(): Promise<void>;
}

/** Tells the pieces that arrive in the user's folder of one company at a time. */
export class PiecesWatcher {
  private current: Watch | undefined;
  private timer: NodeJS.Timeout | undefined;
  /** They outlast a watch: each visit to the start page begins one. */
  private readonly digests: Digests = new Map();
  private readonly changes = new Queue();
  /** A slow scan must not answer after a later one. */
  private readonly scans = new Queue();

  constructor(private readonly publish: (event: PiecesDetectedEvent) => void) {}

  /** Watches the folder, or nothing when there is none. */
  start(siren: string, folder: string | null): Promise<void> {
    return this.changes.run(async () => {
      await this.close();
      if (folder === null) return;
      if (!existsSync(folder)) throw new Error(`Dossier introuvable\u00a0: ${folder}`);
      // Before the first list, or it would miss what comes meanwhile.
      const close = await watchFolder(folder, () => this.onChange());
      this.current = { siren, folder, close };
      try {
        await this.rescan();
      } catch (error) {
        await this.close();
        throw error;
      }
    });
  }

  stop(): Promise<void> {
    return this.changes.run(() => this.close());
  }

  status(): WatchedFolder | null {
    return this.current ?? null;
  }

  rescan(): Promise<void> {
    return this.scans.run(async () => {
      const { current } = this;
      if (!current) return;
      const { siren, folder } = current;
      const files = await scanPiecesFolder(folder, this.digests);
      if (this.current === current) this.publish({ siren, folder, files });
    });
  }

  /** A copy of many files gives one scan, after its last notification. */
  private onChange(): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => {
      this.rescan().catch((error) => log.error("pieces scan failed", { error }));
    }, debounce);
  }

  private async close(): Promise<void> {
    const { current } = this;
    this.current = undefined;
    await current?.close();
    clearTimeout(this.timer);
  }
}

async function watchFolder(folder: string, onChange: () => void): Promise<() => Promise<void>> {
  try {
    const { subscribe } = await import("@parcel/watcher");
    const ignore = ["**/.git/**", "**/.DS_Store"];
    const subscription = await subscribe(folder, onChange, { ignore });
    // For a folder that is gone the system has ended it already, and complains.
    return () => subscription.unsubscribe().catch(() => undefined);
  } catch (error) {
    log.warn("pieces folder watched without its subfolders", { error });
    const watcher = watch(folder, onChange).on("error", () => undefined);
    return async () => watcher.close();
  }
}
