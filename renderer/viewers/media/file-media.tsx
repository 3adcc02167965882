/*
 * Decides how a file is shown: as picture, sound, drawing, card for binary content, or in the
 * caller's own text view. `FileMedia` takes the kind from the path or the content and hands the
 * options to one component. For pictures and sounds, content that the caller holds becomes an
 * address at once; otherwise a read starts, and its answer is kept under the key of its request.
 * Drawings go into a frame below their source. `onLoad` and `onError` tell the caller how it went.
 */
import {
  createEffect,
  createMemo,
  createSignal,
  type JSX,
  Match,
  on,
  type ParentProps,
  Show,
  Switch,
} from "solid-js";
import { unreadable } from "../../../platform/unreadable.mjs";
import { useI18n } from "../../i18n/ui";
import { PlaceState } from "../../kit/place-state/place-state";
import {
  dataUrlFromMediaValue,
  isBinaryContent,
  isEmptyValue,
  type MediaKind,
  type MediaValue,
  mediaKindFromPath,
  normalizeMimeType,
  pictureKind,
  svgTextFromValue,
} from "./media-value";
import "./file-media.css";

export interface MediaOptions {
  mode: "auto";
  path?: string | undefined;
  /** The content that the caller holds already. */
  current?: MediaValue | undefined;
  deleted?: boolean | undefined;
  /**
   * Asked for pictures and sounds only, and only while `current` is undefined and the file isn't
   * deleted.
   */
  readFile?: ((path: string) => Promise<MediaValue | undefined>) | undefined;
  onLoad?: (() => void) | undefined;
  onError?: ((failure: { kind: MediaKind }) => void) | undefined;
}

/**
 * The state of one read. `key` joins kind and path, as in "image:a.png", and ties the answer to
 * the request that it belongs to.
 */
interface Read {
  readonly key: string;
  readonly state: "loading" | "error" | "ready";
  readonly source?: string | undefined;
  readonly type?: string | undefined;
}

interface PreviewProps {
  media: MediaOptions;
  kind: "image" | "audio";
}

const Message = (props: ParentProps) => <div class="file-media-message">{props.children}</div>;

/**
 * `onError` comes from `Preview`, which has to note the refused address before it tells the
 * caller.
 */
function Picture(props: { source: string; media: MediaOptions; onError: () => void }) {
  return (
    <div class="file-media-picture">
      <img
        src={props.source}
        alt={props.media.path ?? ""}
        onLoad={() => props.media.onLoad?.()}
        onError={() => props.onError()}
      />
    </div>
  );
}

/** A picture or a sound, from the content that the caller holds or else read now. */
function Preview(props: PreviewProps) {
  const { t } = useI18n();
  const [read, setRead] = createSignal<Read>();
  /** Damaged, or of a format that browsers don't show. */
  const [refused, setRefused] = createSignal<string>();
  const direct = createMemo(() => dataUrlFromMediaValue(props.media.current, props.kind));
  // Content that is held but gives no address is not read again: `current` must be undefined for a
  // request to arise. Without a path or a reader there is none either.
  const request = createMemo(() => {
    const { current, deleted, path, readFile } = props.media;
    const isNeeded = !direct() && current === undefined && !deleted;
    return isNeeded && path && readFile
      ? { key: `${props.kind}:${path}`, path, readFile }
      : undefined;
  });

  // `on` follows the request alone, so the signals and options touched inside don't start another
  // read.
  createEffect(
    on(request, async (wanted) => {
      if (!wanted) return;
      const { key, path, readFile } = wanted;
      setRead({ key, state: "loading" });
      // A rejected read becomes undefined and so takes the same way as content without an address:
      // state "error" and a call of `onError`.
      const value = await readFile(path).catch(() => undefined);
      // The caller may have moved on during the read. If the request is now "image:b.png", or
      // gone, the answer for "image:a.png" is dropped without a word.
      if (request()?.key !== key) return;
      const source = dataUrlFromMediaValue(value, props.kind);
      const type = typeof value === "object" ? normalizeMimeType(value.mimeType) : undefined;
      setRead({ key, state: source ? "ready" : "error", source, type });
      if (!source) props.media.onError?.({ kind: props.kind });
    }),
  );
  // A finished read counts only while its key fits the present request, so an earlier file's
  // picture can't show under a new path.
  const latest = () => (request() && read()?.key === request()?.key ? read() : undefined);
  const source = () => direct() ?? latest()?.source;

  // Keeps the refused address rather than a mere flag: the next file has another address and gets
  // its own try.
  function fail() {
    setRefused(source());
    props.media.onError?.({ kind: props.kind });
  }
  // The order matters: a deleted file is "removed" whatever else is known. An address that exists
  // here was refused, hence "error"; "unavailable" is left for files with neither content nor a
  // read, such as a sound without `readFile`.
  const state = () => {
    if (props.media.deleted) return "removed";
    if (latest()?.state === "loading") return "loading";
    return latest()?.state === "error" || source() ? "error" : "unavailable";
  };
  const isShown = () => source() !== undefined && source() !== refused();

  // Three outcomes: an address that wasn't refused is shown, a refused picture is called damaged,
  // and all else gets the message for its state.
  return (
    <Show
      when={isShown() && source()}
      fallback={
        <Show
          when={props.kind === "image" && source()}
          fallback={
            <Message>
              {t(`ui.fileMedia.state.${state()}`, { kind: t(`ui.fileMedia.kind.${props.kind}`) })}
            </Message>
          }
        >
          <PlaceState state="failed" message={unreadable.damaged} />
        </Show>
      }
    >
      {(url) => (
        <Show
          when={props.kind === "audio"}
          fallback={<Picture source={url()} media={props.media} onError={fail} />}
        >
          <div class="file-media-picture">
            {/* biome-ignore lint/a11y/useMediaCaption: a recording has none */}
            <audio controls preload="metadata" onLoadedMetadata={() => props.media.onLoad?.()}>
              <source src={url()} type={latest()?.type} onError={fail} />
            </audio>
          </div>
        </Show>
      )}
    </Show>
  );
}

/**
 * A few lines can draw more than any page bears. Browsers give a closed frame a process of its own: there only
 * the drawing waits for itself.
 */
function ClosedPicture(props: { source: string; media: MediaOptions }) {
  const page = () => {
    // The address goes into a quoted attribute: a quote would end it and an ampersand could begin
    // a character reference. They become %22 and %26, which stand for the same signs in an
    // address.
    const source = props.source.replace(/["&]/g, encodeURIComponent);
    return `<style>
      body { display: flex; height: 100vh; margin: 0 }
      img { max-width: 100%; max-height: 100%; margin: 0 auto auto }
    </style><img src="${source}" alt="">`;
  };
  return (
    <div class="file-media-picture">
      <iframe
        sandbox=""
        srcdoc={page()}
        title={props.media.path ?? ""}
        onLoad={() => props.media.onLoad?.()}
      />
    </div>
  );
}

/** A drawing below its own source. */
function Drawing(props: { media: MediaOptions; fallback: () => JSX.Element }) {
  const text = createMemo(() => svgTextFromValue(props.media.current));
  const source = createMemo(() => dataUrlFromMediaValue(props.media.current, "svg"));
  // Gives the path instead of true, so that a change from one unreadable drawing to another is
  // reported as well. Empty content is no failure.
  const isUnreadable = createMemo(
    () => text() === undefined && !isEmptyValue(props.media.current) && props.media.path,
  );
  // `defer` skips the first run: only a drawing that turns unreadable after mounting is reported.
  createEffect(
    on(isUnreadable, (path) => path && props.media.onError?.({ kind: "svg" }), { defer: true }),
  );
  // Without an address the caller's view stands alone. With an address but no readable text, the
  // picture does.
  return (
    <Show when={source()} fallback={props.fallback()}>
      {(url) => (
        <div class="file-media-drawing">
          <Show when={text() !== undefined}>{props.fallback()}</Show>
          <ClosedPicture source={url()} media={props.media} />
        </div>
      )}
    </Show>
  );
}

function BinaryCard(props: { path: string | undefined }) {
  const { t } = useI18n();
  // "data/export.bin" gives "export.bin". Without a slash the search returns -1, and the slice
  // from 0 keeps the whole name.
  const name = () => props.path?.slice(props.path.lastIndexOf("/") + 1);
  return (
    <div class="file-media-card">
      <div class="file-media-card-title">{name() || t("ui.fileMedia.binary.title")}</div>
      <div>
        {props.path
          ? t("ui.fileMedia.binary.description.path", { path: props.path })
          : t("ui.fileMedia.binary.description.default")}
      </div>
    </div>
  );
}

/** Stands before a viewer of text: pictures and sounds are shown as what they are. */
export function FileMedia(props: { media: MediaOptions | undefined; fallback: () => JSX.Element }) {
  // The path decides first; the content is asked only when the path tells no kind.
  const kind = createMemo(
    () => mediaKindFromPath(props.media?.path) ?? pictureKind(props.media?.current),
  );
  const playable = () => {
    const found = kind();
    return found === "image" || found === "audio" ? found : undefined;
  };
  // The card comes last, since pictures and sounds can be binary too and must reach their preview
  // first. What matches nothing goes to the caller's view.
  return (
    <Show when={props.media} fallback={props.fallback()}>
      {(media) => (
        <Switch fallback={props.fallback()}>
          <Match when={playable()}>{(found) => <Preview media={media()} kind={found()} />}</Match>
          <Match when={kind() === "svg"}>
            <Drawing media={media()} fallback={props.fallback} />
          </Match>
          <Match when={isBinaryContent(media().current)}>
            <BinaryCard path={media().path} />
          </Match>
        </Switch>
      )}
    </Show>
  );
}
