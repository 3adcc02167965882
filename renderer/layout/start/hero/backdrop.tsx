/*
 * Fills its element with a landscape made of text, redrawn up to fifteen times a second. An
 * observer turns the element's size into columns and rows, and the loop paints with the last size
 * measured.
 */
import { onCleanup, onMount } from "solid-js";
import { createFrameLoop } from "./frame-loop";
import { topoFrame } from "./topo";
import "./hero.css";

const FRAME_RATE = 15;
const CHAR_W = 6;
const LINE_H = 12.25;

/** A slow land of contour lines behind the page's content. */
export function TolvoAsciiBackdrop(props: { class?: string | undefined }) {
  let block: HTMLDivElement | undefined;
  let text: HTMLPreElement | undefined;
  let [columns, rows] = [0, 0];

  const loop = createFrameLoop(FRAME_RATE, (seconds) => {
    if (text && columns > 0 && rows > 0) text.textContent = topoFrame(columns, rows, seconds);
  });
  onMount(() => {
    if (!block) return;
    const observer = new ResizeObserver(([entry]) => {
      if (!entry) return;
      // Rounded up to cover the last partial character: 605 pixels at 6 each give 101 columns.
      columns = Math.ceil(entry.contentRect.width / CHAR_W);
      rows = Math.ceil(entry.contentRect.height / LINE_H);
      // Without motion the first picture may come before any size is known, so it has to be
      // painted again.
      loop.repaint();
    });
    observer.observe(block);
    onCleanup(() => observer.disconnect());
  });
  return (
    <div ref={block} aria-hidden="true" data-component="tolvo-ascii-backdrop" class={props.class}>
      <pre ref={text} />
    </div>
  );
}
