import type { ParentProps } from "solid-js";
import { announce } from "../foundation/window-events";

/** Leads to another piece, wherever the window shows pieces. */
export const PieceLink = (props: ParentProps<{ readonly docId: string }>) => (
  <button
    type="button"
    class="tolvo-canon-link"
    onClick={() => announce("tolvo-open-document", { doc_id: props.docId })}
  >
    {props.children}
  </button>
);
