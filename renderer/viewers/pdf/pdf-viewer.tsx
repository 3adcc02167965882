import { createMemo, onCleanup, Show } from "solid-js";
import { blobFromDataUri } from "./data-uri";
import "./pdf-viewer.css";

/** Without the display's own bars: its page stands in ours as paper does. */
const VIEW = "#toolbar=0&navpanes=0&view=FitH";

/** A PDF, given as a data URI or an address, in the browser's own display. */
export function PdfViewer(props: { src: string; onRendered?: (() => void) | undefined }) {
  const address = createMemo(() => {
    const { src } = props;
    if (!src.startsWith("data:")) return src;
    const blob = blobFromDataUri(src);
    if (!blob) return "";
    // Whatever the URI calls itself: no other kind of document may run in the page.
    const url = URL.createObjectURL(blob.slice(0, blob.size, "application/pdf"));
    onCleanup(() => URL.revokeObjectURL(url));
    return url;
  });
  return (
    <div data-component="pdf-viewer">
      <Show when={address()} keyed>
        {(url) => (
          <embed
            data-slot="pdf-viewer-embed"
            type="application/pdf"
            src={url.includes("#") ? url : url + VIEW}
            on:load={(event) => {
              event.currentTarget.setAttribute("data-loaded", "");
              props.onRendered?.();
            }}
          />
        )}
      </Show>
    </div>
  );
}
