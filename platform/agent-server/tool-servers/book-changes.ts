import type { ServerEvent } from "../client/records";
import { mutations, type ToolRecord } from "./answer";

const pause = 300;
/** These change a file that pages show, whether or not the books changed. */
const writers = new Set(["view_write", "report_generate"]);

/** Tells pages that the books or a view changed: they read again on each news. */
export class BookChanges {
  private timer: NodeJS.Timeout | undefined;
  private waiting: string | undefined;

  constructor(private readonly publish: (event: ServerEvent) => void) {}

  /** After a call that succeeded. */
  follow(directory: string, tool: string, record: ToolRecord): void {
    if (writers.has(tool)) this.tellWritten(directory, tool, record);
    else if (mutations(record).length > 0) this.tellChanged(tool);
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

  private tellChanged(tool: string): void {
    this.waiting = tool;
    if (this.timer) return;
    this.publish({ payload: { type: "db.changed", properties: { tool } } });
    this.waiting = undefined;
    this.timer = setTimeout(() => {
      this.timer = undefined;
      if (this.waiting) this.tellChanged(this.waiting);
    }, pause);
  }
}
