const SVG = "http://www.w3.org/2000/svg";

interface Drawing {
  viewBox: string;
  /** What stands inside the symbol. */
  body: string;
}

interface Sprite {
  id: string;
  /** Begins the id of each symbol. */
  prefix: string;
  drawings: () => Iterable<readonly [name: string, drawing: Drawing]>;
}

/** Returns what puts the drawings into the page, once; icons refer to them from there. */
export function createSprite({ id, prefix, drawings }: Sprite) {
  let placed = false;

  return function ensureSprite() {
    if (placed || typeof document === "undefined") return;
    if (!document.getElementById(id)) {
      if (!document.body) return;
      const sprite = document.createElementNS(SVG, "svg");
      sprite.id = id;
      sprite.setAttribute("aria-hidden", "true");
      sprite.setAttribute("width", "0");
      sprite.setAttribute("height", "0");
      sprite.style.position = "absolute";
      sprite.style.overflow = "hidden";
      sprite.innerHTML = Array.from(
        drawings(),
        ([name, { viewBox, body }]) =>
          `<symbol id="${prefix}${name}" viewBox="${viewBox}">${body}</symbol>`,
      ).join("");
      document.body.prepend(sprite);
    }
    placed = true;
  };
}
