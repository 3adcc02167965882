/*
 * Draws the turning mark as two layers of text, both taken from one scene at each frame. The
 * loop's time is kept so that a press can note when the burst began.
 */
import type { JSX } from "solid-js";
import { createFrameLoop } from "./frame-loop";
import { BURST_TOTAL } from "./motion";
import { createHeroScene } from "./scene";
import "./hero.css";

const FRAME_RATE = 30;

interface HeroProps {
  label?: string | undefined;
  class?: string | undefined;
  style?: JSX.CSSProperties | undefined;
}

/** The product's mark, turning, made of letters. A click makes it burst and come together again. */
export function TolvoAsciiHero(props: HeroProps) {
  const scene = createHeroScene();
  let figure: HTMLPreElement | undefined;
  let ambient: HTMLPreElement | undefined;
  let now = 0;
  // Not cleared after a burst: once its 1.8 seconds are over, the envelope is zero again.
  let burst: number | undefined;

  const loop = createFrameLoop(FRAME_RATE, (seconds) => {
    now = seconds;
    const frame = scene.frame(seconds, burst);
    if (figure) figure.textContent = frame.figure;
    if (ambient) ambient.textContent = frame.ambient;
  });

  function onPointerDown() {
    // A press during a burst is ignored, or the figure would jump. After one at second 3, a press
    // at 4 does nothing and one at 5 starts anew.
    if (loop.isStill || (burst !== undefined && now - burst < BURST_TOTAL)) return;
    burst = now;
  }

  return (
    <div
      role="img"
      aria-label={props.label ?? "Tolvo"}
      data-component="tolvo-ascii-hero"
      class={props.class}
      style={props.style}
      onPointerDown={onPointerDown}
    >
      <pre ref={ambient} aria-hidden="true" data-layer="ambient" />
      <pre ref={figure} aria-hidden="true" data-layer="figure" />
    </div>
  );
}
