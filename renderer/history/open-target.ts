/*
 * Turns a target into a window event, chosen by the word that stands before its colon and slashes.
 */
import { announce } from "../foundation/window-events";

/** Shows the piece, return or file that an action was about. */
export function openTarget(target: string) {
  // Without such a word the kind is undefined, and the whole target goes out as a review item.
  const [, kind, place = ""] = /^(\w+):\/\/(.*)$/.exec(target) ?? [];
  if (kind === "document") {
    const [doc_id = "", section] = place.split("#");
    // An empty document id announces nothing.
    if (doc_id) announce("tolvo-open-document", { doc_id, ...(section && { section }) });
  } else if (kind === "declaration") {
    const [periodId = "", formCode = ""] = place.split("/");
    announce("tolvo-open-declarations", { periodId, formCode });
  } else if (kind === "file") {
    announce("openfile", { path: place });
  } else {
    announce("tolvo-open-review-item", { target });
  }
}
