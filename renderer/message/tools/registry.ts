import type { Component } from "solid-js";
import { type CardTool, isCardTool } from "./names";
import type { ToolRendererProps } from "./props";
import { QuestionTool, SkillTool } from "./question-tool";
import { ShellTool } from "./shell-tool";
import { TaskTool } from "./task-tool";
import { WebFetchTool, WebSearchTool } from "./web-tools";

const cards: Partial<Record<CardTool, Component<ToolRendererProps>>> = {
  webfetch: WebFetchTool,
  websearch: WebSearchTool,
  task: TaskTool,
  bash: ShellTool,
  question: QuestionTool,
  skill: SkillTool,
};

/** The cards of the tools that have one. */
export const ToolRegistry = {
  render: (tool: string) => (isCardTool(tool) ? cards[tool] : undefined),
};
