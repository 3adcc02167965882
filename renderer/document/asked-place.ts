import { createSignal } from "solid-js";

/** A row of a piece that somebody wants to see, and the movement in it that he wants to explain. */
interface Place {
  readonly docId: string;
  readonly section: string;
  readonly movement?: string | undefined;
}

/** Kept until the piece is on screen, however long that takes. */
const [asked, setAsked] = createSignal<Place>();

export const leadToPlace = (place: Place) => void setAsked(place);

/** Where to go in a piece that is on screen now. */
export function takeAskedPlace(docId: string): Place | undefined {
  const place = asked();
  if (place?.docId !== docId) return undefined;
  setAsked(undefined);
  return place;
}
