const WHEEL_STEP = 50;

/** Where a strip scrolls to show the tab that was just opened; nothing when none was. */
export function nextTabListScrollLeft(input: {
  prevScrollWidth: number;
  scrollWidth: number;
  clientWidth: number;
  prevContextOpen: boolean;
  contextOpen: boolean;
}): number | undefined {
  if (input.scrollWidth <= input.prevScrollWidth) return undefined;
  if (!input.prevContextOpen && input.contextOpen) return 0;
  if (input.scrollWidth <= input.clientWidth) return undefined;
  return input.scrollWidth - input.clientWidth;
}

/** The chosen tab stays in sight, also when many come back at once with their session. */
function withChosenTab(strip: HTMLElement, left: number): number {
  const chosen = strip.querySelector("[data-selected]")?.getBoundingClientRect();
  if (!chosen) return left;
  const start = chosen.left - strip.getBoundingClientRect().left + strip.scrollLeft;
  return Math.max(Math.min(left, start), start + chosen.width - strip.clientWidth);
}

/** Keeps the side panel's strip at what was opened last, and lets an upright wheel move it sideways. */
export function createFileTabListSync(el: HTMLElement, contextOpen: () => boolean): () => void {
  let frame: number | undefined;
  let before = { prevScrollWidth: el.scrollWidth, prevContextOpen: contextOpen() };

  function update() {
    frame = undefined;
    const now = { scrollWidth: el.scrollWidth, contextOpen: contextOpen() };
    const left = nextTabListScrollLeft({ ...before, ...now, clientWidth: el.clientWidth });
    if (left !== undefined) el.scrollTo({ left: withChosenTab(el, left), behavior: "smooth" });
    before = { prevScrollWidth: now.scrollWidth, prevContextOpen: now.contextOpen };
  }
  const cancel = () => {
    if (frame !== undefined) cancelAnimationFrame(frame);
  };
  const observer = new MutationObserver(() => {
    cancel();
    frame = requestAnimationFrame(update);
  });
  observer.observe(el, { childList: true });

  const onWheel = (event: WheelEvent) => {
    if (Math.abs(event.deltaY) <= Math.abs(event.deltaX)) return;
    el.scrollLeft += event.deltaY > 0 ? WHEEL_STEP : -WHEEL_STEP;
    event.preventDefault();
  };
  el.addEventListener("wheel", onWheel, { passive: false });

  return () => {
    el.removeEventListener("wheel", onWheel);
    observer.disconnect();
    cancel();
  };
}
