import type {
  Project,
  ServerWideEvents,
  ServerWidePayload,
} from "../../../platform/agent-server/client";
import { searchById, withRecord } from "../records/sorted";

/** Who wants to know what happened to the books. */
export interface ServerNews {
  readonly onDbChanged?: (change: ServerWideEvents["db.changed"]) => void;
  readonly onProgress?: (progress: ServerWideEvents["db.progress"]) => void;
  readonly onAnalyticsChanged?: (change: { action: "created"; path: string; tool: string }) => void;
  /** For a while nothing was heard: anything may have happened. */
  readonly onNewsMissed?: () => void;
}

interface GlobalEventTarget extends ServerNews {
  readonly project: readonly Project[];
  readonly setGlobalProject: (projects: Project[]) => void;
  /** Loads the server-wide store again. */
  readonly refresh: () => void;
}

/** Tools that write a view or a report file. */
const analyticsTools = ["view_write", "report_generate"];

export function applyGlobalEvent(event: ServerWidePayload, target: GlobalEventTarget): void {
  switch (event.type) {
    case "db.changed": {
      const { tool, path } = event.properties;
      target.onDbChanged?.(event.properties);
      if (analyticsTools.includes(tool)) {
        target.onAnalyticsChanged?.({ action: "created", path: path ?? "", tool });
      }
      return;
    }
    case "db.progress":
      target.onProgress?.(event.properties);
      return;
    case "global.disposed":
    case "server.connected":
      target.refresh();
      return;
    case "project.updated": {
      const { found, index } = searchById(target.project, event.properties.id);
      const known = found ? target.project[index] : undefined;
      target.setGlobalProject(withRecord(target.project, { ...known, ...event.properties }));
      return;
    }
  }
}
