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
  const follow = (event: Event) => {
    const hit = lineAt(event, isDiff);
    if (!hit) return;
    pointed = hit.line;
    if (place.parentNode !== hit.number) hit.number.append(place);
  };
  const onOver = (event: Event) => {
    const isSelecting = event instanceof PointerEvent && event.buttons !== 0;
    if (!isSelecting) follow(event);
  };
  // A finger has left as soon as it has touched.
  const onLeave = ({ pointerType }: PointerEvent) => pointerType !== "touch" && place.remove();
  // On the way from line to line these events don't leave the tree that holds the lines.
  host.shadowRoot?.addEventListener("pointerover", onOver, { signal });
  host.shadowRoot?.addEventListener("pointerup", follow, { signal });
  host.addEventListener("pointerleave", onLeave, { signal });
  return () => {
    listening.abort();
    element.remove();
    place.remove();
  };
}
