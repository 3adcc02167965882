/*
 * Maps the name of a tool to the component that draws its card. Light cards are imported directly,
 * those with diffs only when first rendered, so their place needs a boundary that can wait for
 * them.
 */
import { type Component, lazy } from "solid-js";
import { type CardTool, isCardTool } from "./names";
import type { ToolRendererProps } from "./props";
import { QuestionTool, SkillTool } from "./question-tool";
import { ShellTool } from "./shell-tool";
import { TaskTool } from "./task-tool";
import { WebFetchTool, WebSearchTool } from "./web-tools";

/** Diffs bring their whole renderer along, which hardly any conversation needs. */
const EditTool = lazy(async () => ({ default: (await import("./file-tools")).EditTool }));
/**
 * Shares its module with `EditTool`; a second import reuses the loaded one.
 */
const WriteTool = lazy(async () => ({ default: (await import("./file-tools")).WriteTool }));
const PatchTool = lazy(async () => ({ default: (await import("./patch-tool")).PatchTool }));

/**
 * The record type demands an entry for each `CardTool`, so a new name without a card doesn't
 * compile.
 */
const cards: Readonly<Record<CardTool, Component<ToolRendererProps>>> = {
  webfetch: WebFetchTool,
  websearch: WebSearchTool,
  task: TaskTool,
  bash: ShellTool,
  question: QuestionTool,
  skill: SkillTool,
  edit: EditTool,
  write: WriteTool,
  apply_patch: PatchTool,
};

/** The cards of the tools that have one. */
export const ToolRegistry = {
  render: (tool: string) => (isCardTool(tool) ? cards[tool] : undefined),
};
