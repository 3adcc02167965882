import { createSignal } from "solid-js";
import { TolvoButton } from "../kit/button/tolvo-button";
import type { Way } from "./ways";

/** Waits until the click before is answered. */
export function WayButton(props: { readonly way: Way }) {
  const [isGoing, setGoing] = createSignal(false);
  async function go() {
    setGoing(true);
    await props.way.go();
    setGoing(false);
  }
  return (
    <TolvoButton size="small" disabled={isGoing()} onClick={() => void go()}>
      {props.way.label}
    </TolvoButton>
  );
}
