import * as pdf from "pdfjs-dist/legacy/build/pdf.mjs";
import worker from "pdfjs-dist/legacy/build/pdf.worker.min.mjs?url";
import {
  createEffect,
  createResource,
  createSignal,
  For,
  on,
  onCleanup,
  onMount,
  Show,
} from "solid-js";
import { unreadable } from "../../../platform/unreadable.mjs";
import { blobFromDataUri } from "../../viewers/pdf/data-uri";
import "./pdf-pages.css";

pdf.GlobalWorkerOptions.workerSrc = worker;

/** What scans and foreign letters need, fetched when a file has them. */
const parts = (name: string) => new URL(`/pdf/${name}/`, location.origin).href;

/** 96 pixels of the page to 72 points of the paper: never larger than it is. */
const NATURAL = 96 / 72;
const MOST_DENSITY = 3;
const MARGIN = 20;
const RESIZE_PAUSE = 150;

/**
 * Each file has a worker of its own, which ends with it. The next one is started ahead: that takes longer than to
 * draw a page.
 */
let spare: pdf.PDFWorker | undefined;
function takeWorker(): pdf.PDFWorker {
  const worker = spare ?? new pdf.PDFWorker();
  spare = undefined;
  return worker;
}
const startNextWorker = () => requestIdleCallback(() => (spare ??= new pdf.PDFWorker()));

const reasonOf = (error: unknown) =>
  unreadable[error instanceof Error && error.name === "PasswordException" ? "closed" : "damaged"];

interface PageSize {
  readonly width: number;
  /** Of its height to its width. */
  readonly ratio: number;
}

function sizeOf(page: pdf.PDFPageProxy): PageSize {
  const { width, height } = page.getViewport({ scale: NATURAL });
  return { width, ratio: height / width };
}

/** Dots of the screen to a pixel: others once the user zooms, or moves the window to another screen. */
function createDensity() {
  const [density, setDensity] = createSignal(window.devicePixelRatio);
  const follow = () => setDensity(window.devicePixelRatio);
  window.addEventListener("resize", follow);
  onCleanup(() => window.removeEventListener("resize", follow));
  return () => Math.min(density(), MOST_DENSITY);
}

/** The pages of a PDF below each other, whose text can be marked. */
export function TolvoPdfPages(props: { readonly src: string }) {
  let pane: HTMLDivElement | undefined;
  const [room, setRoom] = createSignal(0);
  const density = createDensity();
  const [opened] = createResource(() => props.src, open);

  async function open(src: string) {
    let isLate = false;
    onCleanup(() => {
      isLate = true;
    });
    const worker = takeWorker();
    const file = await blobFromDataUri(src)?.arrayBuffer();
    const task = pdf.getDocument({
      worker,
      data: new Uint8Array(file ?? new ArrayBuffer(0)),
      wasmUrl: parts("wasm"),
      standardFontDataUrl: parts("standard_fonts"),
      cMapUrl: parts("cmaps"),
    });
    const close = () => void task.destroy().finally(() => worker.destroy());
    try {
      const document = await task.promise;
      const usual = sizeOf(await document.getPage(1));
      if (isLate) throw new Error("Nobody waits for this file any more");
      startNextWorker();
      return { close, document, usual };
    } catch (error) {
      // The worker would keep it for good.
      close();
      throw error;
    }
  }
  createEffect(
    on(
      () => (opened.error ? undefined : opened.latest),
      (_, former) => {
        former?.close();
        return opened.error ? undefined : opened.latest;
      },
    ),
  );
  onCleanup(() => opened.error || opened.latest?.close());

  onMount(() => {
    let pause: ReturnType<typeof setTimeout> | undefined;
    const measure = () => setRoom(Math.max((pane?.clientWidth ?? 0) - MARGIN, 0));
    const watch = new ResizeObserver(() => {
      clearTimeout(pause);
      pause = setTimeout(measure, room() === 0 ? 0 : RESIZE_PAUSE);
    });
    if (pane) watch.observe(pane);
    onCleanup(() => {
      clearTimeout(pause);
      watch.disconnect();
    });
  });
  return (
    <div class="pdf-pages" ref={pane}>
      <Show when={!opened.error} fallback={<p>{reasonOf(opened.error)}</p>}>
        <Show when={room() > 0 && opened.latest} keyed>
          {({ document, usual }) => (
            <For each={Array.from({ length: document.numPages }, (_, index) => index + 1)}>
              {(number) => (
                <PdfPage
                  document={document}
                  number={number}
                  room={room()}
                  density={density()}
                  usual={usual}
                  pane={pane}
                />
              )}
            </For>
          )}
        </Show>
      </Show>
    </div>
  );
}

/** One page: drawn while it is near, and given back when it is far, for long files fill the memory. */
function PdfPage(props: {
  readonly document: pdf.PDFDocumentProxy;
  readonly number: number;
  readonly room: number;
  readonly density: number;
  readonly usual: PageSize;
  readonly pane: HTMLDivElement | undefined;
}) {
  let frame: HTMLDivElement | undefined;
  let canvas: HTMLCanvasElement | undefined;
  const [isNear, setNear] = createSignal(false);
  /** Once it was drawn: until then it is taken to be like the first. */
  const [own, setOwn] = createSignal<PageSize>();
  const size = () => own() ?? props.usual;
  // A page that is far follows the room too.
  const shownWidth = () => Math.min(props.room, size().width);

  onMount(() => {
    const watch = new IntersectionObserver(
      (entries) => setNear(entries.at(-1)?.isIntersecting ?? false),
      { root: props.pane ?? null, rootMargin: "50% 0%" },
    );
    if (frame) watch.observe(frame);
    onCleanup(() => watch.disconnect());
  });

  createEffect(() => {
    const { room, density } = props;
    if (!isNear() || room === 0) return;
    let task: pdf.RenderTask | undefined;
    let layer: pdf.TextLayer | undefined;
    // Filled beside the page: each letter that comes into it would be laid out by itself.
    const text = document.createElement("div");
    text.className = "pdf-page-text";
    let isWanted = true;
    onCleanup(() => {
      isWanted = false;
      task?.cancel();
      layer?.cancel();
      text.remove();
      if (canvas && !isNear()) canvas.width = 0;
    });

    async function draw() {
      const page = await props.document.getPage(props.number);
      if (!isWanted || !canvas) return;
      const scale = Math.min(room / page.getViewport({ scale: 1 }).width, NATURAL);
      const shown = page.getViewport({ scale });
      const drawn = page.getViewport({ scale: scale * density });
      setOwn(sizeOf(page));
      canvas.width = Math.floor(drawn.width);
      canvas.height = Math.floor(drawn.height);
      task = page.render({ canvas, viewport: drawn });
      await task.promise;
      if (!isWanted) return;
      text.style.setProperty("--total-scale-factor", String(scale));
      layer = new pdf.TextLayer({
        textContentSource: page.streamTextContent(),
        container: text,
        viewport: shown,
      });
      await layer.render();
      if (isWanted) canvas.after(text);
    }
    draw().catch((error) => {
      if (isWanted) console.error(`Failed to render PDF page ${props.number}:`, error);
    });
  });
  return (
    <div
      ref={frame}
      class="pdf-page"
      style={{
        width: `${shownWidth()}px`,
        height: `${shownWidth() * size().ratio}px`,
      }}
    >
      <canvas ref={canvas} />
      <small aria-hidden="true">{props.number}</small>
    </div>
  );
}
