import { Show } from "solid-js";
import type { Reading } from "../data/reading";
import { TolvoButton } from "../kit/button/tolvo-button";
import { PlaceState } from "../kit/place-state/place-state";

/** Why there is nothing of a history to show, once its reading has failed. */
export const UnreadHistory = (props: { readonly reading: Pick<Reading, "failure" | "retry"> }) => (
  <Show when={props.reading.failure()}>
    {(reason) => (
      <PlaceState state="failed" title="Historique illisible" message={reason()}>
        <TolvoButton onClick={props.reading.retry}>Réessayer</TolvoButton>
      </PlaceState>
    )}
  </Show>
);
