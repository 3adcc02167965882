import { type ParentProps, Show } from "solid-js";
import { Splash } from "../marks/marks";
import "./place-state.css";

interface PlaceStateProps extends ParentProps {
  state: "waiting" | "failed" | "empty";
  title?: string | undefined;
  message?: string | undefined;
}

/**
 * What stands in a place that has nothing to show yet, or nothing at all. Its children are the buttons
 * below the text.
 */
export function PlaceState(props: PlaceStateProps) {
  return (
    <div
      role={props.state === "failed" ? "alert" : "status"}
      data-component="place-state"
      data-state={props.state}
    >
      <Show when={props.state !== "empty"}>
        <Splash />
      </Show>
      <Show when={props.title}>
        <p data-slot="place-state-title">{props.title}</p>
      </Show>
      <Show when={props.message}>
        <p data-slot="place-state-message">{props.message}</p>
      </Show>
      <Show when={props.children}>
        <div data-slot="place-state-actions">{props.children}</div>
      </Show>
    </div>
  );
}
