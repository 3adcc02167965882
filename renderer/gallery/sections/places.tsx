/*
 * Shows what a place displays when it has no content yet: waiting, failed, empty, and the loading
 * blocks.
 */
import { TolvoButton } from "../../kit/button/tolvo-button";
import { LoadingBlocks } from "../../kit/loading-blocks/loading-blocks";
import { PlaceState } from "../../kit/place-state/place-state";
import type { Section } from "../section";
import "./places.css";

/**
 * Each state gets a box of its own, so the four can be compared at once. The failed one also has a
 * title and passes a button as its child, while the others need just a message or nothing.
 */
const Places = () => (
  <div class="places">
    <div>
      <PlaceState state="waiting" message="Chargement de la base…" />
    </div>
    <div>
      <PlaceState
        state="failed"
        title="Impossible de charger la société"
        message="Le démarrage de la base a échoué."
      >
        <TolvoButton>Réessayer</TolvoButton>
      </PlaceState>
    </div>
    <div>
      <PlaceState state="empty" message="Choisissez un fichier à ouvrir" />
    </div>
    <div class="places-blocks">
      <LoadingBlocks />
    </div>
  </div>
);

export default { title: "Waiting and empty places", component: Places } satisfies Section;
