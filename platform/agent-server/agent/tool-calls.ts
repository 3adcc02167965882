/*
 * Runs the open tool calls of an answer in groups and writes every change of state back into it.
 * run forms the groups and shares them out among lanes; runOne takes a call from running to
 * completed or error. The abort signal keeps further calls from starting, and the last call is
 * remembered across runs to notice repetition.
 */
import type { ToolPart } from "../client/records";
import type { Answer } from "./answer";
import { type RunnableTool, toolFailure } from "./toolbox";
import type { ToolScope } from "./tools/tool";

/** So many neighbouring calls, sub-agents among them, run at the same time. */
const sideBySide = 4;

/** Carries out what the model calls for in one turn, and records it in the answer. */
export class ToolCalls {
  /**
   * No call serializes to an empty text, so the first one counts as new.
   */
  private lastCall = { text: "", times: 0 };

  constructor(
    private readonly scope: (update: ToolScope["update"]) => ToolScope,
    private readonly signal: AbortSignal,
  ) {}

  /** In the model's order; neighbours that change nothing run side by side. */
  async run(answer: Answer, tools: readonly RunnableTool[]): Promise<void> {
    const find = (part: ToolPart) => tools.find(({ name }) => name === part.tool);
    const waiting = answer.open;
    while (waiting.length > 0 && !this.signal.aborted) {
      // For read, read, write, read with parallel reads, the groups are two reads, the write
      // alone, then the last read. The minimum of 1 lets a call that is not parallel through by
      // itself. An unknown tool counts as not parallel.
      const others = waiting.findIndex((part) => !find(part)?.parallel);
      const group = waiting.splice(0, others < 0 ? waiting.length : Math.max(others, 1));
      // One that waits for the user holds up no other.
      const lane = async () => {
        // The lanes draw from the same group, so one that is done takes the next call while
        // another still waits.
        for (let part = group.shift(); part && !this.signal.aborted; part = group.shift()) {
          await this.runOne(answer, part, find(part));
        }
      };
      await Promise.all(Array.from({ length: sideBySide }, lane));
    }
  }

  /**
   * A tool's failure is recorded and not thrown, so the other lanes carry on.
   */
  async runOne(
    answer: Answer,
    { toolCallId, tool: name, state: { input } }: ToolPart,
    tool: RunnableTool | undefined,
  ): Promise<void> {
    const start = Date.now();
    let shown: { title?: string; metadata?: Record<string, unknown> } = {};
    // Changes add up: a title told earlier stays when a later update brings metadata alone.
    const update: ToolScope["update"] = (change) => {
      shown = { ...shown, ...change };
      answer.call(toolCallId, name, { status: "running", input, ...shown, time: { start } });
    };
    const fail = (error: string, output = error) => {
      const time = { start, end: Date.now() };
      const { metadata } = shown;
      answer.call(toolCallId, name, {
        status: "error",
        input,
        error,
        ...(output !== error && { output }),
        ...(metadata && { metadata }),
        time,
      });
    };
    update({});
    try {
      if (!tool) throw new Error("Cet outil n’existe pas.");
      const scope = this.scope(update);
      // Asked once per call, because asking also counts. A refusal that throws ends in the catch
      // below, and the tool doesn't run.
      if (this.isLoop(name, input)) {
        await scope.require({ permission: "doom_loop", patterns: [name] });
      }
      const outcome = await tool.run(input, scope);
      const metadata = { ...shown.metadata, ...outcome.metadata };
      if (outcome.state === "error") {
        // fail takes its metadata from shown, so the merged one has to be put there first.
        shown = { metadata };
        fail(outcome.error, outcome.output);
        return;
      }
      const title = outcome.title ?? shown.title;
      answer.call(toolCallId, name, {
        status: "completed",
        input,
        output: outcome.output,
        ...(title && { title }),
        metadata,
        time: { start, end: Date.now() },
      });
    } catch (error) {
      // After a stop, whatever error the tool threw is merely its consequence.
      fail(this.signal.aborted ? "Arrêté." : toolFailure(error));
    }
  }

  /** The same call three times running leads nowhere: the user decides. */
  private isLoop(name: string, input: Record<string, unknown>): boolean {
    // Name and input must be the same down to the order of keys. Any other call in between sets
    // the count back to 1; the third in a row gives 3 and asks, and so does a fourth.
    const text = JSON.stringify([name, input]);
    this.lastCall = { text, times: text === this.lastCall.text ? this.lastCall.times + 1 : 1 };
    return this.lastCall.times > 2;
  }
}
