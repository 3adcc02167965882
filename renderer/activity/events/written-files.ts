import { isRecord, recordOf } from "../../foundation/values";
import { getFilename } from "../../sync/requests/path-names";
import type { ActivityEvent } from "../records";
import type { ToldCall } from "./collect";
import type { ActivityTypology } from "./typologies";

/** Tools that leave the books alone and write a file for the user. */
const writers: readonly (readonly [tool: string, typology: ActivityTypology])[] = [
  ["report_generate", "reports"],
  ["report_export_pdf", "reports"],
  ["view_write", "reports"],
  ["fec_action", "exports"],
];

function pathOf({ input, output }: ToldCall): string | undefined {
  const asked = recordOf(input.params).output_path;
  if (asked) return String(asked);
  try {
    const answer: unknown = JSON.parse(output);
    const path = isRecord(answer) && (answer.relative_path ?? answer.path);
    return path ? String(path) : undefined;
  } catch {
    // Of messages that aren't loaded the answers aren't either.
    return undefined;
  }
}

/** The reports, views and exports of a session, each file once. */
export function writtenFiles(calls: readonly ToldCall[]): ActivityEvent[] {
  const events = calls.flatMap((call): ActivityEvent[] => {
    const { tool, presentation } = call;
    // Its server stands before a tool's name.
    const [, typology] = writers.find(([name]) => tool.endsWith(name)) ?? [];
    if (!typology || presentation?._correlation_id) return [];
    const path = pathOf(call);
    if (!path) return [];
    const title = getFilename(path).replace(/\.mdx$/, "");
    const told = { key: `file:${path}`, target: `file://${path}`, title, typology };
    const nothing = { reasons: [], facts: [], effects: [], changes: [] };
    return [{ ...told, ...nothing, done: presentation?.label ?? title, isBlocked: false }];
  });
  return [...new Map(events.map((event) => [event.key, event])).values()];
}
