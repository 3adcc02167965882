/*
 * Finds the icon, title and subtitle that tell a tool call in one line, and holds the small
 * readers of call fields that the cards share. `getToolInfo` chooses by the tool's name and takes
 * the details from input or metadata, neither of which is typed. `textIn` stands between them and
 * the words: a missing, empty or wrongly typed field becomes undefined, so the subtitle is left
 * out or a general title is used.
 */
import type { OwnTool } from "../../../platform/agent-server/client/own-tools";
import { capitalise, type Fields } from "../../foundation/values";
import type { Translate } from "../../i18n/template";
import type { IconName } from "../../kit/icons/icon";
import { getFilename } from "../../sync/requests/path-names";

interface ToolInfo {
  readonly icon: IconName;
  readonly title: string;
  readonly subtitle?: string | undefined;
}

/** A field that holds some text; anything else counts as missing. */
export function textIn(fields: Fields, name: string): string | undefined {
  const value = fields[name];
  return typeof value === "string" && value ? value : undefined;
}

/**
 * Passes a missing path on as undefined, so `getFilename` gets a real path only.
 */
const filenameIn = (input: Fields, name: string) => {
  const path = textIn(input, name);
  return path && getFilename(path);
};

const agentTitle = (t: Translate, type: string | undefined) =>
  type ? t("ui.tool.agent", { type }) : t("ui.tool.agent.default");

/**
 * A provider that is absent or unknown gets the general name, so the title works before metadata
 * arrives.
 */
export function webSearchProviderLabel(provider: unknown): string {
  if (provider === "parallel") return "Parallel Web Search";
  return provider === "exa" ? "Exa Web Search" : "Web Search";
}

/** "3 fichiers", or nothing for none. */
export function fileCount(t: Translate, count: number): string | undefined {
  // 1 takes the singular word and 2 or more the plural; 0 gives undefined, which leaves the
  // subtitle out.
  if (count === 0) return undefined;
  return `${count} ${count > 1 ? t("ui.common.file.other") : t("ui.common.file.one")}`;
}

/** Conversations of former versions hold calls of these. */
type FormerTool = "websearch" | "apply_patch" | "skill";

/** The words for a call, wherever it is told in one line. */
export function getToolInfo(
  t: Translate,
  tool: string,
  input: Fields = {},
  metadata: Fields = {},
): ToolInfo {
  const text = (name: string) => textIn(input, name);
  // The cast is for the compiler's check of the cases only. At run time any string can come in, so
  // the default branch is reached.
  const known = tool as OwnTool | FormerTool;
  switch (known) {
    case "read":
      return { icon: "glasses", title: t("ui.tool.read"), subtitle: filenameIn(input, "filePath") };
    case "list":
      return { icon: "bullet-list", title: t("ui.tool.list"), subtitle: filenameIn(input, "path") };
    case "glob":
      return { icon: "magnifying-glass-menu", title: t("ui.tool.glob"), subtitle: text("pattern") };
    case "grep":
      return { icon: "magnifying-glass-menu", title: t("ui.tool.grep"), subtitle: text("pattern") };
    case "webfetch":
      return { icon: "window-cursor", title: t("ui.tool.webfetch"), subtitle: text("url") };
    case "websearch":
      return {
        icon: "window-cursor",
        title: webSearchProviderLabel(metadata.provider),
        subtitle: text("query"),
      };
    case "task":
      // A missing type becomes an empty string here, which `agentTitle` turns into the default
      // title.
      return {
        icon: "task",
        title: agentTitle(t, capitalise(text("subagent_type") ?? "")),
        subtitle: text("description"),
      };
    case "bash":
      return { icon: "console", title: t("ui.tool.shell"), subtitle: text("description") };
    case "edit":
      return {
        icon: "code-lines",
        title: t("ui.messagePart.title.edit"),
        subtitle: filenameIn(input, "filePath"),
      };
    case "write":
      return {
        icon: "code-lines",
        title: t("ui.messagePart.title.write"),
        subtitle: filenameIn(input, "filePath"),
      };
    case "apply_patch": {
      // Counts the entries of the input without looking into them; an input without such a list
      // gives no subtitle.
      const files = Array.isArray(input.files) ? input.files.length : 0;
      return { icon: "code-lines", title: t("ui.tool.patch"), subtitle: fileCount(t, files) };
    }
    case "todowrite":
      return { icon: "checklist", title: t("ui.tool.todos") };
    case "question":
      return { icon: "bubble-5", title: t("ui.tool.questions") };
    case "skill":
      // The skill's name is the title itself, so there is nothing left for a subtitle.
      return { icon: "brain", title: text("name") ?? t("ui.tool.skill") };
    default:
      // Tools of servers have no words here; an own one that lacks them doesn't compile.
      known satisfies never;
      // The raw name is shown, as it is the one thing known about such a tool.
      return { icon: "mcp", title: tool };
  }
}
