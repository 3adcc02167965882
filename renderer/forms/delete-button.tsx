import { createSignal } from "solid-js";
import { TolvoButton } from "../kit/button/tolvo-button";
import { createTask } from "./task";

/** Deletes at the second press. */
export function DeleteButton(props: {
  /** Gives whether it was done. */
  remove: () => Promise<boolean>;
  /** A refused deletion has to be asked for anew. */
  startsOver?: boolean;
  size?: "small";
}) {
  const [isArmed, arm] = createSignal(false);
  const task = createTask();

  const remove = () =>
    task.start(async () => {
      const isDone = await props.remove();
      if (!isDone && props.startsOver) arm(false);
    });
  const label = () => {
    if (task.running()) return "Suppression...";
    return isArmed() ? "Confirmer" : "Supprimer";
  };
  return (
    <TolvoButton
      variant="destructive"
      size={props.size}
      disabled={task.running()}
      onClick={() => void (isArmed() ? remove() : arm(true))}
    >
      {label()}
    </TolvoButton>
  );
}
