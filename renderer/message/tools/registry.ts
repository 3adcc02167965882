import { type Component, lazy } from "solid-js";
import { type CardTool, isCardTool } from "./names";
import type { ToolRendererProps } from "./props";
import { QuestionTool, SkillTool } from "./question-tool";
import { ShellTool } from "./shell-tool";
import { TaskTool } from "./task-tool";
import { WebFetchTool, WebSearchTool } from "./web-tools";

/** Diffs bring their whole renderer along, which hardly any conversation needs. */
const fileTool = (name: "EditTool" | "WriteTool" | "PatchTool") =>
  lazy(async () => ({ default: (await import("./file-tools"))[name] }));

const cards: Readonly<Record<CardTool, Component<ToolRendererProps>>> = {
  webfetch: WebFetchTool,
  websearch: WebSearchTool,
  task: TaskTool,
  bash: ShellTool,
  question: QuestionTool,
  skill: SkillTool,
  edit: fileTool("EditTool"),
  write: fileTool("WriteTool"),
  apply_patch: fileTool("PatchTool"),
};

/** The cards of the tools that have one. */
export const ToolRegistry = {
  render: (tool: string) => (isCardTool(tool) ? cards[tool] : undefined),
};
