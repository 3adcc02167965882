import { Show } from "solid-js";
import { closedBooks } from "../data/plain-reason";
import { announce } from "../foundation/window-events";
import { TolvoButton } from "../kit/button/tolvo-button";

/** Why a form wasn't taken, with the way on where there is one. */
export const FormRefusal = (props: { readonly reason: string | undefined }) => (
  <Show when={props.reason}>
    <span class="tolvo-canon-message" data-tone="critical" role="alert">
      {props.reason}
    </span>
    <Show when={props.reason === closedBooks}>
      <TolvoButton onClick={() => announce("tolvo-reconnect")}>Reconnecter</TolvoButton>
    </Show>
  </Show>
);
