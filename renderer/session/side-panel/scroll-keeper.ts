import { onCleanup } from "solid-js";
import { useSessionDesk } from "../desk";

/** Code scrolls sideways in columns of its own, within the viewer's tree. */
function codeColumns(viewport: HTMLElement): HTMLElement[] {
  const roots = [...viewport.querySelectorAll("*")].flatMap(({ shadowRoot }) => shadowRoot ?? []);
  return roots.flatMap((root) => [...root.querySelectorAll<HTMLElement>("[data-code]")]);
}

/** Brings a tab back to where it was left in the session, unless the user was led elsewhere in it. */
export function createScrollKeeper(tab: () => string, isLed: () => boolean) {
  const { shown } = useSessionDesk();
  let viewport: HTMLElement | undefined;
  let saving = 0;
  let restoring = 0;

  function save() {
    // A tab that was just left tells nothing of where it stood.
    if (!viewport?.clientHeight) return;
    const x = codeColumns(viewport)[0]?.scrollLeft ?? viewport.scrollLeft;
    shown.view().setScroll(tab(), { x, y: viewport.scrollTop });
  }
  function restore() {
    const position = shown.view().scroll(tab());
    if (!viewport || !position || isLed()) return;
    const columns = codeColumns(viewport);
    for (const column of columns) column.scrollLeft = position.x;
    if (columns.length === 0) viewport.scrollLeft = position.x;
    viewport.scrollTop = position.y;
  }
  function onScroll() {
    cancelAnimationFrame(saving);
    saving = requestAnimationFrame(save);
  }
  onCleanup(() => {
    cancelAnimationFrame(saving);
    cancelAnimationFrame(restoring);
  });

  return {
    setViewport(element: HTMLElement) {
      viewport = element;
      // Scrolling in the viewer's own tree doesn't bubble, but can be caught on its way down.
      element.addEventListener("scroll", onScroll, true);
      restore();
    },
    onScroll,
    restoreSoon() {
      cancelAnimationFrame(restoring);
      restoring = requestAnimationFrame(restore);
    },
  };
}
