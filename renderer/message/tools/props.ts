import type { ToolState } from "../../../platform/agent-server/client";
import type { Fields } from "../../foundation/values";

export type ToolStatus = ToolState["status"];

export const isRunning = (status: ToolStatus) => status === "pending" || status === "running";

/** How a call's card opens. With `onOpenChange` and `open` its owner keeps that. */
export interface CardState {
  hideDetails?: boolean | undefined;
  defaultOpen?: boolean | undefined;
  open?: boolean | undefined;
  onOpenChange?: ((open: boolean) => void) | undefined;
}

/** What the view of a call is given. */
export interface ToolRendererProps extends CardState {
  input: Fields;
  tool: string;
  sessionID: string;
  metadata: Fields;
  output?: string | undefined;
  status: ToolStatus;
}
