import type { z } from "zod";
import type { OwnTool } from "../../client/own-tools";
import type { Session } from "../../client/records";
import type { Place } from "../paths";
import type { Asked } from "../permissions";

/** What a running tool sees of its call. */
export interface ToolScope {
  readonly session: Session;
  /** Ends with the turn. */
  readonly signal: AbortSignal;
  /** Shows the progress of a running call. */
  update(change: { title?: string; metadata?: Record<string, unknown> }): void;
  /** Returns once the user, or the configuration, allows the action. */
  require(asked: Asked): Promise<void>;
  /**
   * Finds a file that the model names, in whatever way, and returns once the tool may get at it. Outside
   * the folders the user is asked: for each file to write, and once for what is read and then imported.
   * The tool acts on this place, not on the name.
   */
  locate(path: string, access: "read" | "write" | "import"): Promise<Place>;
  /**
   * For whoever may have written files, of whatever kind: a command that was allowed for good could run them.
   */
  endCommands(): void;
  /** The same for one file, of which open views are told. */
  wrote(place: Place, event: "add" | "change"): void;
}

interface ToolResult {
  readonly output: string;
  readonly title?: string;
  readonly metadata?: Record<string, unknown>;
  /** Files that the model gets as such, by their path. */
  readonly attachments?: string[];
}

export interface BuiltInTool {
  readonly name: OwnTool;
  /** For the model. */
  readonly description: string;
  readonly input: z.ZodType;
  /** Changes nothing that a neighbouring call could be waiting for. */
  readonly parallel: boolean;
  /** Asks for its permission by what it is about to do: a command, a file. All others are asked for by name. */
  readonly asksItself: boolean;
  run(input: unknown, scope: ToolScope): Promise<ToolResult>;
}

export function builtIn<Input extends z.ZodObject>(tool: {
  name: OwnTool;
  description: string;
  input: Input;
  parallel?: boolean;
  asksItself?: boolean;
  run(input: z.infer<Input>, scope: ToolScope): Promise<ToolResult>;
}): BuiltInTool {
  // With a name of another tool left out, `list` would answer for the wrong folder.
  const known = tool.input.strict();
  const names = Object.keys(tool.input.shape).map((name) => `\`${name}\``);
  return {
    ...tool,
    parallel: tool.parallel ?? false,
    asksItself: tool.asksItself ?? false,
    async run(input, scope) {
      const checked = known.safeParse(input);
      if (checked.success) return tool.run(checked.data as z.infer<Input>, scope);
      const [issue] = checked.error.issues;
      const fault = [issue?.path.join("."), issue?.message].filter(Boolean).join(" ");
      throw new Error(`Appel mal formé : ${fault}. \`${tool.name}\` prend ${names.join(", ")}.`);
    },
  };
}

/** Keeps an answer within what a model can use, and says so. */
export function shorten(text: string, advice: string, limit = 50_000): string {
  if (text.length <= limit) return text;
  return `${text.slice(0, limit)}\n\n[Coupé ici. ${advice}]`;
}
