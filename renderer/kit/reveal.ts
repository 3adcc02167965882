const COMES_IN = 1000;

/** Keeps what has just opened in sight while its content comes in, as far as there is room. */
export function reveal(element: HTMLElement) {
  const sizes = new ResizeObserver(() => element.scrollIntoView({ block: "nearest" }));
  sizes.observe(element);
  setTimeout(() => sizes.disconnect(), COMES_IN);
}
