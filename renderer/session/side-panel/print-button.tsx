import { TolvoIconButton } from "../../kit/button/tolvo-icon-button";
import { useFileOpener } from "../../state/files/open-folder";

/** The display of PDFs has neither, but in its menu of a right click. */
export function PrintButton(props: { readonly path: string }) {
  const openFile = useFileOpener();
  return (
    <TolvoIconButton
      icon="printer"
      aria-label="Imprimer ou enregistrer"
      title="Imprimer ou enregistrer"
      onClick={() => void openFile(props.path)}
    />
  );
}
