import { recordOf } from "../../platform/unknown";

/** What the main process says to the agent server's process. */
export type ToSidecar =
  | {
      readonly type: "start";
      readonly hostname: string;
      readonly port: number;
      readonly password: string;
      readonly userDataPath: string;
      readonly needsMigration: boolean;
    }
  /** Variables that became known after its start. */
  | { readonly type: "environment"; readonly variables: Readonly<Record<string, string>> }
  | { readonly type: "stop" };

/** What it answers. */
export type FromSidecar =
  | { readonly type: "ready" }
  | {
      readonly type: "error";
      readonly error: { readonly message: string; readonly stack?: string };
    }
  | { readonly type: "stopped" }
  /** Sent by the agent server itself while it migrates its database; passed on as it is. */
  | { readonly type: "sqlite"; readonly progress: unknown };

export function isToSidecar(message: unknown): message is ToSidecar {
  const { type, ...start } = recordOf(message);
  return (
    type === "stop" ||
    (type === "environment" && typeof start.variables === "object") ||
    (type === "start" &&
      typeof start.hostname === "string" &&
      typeof start.port === "number" &&
      typeof start.password === "string" &&
      typeof start.userDataPath === "string" &&
      typeof start.needsMigration === "boolean")
  );
}

export function isFromSidecar(message: unknown): message is FromSidecar {
  const { type, error } = recordOf(message);
  return (
    type === "ready" ||
    type === "stopped" ||
    type === "sqlite" ||
    (type === "error" && typeof recordOf(error).message === "string")
  );
}
