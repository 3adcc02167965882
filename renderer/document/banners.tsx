/*
 * Shows the notices at the head of a piece that is derived, rejected, reversed or locked. The
 * banners hold no state: their props decide which sentences and buttons appear, and the buttons
 * either call a handler from the props or announce the piece to open. The label for booking again
 * is exported so that the toast after a reversal uses the same words.
 */
import { For, Show } from "solid-js";
import { natureLabel } from "../../platform/accounting/records/labels";
import type { DocumentRecord, LinkedPiece } from "../../platform/accounting/records/pieces";
import { Alert } from "../forms/alert";
import { announce } from "../foundation/window-events";
import { formatAmount } from "../tables/amount";

const open = (doc_id: string) => announce("tolvo-open-document", { doc_id });

/** Says that another piece decides on this one, and leads there. */
export const ParentPilotedBanner = (props: { readonly parents: readonly LinkedPiece[] }) => (
  <Alert icon="link" title="Pièce dérivée">
    <p>
      Cette pièce est pilotée par sa pièce parente. Sa validation et sa suppression doivent être
      effectuées depuis le document parent.
    </p>
    <For each={props.parents}>
      {({ id, nature }) => (
        <button type="button" class="tolvo-canon-alert-link" onClick={() => open(id)}>
          {props.parents.length > 1 ? `Ouvrir ${natureLabel(nature)}` : "Ouvrir la pièce parente"}
        </button>
      )}
    </For>
  </Alert>
);

/**
 * Covers two outcomes of a rejection: a piece whose content is counted through another one gets a
 * reassuring notice, any other the critical one.
 */
export const RejectedBanner = (props: { readonly document: DocumentRecord }) => {
  // Shared by both notices. A reason that is missing or only blanks leaves out the whole
  // paragraph.
  const Reason = () => (
    <Show when={props.document.metadata.rejection_reason?.trim()}>
      {(reason) => <p>Motif&nbsp;: {reason()}</p>}
    </Show>
  );
  // In the notice for a piece counted elsewhere, the line on the remaining amount needs more than
  // 0: null, 0 and negative amounts leave it out.
  return (
    <Show
      when={props.document.counts_elsewhere}
      fallback={
        <Alert icon="circle-x" title="Document rejeté" tone="critical">
          <p>
            Cette pièce est classée dans les rejetées et ne bloque plus le workflow. Les écritures
            éventuelles restent visibles pour audit.
          </p>
          <Reason />
        </Alert>
      }
    >
      <Alert icon="circle-check" title="Pièce déjà comptée">
        <p>Ce qu’elle dit est déjà dans vos comptes, par une autre pièce.</p>
        <Show when={(props.document.left_to_pay ?? 0) > 0}>
          <p>Il reste {formatAmount(props.document.left_to_pay)}&nbsp;€ à encaisser.</p>
        </Show>
        <Reason />
      </Alert>
    </Show>
  );
};

export const BOOK_AGAIN = "Comptabiliser à nouveau";

/** Nothing else asks for a piece that was taken back. */
export const ReversedBanner = (props: {
  /** Leads to the invoice that stands for it. */
  readonly replacement: { readonly label: string; readonly start: () => void } | undefined;
  /**
   * Does two things: it adds the button for booking again, and it picks the wording next to a
   * replacement. With both props set, both buttons appear; without this one, the text only says
   * that another invoice may replace this one.
   */
  readonly onBookAgain: (() => void) | undefined;
}) => (
  <Alert icon="rotate-ccw" title="Pièce contrepassée">
    <Show
      when={props.replacement}
      fallback={
        <p>
          Cette pièce n'est plus dans vos comptes. Corrigez-la, ou comptabilisez-la à nouveau telle
          quelle.
        </p>
      }
    >
      {(way) => (
        <>
          <p>
            Cette facture n'est plus dans vos comptes.{" "}
            {props.onBookAgain
              ? "Une autre la remplace, avec la TVA\u00a0: établissez-la ici, ou ajoutez-la aux pièces."
              : "Une autre peut la remplacer."}
          </p>
          <button type="button" class="tolvo-canon-alert-link" onClick={() => way().start()}>
            {way().label}
          </button>
        </>
      )}
    </Show>
    <Show when={props.onBookAgain}>
      {(onBookAgain) => (
        <button type="button" class="tolvo-canon-alert-link" onClick={() => onBookAgain()()}>
          {BOOK_AGAIN}
        </button>
      )}
    </Show>
  </Alert>
);

/** Why a row that was opened can't be changed, with the way that is left. */
export const EditLockedBanner = (props: {
  /**
   * Shown as it is given, so it has to be a full sentence for the user.
   */
  readonly reason: string;
  /**
   * When undefined, the banner gives the reason alone, without a button.
   */
  readonly way: { readonly label: string; readonly start: () => void } | undefined;
}) => (
  <Alert icon="lock" title="Édition bloquée">
    <p>{props.reason}</p>
    <Show when={props.way}>
      {(way) => (
        <button type="button" class="tolvo-canon-alert-link" onClick={() => way().start()}>
          {way().label}
        </button>
      )}
    </Show>
  </Alert>
);
