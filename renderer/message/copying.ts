import { createSignal, onCleanup } from "solid-js";
import { COPIED_MS, writeClipboard } from "./clipboard";

/** Copies, and says so for two seconds; a refused clipboard leaves all as it is. */
export function createCopying() {
  const [isCopied, setCopied] = createSignal(false);
  let reset: ReturnType<typeof setTimeout> | undefined;
  onCleanup(() => clearTimeout(reset));

  async function copy(text: string) {
    if (!text || !(await writeClipboard(text))) return;
    setCopied(true);
    clearTimeout(reset);
    reset = setTimeout(() => setCopied(false), COPIED_MS);
  }
  return { isCopied, copy };
}
