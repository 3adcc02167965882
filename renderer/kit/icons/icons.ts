/**
 * Bodies of three icons as SVG markup, without the svg element around them; their strokes take the
 * current colour, and the box is up to whoever inserts them.
 */
export const icons = {
  "circle-check":
    '<path d="M10 18.333a8.333 8.333 0 1 0 0-16.666 8.333 8.333 0 0 0 0 16.666M7.5 10l1.667 1.667L12.5 8.333" stroke="currentColor" stroke-linecap="square"/>',
  close: '<path d="M15 5 5 15M5 5l10 10" stroke="currentColor" stroke-linecap="square"/>',
  download:
    '<path d="M10 12.5v-10M17.5 12.5v3.333a1.667 1.667 0 0 1-1.667 1.667H4.167A1.667 1.667 0 0 1 2.5 15.833V12.5M5.833 8.333 10 12.5l4.167-4.167" stroke="currentColor" stroke-linecap="square"/>',
} as const;
