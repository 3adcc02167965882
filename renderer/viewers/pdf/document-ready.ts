import { createSignal, createUniqueId, onCleanup } from "solid-js";

const tellsLoaded = (data: unknown) =>
  typeof data === "object" && data !== null && "type" in data && data.type === "documentLoaded";

/**
 * The browser's display is there before its document, and black until then. It tells of the document
 * whoever has written to it, from a frame within the one that bears the display's name.
 */
export function createDocumentReady() {
  const name = createUniqueId();
  const [isReady, setReady] = createSignal(false);
  function onMessage({ data, source }: MessageEvent<unknown>) {
    if (!tellsLoaded(data) || !source || !("parent" in source)) return;
    if (source.parent === Reflect.get(window, name)) setReady(true);
  }
  window.addEventListener("message", onMessage);
  onCleanup(() => window.removeEventListener("message", onMessage));
  return {
    name,
    isReady,
    ask(display: HTMLEmbedElement) {
      if ("postMessage" in display && typeof display.postMessage === "function") {
        display.postMessage({ type: "initialize" }, "*");
      }
    },
  };
}
