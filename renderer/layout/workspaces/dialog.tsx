/*
 * Asks for confirmation before a workspace is deleted or reset, after looking up its changed files
 * and its conversations. The answer picks the texts shown, and the confirmed action is handed to
 * the shared workspaces object.
 */
import { createResource, Show } from "solid-js";
import { useLanguage } from "../../foundation/language/context";
import { TolvoConfirmation } from "../../kit/dialog/confirmation";
import { useGlobalSDK } from "../../sync/bundles/contexts";
import type { Workspaces } from "./workspaces";

interface WorkspaceDialogProps {
  action: "delete" | "reset";
  directory: string;
  workspaces: Workspaces;
}

/** Says what becomes of a workspace's files and conversations before it is deleted or reset. */
export function WorkspaceDialog(props: WorkspaceDialogProps) {
  // Read once, so the dialog stays with the action and folder it was opened for.
  const { action, directory, workspaces } = props;
  const { client } = useGlobalSDK();
  const { t } = useLanguage();
  const name = workspaces.nameOf(directory);

  const [state] = createResource(async () => {
    try {
      // Both requests run together, and if either fails the status becomes "error" as a whole.
      const [{ data: changed = [] }, { data: sessions = [] }] = await Promise.all([
        client.file.status({ directory }),
        client.session.list({ directory }),
      ]);
      // The literal types matter: files becomes the last part of a translation key below.
      return { files: changed.length > 0 ? "dirty" : "clean", sessions: sessions.length } as const;
    } catch {
      return { files: "error", sessions: 0 } as const;
    }
  });

  function archived(count: number) {
    if (count === 0) return t("workspace.reset.archived.none");
    if (count === 1) return t("workspace.reset.archived.one");
    return t("workspace.reset.archived.many", { count });
  }
  // Not awaited here: the workspaces object marks the folder as busy and tells a failed removal or
  // reset itself.
  function act() {
    void (action === "delete" ? workspaces.remove(directory) : workspaces.reset(directory));
  }

  // Confirming is blocked until the status is known, but a failed lookup does not block it.
  return (
    <TolvoConfirmation
      title={t(`workspace.${action}.title`)}
      action={t(`workspace.${action}.button`)}
      disabled={state.loading}
      onConfirm={act}
    >
      <p>{t(`workspace.${action}.confirm`, { name })}</p>
      <p>
        <Show when={state()} fallback={t("workspace.status.checking")}>
          {(known) => (
            <>
              {t(`workspace.status.${known().files}`)}{" "}
              {action === "delete"
                ? t("workspace.delete.note", { branch: workspaces.branchOf(directory) ?? name })
                : `${archived(known().sessions)} ${t("workspace.reset.note")}`}
            </>
          )}
        </Show>
      </p>
    </TolvoConfirmation>
  );
}
