import { createEffect, onCleanup, onMount } from "solid-js";
import { firstFocusable } from "../kit/focusable";
import type { PieceDesk } from "./piece-desk";

/** Brings into sight the row that somebody was led to, and in it the payment that he is to explain. */
export function leadToRow(
  desk: Pick<PieceDesk, "focused" | "askedMovement">,
  pane: () => HTMLElement | undefined,
): void {
  let sizes: ResizeObserver | undefined;
  const letGo = () => sizes?.disconnect();
  onCleanup(letGo);
  onMount(() => {
    // Whoever goes on by himself is led no further.
    for (const step of ["wheel", "pointerdown", "keydown"]) {
      pane()?.addEventListener(step, letGo, { passive: true });
    }
  });
  createEffect(() => {
    const isPayment = desk.askedMovement() !== undefined;
    const focused = desk.focused();
    if (!focused) return;
    const find = () => pane()?.querySelector(`[data-document-section-id="${focused}"]`);
    letGo();
    const own = new ResizeObserver(() => {
      // Its tab isn't in sight yet.
      if (!pane()?.clientHeight) return;
      const row = find();
      const isHigh = (row?.clientHeight ?? 0) > (pane()?.clientHeight ?? 0);
      const asked = row?.querySelector(".statement-asked");
      const block = isHigh && !asked ? "start" : "center";
      (asked ?? row)?.scrollIntoView({ block, behavior: "smooth" });
      // An answer took its button away: who looks for a place for the focus would scroll back there.
      if (row && document.activeElement === document.body) {
        firstFocusable(row)?.focus({ preventScroll: true });
      }
      // A payment to explain may still be on its way into the list.
      if (asked || !isPayment) own.disconnect();
    });
    sizes = own;
    // Its row is drawn again where the history or the page stood in its place.
    queueMicrotask(() => {
      const row = own === sizes && find();
      if (row) own.observe(row);
    });
  });
}
