/** @typedef {[tag: string, attributes: Record<string, string>]} Shape */

/** @param {string} svg @returns {Shape[]} */
export const shapes = (svg) =>
  Array.from(
    svg.matchAll(/<(path|line|polyline|rect|circle|ellipse)\s([^>]*)\/>/g),
    ([, tag = "", all]) => [
      tag,
      Object.fromEntries(
        Array.from((all ?? "").matchAll(/([\w-]+)="([^"]*)"/g), ([, k, v]) => [k, v]),
      ),
    ],
  );

/** The path of any shape. @param {Shape} shape */
export function shapePath([tag, attributes]) {
  const { d, x = "0", y = "0", width, height, rx = "0", ry, cx, cy, r } = attributes;
  if (tag === "path") return d;
  if (tag === "line") return `M${attributes.x1} ${attributes.y1}L${attributes.x2} ${attributes.y2}`;
  // Pairs that follow the first after an M count as lines, so the points need no L between them.
  if (tag === "polyline") return `M${attributes.points}`;
  if (tag === "rect") {
    // The straight sides lose a corner at either end: a width of 18 with `rx` 2 leaves 14.
    const [w, h] = [Number(width) - 2 * Number(rx), Number(height) - 2 * Number(rx)];
    const corner = (/** @type {string} */ to) => `a${rx} ${rx} 0 0 1 ${to}`;
    return [
      `M${Number(x) + Number(rx)} ${y}h${w}`,
      `${corner(`${rx} ${rx}`)}v${h}${corner(`-${rx} ${rx}`)}h${-w}`,
      `${corner(`-${rx} -${rx}`)}v${-h}${corner(`${rx} -${rx}`)}z`,
    ].join("");
  }
  if (tag === "circle" || tag === "ellipse") {
    const [a, b] = tag === "circle" ? [r, r] : [rx, ry];
    // Two half turns, since an arc that ends where it began draws nothing. With `cx` 12 and `r` 10
    // they go from 2 to 22 and back.
    const half = `a${a} ${b} 0 1 0 `;
    return `M${Number(cx) - Number(a)} ${cy}${half}${2 * Number(a)} 0${half}${-2 * Number(a)} 0z`;
  }
  // `shapes` matches just the tags handled above; one added to its pattern needs a branch here.
  throw new Error(`Unknown shape ${tag}`);
}
