/*
 * Lists a folder's archived sessions in a searchable dialog and lets one be brought back. The list
 * is fetched from the server when the dialog is created and goes to the shared restore dialog,
 * which searches and draws it; restoring is done by the function the caller hands in.
 */
import { createResource } from "solid-js";
import { tellFailure } from "../../../forms/failure";
import { useLanguage } from "../../../foundation/language/context";
import { TolvoButton } from "../../../kit/button/tolvo-button";
import { useDialog } from "../../../kit/dialog/stack";
import { sessionTitle } from "../../../state/sessions/appearance";
import { filterArchivedSessions } from "../../../state/sessions/filters";
import { useGlobalSync } from "../../../sync/bundles/contexts";
import { errorMessage } from "../../../sync/requests/server-error";
import type { SessionOperations } from "../../sessions/operations";
import { RestoreRow, SearchableRestoreDialog } from "../picker-dialog";

/** Sessions that left the sidebar, the last one first. */
export function DialogArchivedSessions(props: {
  worktree: string;
  onRestore: SessionOperations["unarchiveSession"];
}) {
  const sync = useGlobalSync();
  const dialog = useDialog();
  const { intl, t } = useLanguage();
  // Without a source the resource loads once per dialog, which suffices because a restore closes
  // the dialog.
  const [sessions] = createResource(async () => {
    try {
      const { worktree: directory } = props;
      const { data = [] } = await sync
        .client(directory)
        .session.list({ directory, roots: true, archived: true });
      // Sessions with a parent or without an archive time are sieved out here, whatever the answer
      // holds.
      return data
        .filter(({ parentID, time }) => !parentID && time.archived)
        .sort((a, b) => (b.time.archived ?? 0) - (a.time.archived ?? 0));
    } catch (error) {
      // Returning an empty list after this keeps the resource out of its error state, in which
      // reading sessions() would throw.
      tellFailure(
        errorMessage(error, "Erreur inconnue", t),
        "Impossible de charger les sessions archivées",
      );
      return [];
    }
  });
  return (
    <SearchableRestoreDialog
      title="Sessions archivées"
      placeholder="Rechercher une session..."
      items={sessions() ?? []}
      loading={sessions.loading}
      emptyText="Aucune session archivée"
      filter={filterArchivedSessions}
      row={(session) => (
        <RestoreRow
          label={sessionTitle(session.title, t) || session.id.slice(0, 8)}
          description={new Date(session.time.archived ?? 0).toLocaleDateString(intl())}
        >
          <TolvoButton
            variant="secondary"
            size="small"
            onClick={async () => {
              // The dialog waits for the restore and closes after it; if the promise rejects, it
              // stays open.
              await props.onRestore(session);
              dialog.close();
            }}
          >
            Restaurer
          </TolvoButton>
        </RestoreRow>
      )}
    />
  );
}
