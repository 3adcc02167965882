import { usePlatform } from "../../foundation/platform/context";
import { errorText } from "../../foundation/values";
import { showToast } from "../../kit/toast/toast";
import { useSDK } from "../../sync/bundles/contexts";
import { getSirenFromWorktree } from "../layout/company-folder";
import { absolutePath } from "./paths";

/** Shows the folder in which a file of the company lies, in the system's own window. */
export function useFolderOpener() {
  const sdk = useSDK();
  const platform = usePlatform();
  return async (path: string) => {
    const siren = getSirenFromWorktree(sdk.directory);
    // A workspace has no pieces.
    const company = siren && (await platform.getCompanyWorkingDir(siren).catch(() => undefined));
    const file = absolutePath(company || sdk.directory, path);
    const reason = await platform.openPath(file.replace(/[/\\][^/\\]*$/, "")).catch(errorText);
    if (!reason) return;
    // A program that failed may have told much more before.
    const description = `Impossible d'ouvrir le dossier: ${reason.trim().split("\n").at(-1)}`;
    showToast({ variant: "error", title: "Erreur", description });
  };
}
