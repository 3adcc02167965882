/*
 * Draws a copy of the dragged item at the place and size that `sorting.dragged()` gives, in a
 * Portal outside the list. Nothing is drawn while no item is dragged.
 */
import { type JSX, Show } from "solid-js";
import { Portal } from "solid-js/web";
import type { Sorting } from "./sorting";
import "./sorting.css";

/** The picture of the dragged item, which follows the pointer along the list. */
export function DraggedPicture(props: { sorting: Sorting; children: (id: string) => JSX.Element }) {
  // Keyed by id, the content is rebuilt only for another item; movement changes just the four
  // styles.
  return (
    <Portal>
      <Show when={props.sorting.dragged()?.id} keyed>
        {(id) => (
          <div
            aria-hidden="true"
            data-component="dragged-picture"
            style={{
              left: `${props.sorting.dragged()?.left}px`,
              top: `${props.sorting.dragged()?.top}px`,
              width: `${props.sorting.dragged()?.width}px`,
              height: `${props.sorting.dragged()?.height}px`,
            }}
          >
            {props.children(id)}
          </div>
        )}
      </Show>
    </Portal>
  );
}
