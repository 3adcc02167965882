import { scrollParent } from "./virtualizers";

/** Keeps what the user looks at in its place while it is drawn anew. The answer ends it. */
export function holdPlace(mount: HTMLElement): () => void {
  const parent = scrollParent(mount);
  const height = Math.ceil(mount.getBoundingClientRect().height);
  if (!parent || height === 0) return () => {};
  const topOf = () => mount.getBoundingClientRect().top - parent.getBoundingClientRect().top;
  const top = topOf();
  const { minHeight } = mount.style;
  mount.style.minHeight = `${height}px`;
  let isHeld = true;
  return () => {
    if (!isHeld) return;
    isHeld = false;
    mount.style.minHeight = minHeight;
    const moved = topOf() - top;
    if (moved !== 0) parent.scrollTop += moved;
  };
}
