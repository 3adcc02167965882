/** Origin of the application's pages. It never changes, so that pages keep their local storage. */
export const PAGE_ORIGIN = "https://renderer.fe";

/** Name under which the browser gives a page its way to the shell; the page port takes it away. */
export const BINDING = "tolvoShellBinding";

/** Name under which a page takes what the shell sends it. */
export const RECEIVER = "tolvoShellReceiver";

export type PageMessage =
  | { type: "ready"; focused: boolean }
  | { type: "focus"; focused: boolean }
  | { type: "request"; id: number; channel: string; args: unknown[] }
  | { type: "send"; channel: string; args: unknown[] }
  | { type: "file-path"; id: number }
  | { type: "zoom-gesture"; direction: "in" | "out" }
  | { type: "open-external"; url: string };

export type ShellMessage =
  | { type: "answer"; id: number; value?: unknown }
  | { type: "failure"; id: number; message: string }
  | { type: "push"; channel: string; payload: unknown };

const BYTES = "$bytes";

/** JSON in which byte arrays are records with their base64 text. */
export function encode(
  message: PageMessage | ShellMessage,
  toBase64: (bytes: Uint8Array) => string,
): string {
  return JSON.stringify(message, function (this: Record<string, unknown>, key, value) {
    // Some byte arrays turn themselves into a list before a replacer sees them.
    const original = this[key];
    if (original instanceof ArrayBuffer) return { [BYTES]: toBase64(new Uint8Array(original)) };
    return original instanceof Uint8Array ? { [BYTES]: toBase64(original) } : value;
  });
}

export function decode(text: string, fromBase64: (text: string) => Uint8Array): unknown {
  return JSON.parse(text, (_key, value) => {
    if (typeof value !== "object" || value === null) return value;
    const bytes = value[BYTES];
    return typeof bytes === "string" && Object.keys(value).length === 1 ? fromBase64(bytes) : value;
  });
}
