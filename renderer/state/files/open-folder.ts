import { usePlatform } from "../../foundation/platform/context";
import { errorText } from "../../foundation/values";
import { showToast } from "../../kit/toast/toast";
import { useSDK } from "../../sync/bundles/contexts";
import { getSirenFromWorktree } from "../layout/company-folder";
import { absolutePath } from "./paths";

/** Opens what stands at a place of the company in the system's own programs. */
function useOpener(what: string, placeOf: (file: string) => string) {
  const sdk = useSDK();
  const platform = usePlatform();
  return async (path: string) => {
    const siren = getSirenFromWorktree(sdk.directory);
    // A workspace has no pieces.
    const company = siren && (await platform.getCompanyWorkingDir(siren).catch(() => undefined));
    const file = absolutePath(company || sdk.directory, path);
    const reason = await platform.openPath(placeOf(file)).catch(errorText);
    if (!reason) return;
    // A program that failed may have told much more before.
    const description = `Impossible d'ouvrir ${what}: ${reason.trim().split("\n").at(-1)}`;
    showToast({ variant: "error", title: "Erreur", description });
  };
}

/** Shows the folder in which a file of the company lies. */
export const useFolderOpener = () =>
  useOpener("le dossier", (file) => file.replace(/[/\\][^/\\]*$/, ""));

/** Shows a file of the company where it can be printed and saved elsewhere. */
export const useFileOpener = () => useOpener("le fichier", (file) => file);
