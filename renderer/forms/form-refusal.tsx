import { Show } from "solid-js";
import { TolvoButton } from "../kit/button/tolvo-button";
import { refusalWay } from "./refusal-way";

/** Why a form wasn't taken, with the way on where there is one. */
export const FormRefusal = (props: { readonly reason: string | undefined }) => (
  <Show when={props.reason}>
    <span class="tolvo-canon-message" data-tone="critical" role="alert">
      {props.reason}
    </span>
    <Show when={refusalWay(props.reason)}>
      {(way) => <TolvoButton onClick={() => way().onClick()}>{way().label}</TolvoButton>}
    </Show>
  </Show>
);
