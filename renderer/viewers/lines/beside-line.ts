import { type Line, lineAt } from "./line-at";

const SLOT = "beside-line";

/**
 * Keeps an element of ours beside the line under the pointer. The renderer has a place for one, but
 * leaves it at the selected lines, wherever the pointer is.
 */
export function keepBesideLine(
  host: HTMLElement,
  isDiff: boolean,
  render: (pointed: () => Line | undefined) => HTMLElement | undefined,
): () => void {
  let pointed: Line | undefined;
  const element = render(() => pointed);
  if (!element) return () => {};
  element.slot = SLOT;
  host.append(element);

  const place = document.createElement("div");
  place.dataset.gutterUtilitySlot = "";
  place.append(Object.assign(document.createElement("slot"), { name: SLOT }));

  const listening = new AbortController();
  const { signal } = listening;
  const follow = (event: PointerEvent) => {
    const hit = lineAt(event, isDiff);
    if (!hit) return;
    pointed = hit.line;
    if (place.parentNode !== hit.number) hit.number.append(place);
  };
  // Not while lines are being selected.
  const onOver = (event: PointerEvent) => event.buttons === 0 && follow(event);
  // A finger has left as soon as it has touched.
  const onLeave = ({ pointerType }: PointerEvent) => pointerType !== "touch" && place.remove();
  host.addEventListener("pointerover", onOver, { signal });
  host.addEventListener("pointerup", follow, { signal });
  host.addEventListener("pointerleave", onLeave, { signal });
  return () => {
    listening.abort();
    element.remove();
    place.remove();
  };
}
