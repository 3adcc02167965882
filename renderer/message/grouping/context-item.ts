/*
 * Turns calls that read, search or list into the words of a grouped run: counts for its head, and
 * a title, subtitle and bounds for each call.
 */
import type { ToolPart } from "../../../platform/agent-server/client";
import type { Translate } from "../../i18n/template";
import { getFilename } from "../../sync/requests/path-names";
import { getRelativeDirectory } from "../tools/paths";
import { getToolInfo, textIn } from "../tools/tool-info";

interface ContextItem {
  readonly title: string;
  readonly subtitle: string;
  readonly args: readonly string[];
}

/** How many reads, searches and listings a run holds. */
export function contextToolSummary(parts: readonly ToolPart[]) {
  // Parts of `read`, `grep`, `glob` and `list` give read 1, search 2, list 1; other tools are
  // counted nowhere.
  const count = (...tools: string[]) => parts.filter(({ tool }) => tools.includes(tool)).length;
  return { read: count("read"), search: count("glob", "grep"), list: count("list") };
}

/** One read in a line: what it looked at, and within which bounds. */
export function contextToolTrigger(part: ToolPart, t: Translate, directory: string): ContextItem {
  const { input } = part.state;
  // Only undefined is left out, so an `offset` of 0 still gives `offset=0`.
  const bounds = (...names: string[]) =>
    names.filter((name) => input[name] !== undefined).map((name) => `${name}=${input[name]}`);
  const { title } = getToolInfo(t, part.tool, input);
  if (part.tool === "read") {
    const subtitle = getFilename(textIn(input, "filePath") ?? "");
    return { title, subtitle, args: bounds("offset", "limit") };
  }
  // A path that is missing or no string counts as the root.
  const path = typeof input.path === "string" ? input.path : "/";
  const args = part.tool === "list" ? [] : bounds("pattern", "include");
  return { title, subtitle: getRelativeDirectory(path, directory), args };
}
