/*
 * Offers a button that lets the user pick a zip archive, has the platform open it as a company,
 * and passes that company's siren to the parent.
 */
import { createTask } from "../../forms/task";
import { usePlatform } from "../../foundation/platform/context";
import { announce } from "../../foundation/window-events";
import { TolvoButton } from "../../kit/button/tolvo-button";

/** Makes a company from its archive, as on a new computer. */
export function OpenBackup(props: { onOpened: (siren: string) => void }) {
  const platform = usePlatform();
  const task = createTask("Ouverture impossible");

  const open = () =>
    task.start(async () => {
      const picked = await platform.openFilePickerDialog({
        title: "Ouvrir une sauvegarde",
        extensions: ["zip"],
      });
      // The picker may answer with a list or a single path; without a path the task ends quietly.
      const path = Array.isArray(picked) ? picked[0] : picked;
      if (!path) return;
      const { siren } = await platform.openBackup(path);
      // Announced first, so that listeners start reading their lists again before the parent
      // switches company.
      announce("companies-changed");
      props.onOpened(siren);
    });

  return (
    <TolvoButton variant="secondary" disabled={task.running()} onClick={() => void open()}>
      {task.running() ? "Ouverture..." : "Ouvrir une sauvegarde"}
    </TolvoButton>
  );
}
