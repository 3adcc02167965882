import type { Protocol } from "devtools-protocol";
import type { Bounds } from "./shell";

/** Of a screen, the part that no taskbar covers. */
type Screen = Pick<
  Protocol.Emulation.ScreenInfo,
  "availLeft" | "availTop" | "availWidth" | "availHeight" | "isPrimary"
>;

/** How much two stretches have in common. */
const shared = (start: number, size: number, otherStart: number, otherSize: number) =>
  Math.max(0, Math.min(start + size, otherStart + otherSize) - Math.max(start, otherStart));

/**
 * Where a window goes so that all of it is seen: as near to its own place as a screen allows, else to
 * the middle of the main one.
 */
export function placeOnScreen(
  { x, y, width, height }: Bounds,
  screens: readonly Screen[],
): Protocol.Browser.Bounds {
  const hasPlace = x !== undefined && y !== undefined;
  const seenOn = (screen: Screen) =>
    hasPlace
      ? shared(x, width, screen.availLeft, screen.availWidth) *
        shared(y, height, screen.availTop, screen.availHeight)
      : 0;
  const [screen] = screens.toSorted(
    (a, b) => seenOn(b) - seenOn(a) || Number(b.isPrimary) - Number(a.isPrimary),
  );
  if (!screen) return { ...(hasPlace && { left: x, top: y }), width, height };

  const { availLeft, availTop, availWidth, availHeight } = screen;
  const size = { width: Math.min(width, availWidth), height: Math.min(height, availHeight) };
  const start = (own: number | undefined, first: number, room: number) =>
    own !== undefined && seenOn(screen) > 0
      ? Math.min(Math.max(own, first), first + room)
      : first + Math.round(room / 2);
  return {
    left: start(x, availLeft, availWidth - size.width),
    top: start(y, availTop, availHeight - size.height),
    ...size,
  };
}
