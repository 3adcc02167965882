/** For motion that code starts; the style sheets ask for themselves. */
export const prefersReducedMotion = () => matchMedia("(prefers-reduced-motion: reduce)").matches;
