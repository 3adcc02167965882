/*
 * Draws a 4 × 4 grid of pulsing squares as an SVG. Their random timings are fixed when the module
 * loads and shared by all instances.
 */
import { type ComponentProps, For, splitProps } from "solid-js";
import { mergedClasses } from "../classes";
import "./spinner.css";

const COLUMNS = 4;
/**
 * Indexes count row by row; the corners stay invisible and do not pulse.
 */
const CORNERS = [0, 3, 12, 15];
const CENTRE = [5, 6, 9, 10];

/** Drawn once, so that all spinners of a page pulse together. */
const squares = Array.from({ length: COLUMNS * COLUMNS }, (_, index) => ({
  x: (index % COLUMNS) * 4,
  y: Math.floor(index / COLUMNS) * 4,
  style: CORNERS.includes(index) ? { opacity: 0 } : pulse(CENTRE.includes(index)),
}));

/** Whoever asks for less motion sees the squares as they stand. */
function pulse(isCentre: boolean) {
  const name = isCentre ? "pulse-opacity" : "pulse-opacity-dim";
  // Lasts one to two seconds; the negative delay starts each square part-way through its pulse.
  const times = `${1 + Math.random()}s ease-in-out ${-Math.random() * 1.5}s`;
  return {
    opacity: isCentre ? 1 : 0.3,
    animation: `${name} ${times} var(--repeat-while-waiting)`,
  };
}

export function Spinner(props: Omit<ComponentProps<"svg">, "children">) {
  // The remaining props are spread before the fixed attributes, so callers can replace aria-hidden
  // but not viewBox or fill.
  const [local, rest] = splitProps(props, ["class", "classList"]);
  return (
    <svg
      aria-hidden="true"
      {...rest}
      viewBox="0 0 15 15"
      data-component="spinner"
      fill="currentColor"
      classList={mergedClasses(local)}
    >
      <For each={squares}>
        {({ x, y, style }) => <rect x={x} y={y} width="3" height="3" rx="1" style={style} />}
      </For>
    </svg>
  );
}
