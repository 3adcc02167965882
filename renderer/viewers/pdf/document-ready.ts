/** Displays that don't answer are shown after this time. */
const LONGEST_WAIT_MS = 1_500;

const tellsReady = ({ data }: MessageEvent<unknown>) =>
  typeof data === "object" && data !== null && "type" in data && data.type === "documentLoaded";

/**
 * The browser's display is there before its document, and black until then. It tells of the document
 * whoever has written to it.
 */
export function documentReady(display: HTMLEmbedElement): Promise<void> {
  return new Promise((done) => {
    const end = () => {
      clearTimeout(timer);
      window.removeEventListener("message", onMessage);
      done();
    };
    const onMessage = (event: MessageEvent<unknown>) => {
      if (tellsReady(event)) end();
    };
    const timer = setTimeout(end, LONGEST_WAIT_MS);
    window.addEventListener("message", onMessage);
    if ("postMessage" in display && typeof display.postMessage === "function") {
      display.postMessage({ type: "initialize" }, "*");
    }
  });
}
