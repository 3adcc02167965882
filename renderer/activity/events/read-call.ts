import type { TableMutations } from "../../../platform/accounting/records/changes";
import type { ToolPresentation } from "../../../platform/accounting/records/presentation";
import type { Fields } from "../../foundation/values";
import type { Text } from "./text";

/** What is read of a call of the agent. */
export interface ReadCall {
  readonly tool: string;
  readonly status: "running" | "completed";
  readonly input: Fields;
  readonly output: string;
  /** In milliseconds; 0 when unknown. */
  readonly at: number;
  readonly presentation: ToolPresentation | undefined;
  readonly mutations: readonly TableMutations[];
}

/** What a call tells of one record. */
export interface ReadItem {
  readonly domain: string;
  /** Tool, action and record, joined by colons; older records have none. */
  readonly key?: Text;
  readonly label: string;
  /** The label says what was done and the detail names the record; in older records it may be the other way round. */
  readonly isAction: boolean;
  readonly detail?: Text;
  readonly status?: Text;
  readonly target?: Text;
  readonly reason?: Text;
}
