import { createSignal } from "solid-js";
import { TolvoButton } from "../kit/button/tolvo-button";
import { createTask } from "./task";

/** The second press of a double click is no answer. */
const SHORTEST_THOUGHT = 500;

/** Deletes at the second press. */
export function DeleteButton(props: {
  /** Gives whether it was done. */
  remove: () => Promise<boolean>;
  /** A refused deletion has to be asked for anew. */
  startsOver?: boolean;
  size?: "small";
}) {
  const [isArmed, arm] = createSignal(false);
  let armedAt = 0;
  const task = createTask();

  const remove = () =>
    task.start(async () => {
      const isDone = await props.remove();
      if (!isDone && props.startsOver) arm(false);
    });
  function press() {
    if (!isArmed()) armedAt = performance.now();
    else if (performance.now() - armedAt >= SHORTEST_THOUGHT) return void remove();
    arm(true);
  }
  const label = () => {
    if (task.running()) return "Suppression...";
    return isArmed() ? "Confirmer" : "Supprimer";
  };
  return (
    <TolvoButton variant="destructive" size={props.size} disabled={task.running()} onClick={press}>
      {label()}
    </TolvoButton>
  );
}
