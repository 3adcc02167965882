import type { Progress } from "@modelcontextprotocol/sdk/types.js";
import type { ServerEvent } from "../client/records";
import { mutations, type ToolRecord } from "./answer";

const pause = 300;

interface News {
  readonly tool: string;
  /** What the callers call their changes; some give no name. */
  readonly changes: readonly (string | undefined)[];
}

/** These write a text of their caller's into a file, whether or not the books changed. */
export const writers: ReadonlySet<string> = new Set(["view_write", "report_generate"]);

/** Tells pages that the books or a view changed: they read again on each news. */
export class BookChanges {
  private timer: NodeJS.Timeout | undefined;
  private waiting: News | undefined;

  constructor(private readonly publish: (event: ServerEvent) => void) {}

  /** After a call that succeeded. */
  follow(directory: string, tool: string, record: ToolRecord, change?: string): void {
    if (writers.has(tool)) this.tellWritten(directory, tool, record);
    else if (mutations(record).length > 0) this.tellChanged(tool, change);
  }

  private tellWritten(directory: string, tool: string, record: ToolRecord): void {
    const file = record.relative_path ?? record.path;
    const path = typeof file === "string" ? file.replaceAll("\\", "/") : undefined;
    this.publish({
      payload: { type: "db.changed", properties: { tool, ...(path !== undefined && { path }) } },
    });
    if (path === undefined) return;
    // "add" lists the folder again besides loading an open view.
    const properties = { file: path, event: "add" } as const;
    this.publish({ directory, payload: { type: "file.watcher.updated", properties } });
  }

  tellChanged(tool: string, change?: string): void {
    this.waiting = { tool, changes: [...(this.waiting?.changes ?? []), change] };
    if (!this.timer) this.tellWaiting();
  }

  /** Gives what is called as a change gets on, and what is to be called once it has ended. */
  followProgress(tool: string) {
    let isTold = false;
    const tell = (progress: { readonly done?: number; readonly of?: number }) =>
      this.publish({ payload: { type: "db.progress", properties: { tool, ...progress } } });
    return {
      tell({ progress: done, total: of = 0 }: Progress) {
        isTold = true;
        tell({ done, of });
      },
      end: () => isTold && tell({}),
    };
  }

  private tellWaiting(): void {
    if (!this.waiting) return;
    const { tool, changes } = this.waiting;
    this.waiting = undefined;
    // A page that made them all knows of them; one without a name is news for everybody.
    const named = changes.filter((change) => change !== undefined);
    const properties = { tool, ...(named.length === changes.length && { changes: named }) };
    this.publish({ payload: { type: "db.changed", properties } });
    this.timer = setTimeout(() => {
      this.timer = undefined;
      this.tellWaiting();
    }, pause);
  }
}
