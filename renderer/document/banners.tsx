import { For, Show } from "solid-js";
import { natureLabel } from "../../platform/accounting/records/labels";
import type { DocumentRecord, LinkedPiece } from "../../platform/accounting/records/pieces";
import { announce } from "../foundation/window-events";
import { OutlineIcon } from "../kit/icons/outline-icon";

const open = (doc_id: string) => announce("tolvo-open-document", { doc_id });

/** Says that another piece decides on this one, and leads there. */
export const ParentPilotedBanner = (props: { readonly parents: readonly LinkedPiece[] }) => (
  <div class="tolvo-canon-alert">
    <OutlineIcon name="link" />
    <div>
      <p class="tolvo-canon-alert-title">Pièce dérivée</p>
      <p>
        Cette pièce est pilotée par sa pièce parente. Sa validation et sa suppression doivent être
        effectuées depuis le document parent.
      </p>
      <For each={props.parents}>
        {({ id, nature }) => (
          <button type="button" class="tolvo-canon-link" onClick={() => open(id)}>
            {props.parents.length > 1 ? `Ouvrir ${natureLabel(nature)}` : "Ouvrir la pièce parente"}
          </button>
        )}
      </For>
    </div>
  </div>
);

export const RejectedBanner = (props: { readonly document: DocumentRecord }) => (
  <div class="tolvo-canon-alert" data-tone="critical">
    <OutlineIcon name="circle-x" />
    <div>
      <p class="tolvo-canon-alert-title">Document rejeté</p>
      <p>
        Cette pièce est classée dans les rejetées et ne bloque plus le workflow. Les écritures
        éventuelles restent visibles pour audit.
      </p>
      <Show when={props.document.metadata.rejection_reason?.trim()}>
        {(reason) => <p>Motif : {reason()}</p>}
      </Show>
    </div>
  </div>
);

export const EditLockedBanner = (props: { readonly reasons: readonly string[] }) => (
  <div class="tolvo-canon-alert" data-tone="warning">
    <OutlineIcon name="lock" />
    <div>
      <p class="tolvo-canon-alert-title">Édition bloquée</p>
      <For each={props.reasons}>{(reason) => <p>{reason}</p>}</For>
    </div>
  </div>
);
