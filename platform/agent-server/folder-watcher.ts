import { realpath } from "node:fs/promises";
import { relative } from "node:path";
import type { ServerEvent } from "./client/records";
import { followFolder, identityOf } from "./follow-folder";
import type { Log } from "./log";

const events = { create: "add", update: "change", delete: "unlink" } as const;

interface Watch {
  readonly identity: string;
  readonly end: Promise<() => Promise<void>>;
}

/** Tells pages what changes in the folders of open companies, whoever changes it. */
export class FolderWatcher {
  private readonly watched = new Map<string, Watch>();

  constructor(
    private readonly publish: (event: ServerEvent) => void,
    private readonly log: Log,
  ) {}

  watch(directory: string): void {
    const identity = identityOf(directory);
    const known = this.watched.get(directory);
    if (!identity || identity === known?.identity) return;
    // The library follows each name once: a watch beside the old one would be that of the deleted folder.
    const left = known?.end.then((end) => end());
    this.watched.set(directory, {
      identity,
      end: Promise.resolve(left).then(() => this.subscribe(directory)),
    });
  }

  /** To be called before a folder is deleted: afterwards no other is watched under its name. */
  async leave(directory: string): Promise<void> {
    const watching = this.watched.get(directory);
    this.watched.delete(directory);
    await (await watching?.end)?.();
  }

  async close(): Promise<void> {
    await Promise.all([...this.watched.values()].map(async ({ end }) => (await end)()));
  }

  private async subscribe(directory: string): Promise<() => Promise<void>> {
    try {
      // Changes are told by their real place.
      const folder = await realpath(directory);
      const end = await followFolder(folder, (path, type) => {
        const file = relative(folder, path).replaceAll("\\", "/");
        const payload = {
          type: "file.watcher.updated" as const,
          properties: { file, event: events[type] },
        };
        this.publish({ directory, payload });
      });
      return () => end().catch((error) => this.log.failure("folder watch not ended", error));
    } catch (error) {
      // Gone, or more files than the system watches: pages read again when they need to.
      this.log.failure("folder not watched", error);
      return async () => {};
    }
  }
}
