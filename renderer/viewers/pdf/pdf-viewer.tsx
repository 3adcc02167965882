import { createEffect, createMemo, createSignal, onCleanup, Show } from "solid-js";
import { PlaceState } from "../../kit/place-state/place-state";
import { blobFromDataUri, holdsPdf } from "./data-uri";
import { createDocumentReady } from "./document-ready";
import { singlePageRatio } from "./page-ratio";
import "./pdf-viewer.css";

/** Without the display's own bars: its page stands in ours as paper does. */
const VIEW = "#toolbar=0&navpanes=0&view=FitH";

/** A PDF, given as a data URI or an address, in the browser's own display. */
export function PdfViewer(props: { src: string; onRendered?: (() => void) | undefined }) {
  const isData = () => props.src.startsWith("data:");
  // What is no PDF would bring up the display's own dialog, which takes the keyboard.
  const content = createMemo(() =>
    isData() && holdsPdf(props.src) ? blobFromDataUri(props.src) : undefined,
  );
  const address = createMemo(() => {
    const blob = content();
    if (!blob) return isData() ? "" : props.src;
    // Whatever the URI calls itself: no other kind of document may run in the page.
    const url = URL.createObjectURL(blob.slice(0, blob.size, "application/pdf"));
    onCleanup(() => URL.revokeObjectURL(url));
    return url;
  });
  const [ratio, setRatio] = createSignal<number>();
  createEffect(() => {
    const blob = content();
    setRatio(undefined);
    if (blob) void singlePageRatio(blob).then((found) => content() === blob && setRatio(found));
  });
  return (
    <div data-component="pdf-viewer">
      <Show
        when={address()}
        keyed
        fallback={
          <Show when={props.src}>
            <PlaceState state="failed" message="Ce PDF est illisible." />
          </Show>
        }
      >
        {(url) => {
          const { name, isReady, ask } = createDocumentReady();
          return (
            <embed
              data-slot="pdf-viewer-embed"
              data-ready={isReady() ? "" : undefined}
              type="application/pdf"
              name={name}
              src={url.includes("#") ? url : url + VIEW}
              on:load={({ currentTarget: display }) => {
                props.onRendered?.();
                ask(display);
              }}
            />
          );
        }}
      </Show>
      <Show when={ratio()}>
        {(height) => <div data-slot="pdf-viewer-end" style={{ "--page-ratio": height() }} />}
      </Show>
    </div>
  );
}
