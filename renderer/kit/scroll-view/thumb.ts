/** Space between the thumb's way and the ends of the view. */
const TRACK_PADDING = 8;
const MIN_HEIGHT = 32;

type Scroller = Pick<HTMLElement, "scrollTop" | "scrollHeight" | "clientHeight">;

/** Where the thumb stands; nothing when the whole content is visible. */
export function thumbOf({ scrollTop, scrollHeight, clientHeight }: Scroller) {
  if (scrollHeight <= clientHeight) return undefined;
  const track = clientHeight - 2 * TRACK_PADDING;
  const height = Math.max((clientHeight / scrollHeight) * track, MIN_HEIGHT);
  const way = Math.max(track - height, 0);
  const offset = (scrollTop / (scrollHeight - clientHeight)) * way;
  return { height, top: Math.min(Math.max(offset, 0), way) + TRACK_PADDING };
}
