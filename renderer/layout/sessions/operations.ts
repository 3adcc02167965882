/*
 * Carries out what the user asks of sessions and projects. Steps through the session list, by
 * offset or by unseen count, end in `open`, which asks for the messages and then navigates.
 * Archiving, deleting and restoring run through `told`, which turns their outcome into a toast or
 * a failure notice. Beside these, a listener on server events leaves sessions that were removed
 * elsewhere, and checks the routed one again after each reconnection.
 */
import { onCleanup } from "solid-js";
import type { Session } from "../../../platform/agent-server/client";
import { tellFailure } from "../../forms/failure";
import { useLanguage } from "../../foundation/language/context";
import type { Translate } from "../../i18n/template";
import { showToast } from "../../kit/toast/toast";
import { useLayout } from "../../state/layout/context";
import { useNotification } from "../../state/notifications/context";
import { sessionTitle } from "../../state/sessions/appearance";
import { createSessionRemoval } from "../../state/sessions/removal";
import { useGlobalSDK, useGlobalSync } from "../../sync/bundles/contexts";
import { errorMessage, isNotFound } from "../../sync/requests/server-error";
import { mergeSession } from "../../sync/stores/session-list";
import type { ProjectNavigation } from "../navigation/open-project";
import type { Place } from "../navigation/place";
import type { SessionPrefetcher } from "../prefetch/prefetcher";
import { nextMatching, stepAround } from "./moves";

/** Tells in French how an operation on a session ended. */
async function told(
  t: Translate,
  name: string,
  done: string,
  failed: string,
  work: () => Promise<unknown>,
) {
  try {
    // Exactly `false` ends without a message; any other result, `undefined` included, counts as
    // done.
    if ((await work()) === false) return;
    showToast({ variant: "success", title: done, description: name });
  } catch (error) {
    const description = errorMessage(error, "Erreur inconnue", t);
    tellFailure(description, failed);
  }
}

/** Moves between the listed sessions and projects, and what the sidebar does with a session. */
export function createSessionOperations(
  { params, currentSessions, currentProject, currentDir }: Place,
  navigation: ProjectNavigation,
  prefetcher: SessionPrefetcher,
) {
  const layout = useLayout();
  const sync = useGlobalSync();
  const notification = useNotification();
  const removal = createSessionRemoval(sync);
  const { t } = useLanguage();
  const nameOf = ({ title }: Session) => sessionTitle(title, t);
  const { event } = useGlobalSDK();

  /** Nobody tells what was deleted or archived while the connection was broken. */
  async function leaveIfGone() {
    const { id: sessionID } = params;
    // A page that shows none may have no folder either.
    if (!sessionID) return;
    // The listed session is needed for its own `directory`, which picks the client to ask.
    const session = sync.child(currentDir())[0].session.find(({ id }) => id === sessionID);
    if (!session) return;
    try {
      const { data } = await sync.client(session.directory).session.get({ sessionID: session.id });
      if (data.time.archived) removal.leaveRemoved(data);
    } catch (error) {
      // Only a not-found answer shows that the session is gone. After other errors, such as a
      // failed connection, the page stays as it is.
      if (isNotFound(error)) removal.leaveRemoved(session);
    }
  }
  onCleanup(
    event.listen(({ details }) => {
      if (details.type === "server.connected") void leaveIfGone();
      const isDeleted = details.type === "session.deleted";
      // Past this line the event is a deletion or an update, and both carry the session in `info`.
      if (!isDeleted && details.type !== "session.updated") return;
      const { info } = details.properties;
      // One that works on in the archive is left once.
      const isArchived = info.time.archived !== undefined && info.id === params.id;
      // A deletion is passed on whichever session it concerns, an update only if it concerns the
      // routed one.
      if (isDeleted || isArchived) removal.leaveRemoved(info);
    }),
  );

  // Gives -1 when no session is routed or the routed one is not listed; `stepAround` and
  // `nextMatching` both take that as having no place yet.
  const routed = () => currentSessions().findIndex(({ id }) => id === params.id);

  function open(index: number) {
    const session = currentSessions()[index];
    // For an empty list `stepAround` gives 0 or -1, and neither place holds a session.
    if (!session) return;
    prefetcher.prefetch(session, "high");
    prefetcher.warmAround(currentSessions(), index);
    navigation.navigateToSession(session);
  }

  return {
    navigateSessionByOffset(offset: -1 | 1) {
      open(stepAround(currentSessions().length, routed(), offset));
    },
    navigateSessionByUnseen(offset: -1 | 1) {
      const sessions = currentSessions();
      const isUnseen = (index: number) =>
        notification.session.unseenCount(sessions[index]?.id ?? "") > 0;
      // The routed session is tried last, so it is opened again only when no other has anything
      // unseen.
      const found = nextMatching(sessions.length, routed(), offset, isUnseen);
      if (found !== undefined) open(found);
    },
    navigateProjectByOffset(offset: -1 | 1) {
      const projects = layout.projects.list();
      // Without a current project the root is worked out from the folder. If there is no folder
      // either, no project matches, the index is -1, and the step lands on the first project going
      // forward or the last going back.
      const root =
        currentProject()?.worktree ??
        (currentDir() ? navigation.projectRoot(currentDir()) : undefined);
      const index = projects.findIndex(({ worktree }) => worktree === root);
      const target = projects[stepAround(projects.length, index, offset)];
      if (!target) return;
      sync.child(target.worktree);
      void navigation.openProject(target.worktree);
    },
    archiveSession: (session: Session) =>
      told(t, nameOf(session), "Session archivée", "Archivage échoué", () =>
        removal.archive(session),
      ),
    deleteSession: (session: Session) =>
      told(t, nameOf(session), "Session supprimée", "Suppression échouée", () =>
        removal.remove(session),
      ),
    // Unlike the two above, this talks to the client of the session's own folder. An error thrown
    // by any of its steps reaches `told` and is shown as a failed restoration.
    unarchiveSession: (session: Session) =>
      told(t, nameOf(session), "Session restaurée", "Restauration échouée", async () => {
        const { directory, id: sessionID } = session;
        const { data } = await sync
          .client(directory)
          .session.update({ directory, sessionID, time: { archived: 0 } });
        // Awaited before the merge, so that the restored session is added to the list the reload
        // brought and not to the one before it.
        await sync.project.loadSessions(directory, { fresh: true });
        // It may be older than those that are listed.
        mergeSession(sync.loadedSessions(directory), data);
      }),
  };
}

export type SessionOperations = ReturnType<typeof createSessionOperations>;
