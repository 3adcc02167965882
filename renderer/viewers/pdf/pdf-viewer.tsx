import { createEffect, createMemo, createSignal, Match, onCleanup, Show, Switch } from "solid-js";
import { unreadable } from "../../../platform/unreadable.mjs";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { PlaceState } from "../../kit/place-state/place-state";
import { blobFromDataUri, holdsPdf } from "./data-uri";
import { createDocumentReady } from "./document-ready";
import { type FirstLook, lookInto } from "./first-look";
import "./pdf-viewer.css";

/** Without the display's own bars: its page stands in ours as paper does. */
const VIEW = "#toolbar=0&navpanes=0&view=FitH";

/** A PDF, given as a data URI or an address, in the browser's own display. */
export function PdfViewer(props: { src: string; onRendered?: (() => void) | undefined }) {
  // The same file may be handed over again: its reader stays where they are.
  const src = createMemo(() => props.src);
  const isData = () => src().startsWith("data:");
  const content = createMemo(() =>
    isData() && holdsPdf(src()) ? blobFromDataUri(src()) : undefined,
  );
  const [looked, setLooked] = createSignal<FirstLook & { readonly at: Blob }>();
  const look = () => (looked()?.at === content() ? looked() : undefined);
  createEffect(() => {
    const at = content();
    if (at) void lookInto(at).then((found) => content() === at && setLooked({ ...found, at }));
  });
  const [insisted, setInsisted] = createSignal<Blob>();
  // For what it can't open, the display brings up a dialog of its own, which takes the keyboard.
  const isHeldBack = () => look()?.fault !== undefined && insisted() !== content();
  const address = createMemo(() => {
    const blob = content();
    if (!blob) return isData() ? "" : src();
    if (!look() || isHeldBack()) return "";
    // Whatever the URI calls itself: no other kind of document may run in the page.
    const url = URL.createObjectURL(blob.slice(0, blob.size, "application/pdf"));
    onCleanup(() => URL.revokeObjectURL(url));
    return url;
  });
  return (
    <div data-component="pdf-viewer">
      <Switch fallback={<Show when={src()}>{waiting()}</Show>}>
        <Match when={isHeldBack()}>
          <PlaceState state="failed" message={unreadable[look()?.fault ?? "damaged"]}>
            <TolvoButton onClick={() => setInsisted(content())}>Ouvrir quand même</TolvoButton>
          </PlaceState>
        </Match>
        <Match when={src() && isData() && !content()}>
          <PlaceState state="failed" message={unreadable.damaged} />
        </Match>
        <Match when={address()} keyed>
          {(url) => <Display url={url} onRendered={props.onRendered} />}
        </Match>
      </Switch>
      <Show when={look()?.ratio}>
        {(ratio) => <div data-slot="pdf-viewer-end" style={{ "--page-ratio": ratio() }} />}
      </Show>
    </div>
  );
}

const waiting = () => <PlaceState state="waiting" message="Chargement du PDF..." />;

function Display(props: { url: string; onRendered: (() => void) | undefined }) {
  const { name, isReady, ask } = createDocumentReady();
  return (
    <>
      <Show when={!isReady()}>{waiting()}</Show>
      <embed
        data-slot="pdf-viewer-embed"
        data-ready={isReady() ? "" : undefined}
        type="application/pdf"
        name={name}
        src={props.url.includes("#") ? props.url : props.url + VIEW}
        on:load={({ currentTarget: display }) => {
          props.onRendered?.();
          ask(display);
        }}
      />
    </>
  );
}
