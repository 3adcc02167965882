/*
 * Makes the sidebar rows for a folder's conversations. The synced store holds the latest ones;
 * during a search the list from the server is merged in, then all are sorted and filtered by
 * title. createSessionList returns a function that gives a count and a way to build the rows, and
 * createSessionRows wraps this in a section that can be closed. The returned functions read
 * reactive state, so they must be called where it is tracked, as in the sidebar's memo.
 */
import type { Session } from "../../../../platform/agent-server/client";
import { useLanguage } from "../../../foundation/language/context";
import { announce } from "../../../foundation/window-events";
import { TolvoConfirmation } from "../../../kit/dialog/confirmation";
import { useDialog } from "../../../kit/dialog/stack";
import { LoadingBlocks } from "../../../kit/loading-blocks/loading-blocks";
import { DropdownMenu } from "../../../kit/menu/menus";
import { findsWords, wordsText } from "../../../kit/plain-text";
import type { TreeRow } from "../../../kit/tree/rows";
import { useLayout } from "../../../state/layout/context";
import { sessionTitle } from "../../../state/sessions/appearance";
import { compareSessionsByRecency, isRootVisibleSession } from "../../../state/sessions/order";
import { useGlobalSync } from "../../../sync/bundles/contexts";
import { useShell } from "../../shell";
import type { OpenRows } from "../open-rows";
import { folderIcon } from "../pieces/rows";
import { DialogArchivedSessions } from "./archived-sessions";
import { createSearchedSessions } from "./searched-sessions";
import { SessionLink } from "./session-link";
import { createSessionMarks } from "./session-state";

const SECTION = "session";
const MORE = 5;

/** With its folder: a drawn row keeps its address, and conversations of a deleted workspace move. */
export const sessionRowID = (slug: string, id: string | undefined) => `session:${slug}/${id}`;

/** The conversations of a folder that a search leaves, and the lines that stand for them. */
export function createSessionList(worktree: string, slug: string, search: () => string) {
  const sync = useGlobalSync();
  const [folder, setFolder] = sync.child(worktree);
  const { sessions: operations, prefetcher, place } = useShell();
  const layout = useLayout();
  const dialog = useDialog();
  const { t } = useLanguage();
  const markOf = createSessionMarks(folder);
  const searched = createSearchedSessions(worktree, search);

  // Loads ahead what may be opened next: the session itself, then its neighbours, the nearer ones
  // first. For index 3 these are 4, 2, 5 and 1; past either end the lookup gives undefined and is
  // skipped.
  function approach(session: Session, list: readonly Session[]) {
    const known = place.currentSessions();
    // The order of the current sessions counts if the session is among them, else that of the
    // rows, which holds it because the row was made from that same list.
    const neighbours = known.some(({ id }) => id === session.id) ? known : list;
    const index = neighbours.findIndex(({ id }) => id === session.id);
    prefetcher.prefetch(session, "high");
    for (const distance of [1, 2]) {
      for (const near of [neighbours[index + distance], neighbours[index - distance]]) {
        if (near) prefetcher.prefetch(near, "high");
      }
    }
  }

  const confirmDeletion = (session: Session) =>
    dialog.show(() => (
      <TolvoConfirmation
        title="Supprimer la session"
        action="Supprimer"
        onConfirm={() => void operations.deleteSession(session)}
      >
        <p>{`Supprimer "${sessionTitle(session.title, t)}"\u00a0? Cette action est irréversible.`}</p>
      </TolvoConfirmation>
    ));

  function loadMore() {
    // The limit is raised in the store before the load, which is handed the folder but no number.
    // From 10 it goes to 15.
    setFolder("limit", (limit) => limit + MORE);
    void sync.project.loadSessions(worktree);
  }

  const sessionRow = (session: Session, list: readonly Session[]): TreeRow => ({
    id: sessionRowID(slug, session.id),
    level: 1,
    label: sessionTitle(session.title, t),
    isActive: place.params.dir === slug && place.params.id === session.id,
    draw: (attributes) => (
      <SessionLink
        session={session}
        slug={slug}
        mark={markOf(session)}
        attributes={attributes}
        onApproach={() => approach(session, list)}
        onOpen={() => {
          layout.mobileSidebar.hide();
          announce("tolvo-show-conversation");
        }}
      />
    ),
    // Archiving runs at once, as it can be undone from the archived list; deleting asks first.
    menu: () => (
      <>
        <DropdownMenu.Item onSelect={() => void operations.archiveSession(session)}>
          {t("common.archive")}
        </DropdownMenu.Item>
        <DropdownMenu.Separator />
        <DropdownMenu.Item data-tone="critical" onSelect={() => confirmDeletion(session)}>
          {t("common.delete")}
        </DropdownMenu.Item>
      </>
    ),
  });

  return () => {
    const query = search();
    const latest = folder.session.filter((session) => isRootVisibleSession(session, worktree));
    const known = new Set(latest.map(({ id }) => id));
    // A session found in both places is taken from the store, whose copy follows changes. The
    // spread makes a new array, so sorting leaves the store's own order alone.
    const listed = [...latest, ...searched().filter(({ id }) => !known.has(id))].sort(
      compareSessionsByRecency,
    );
    const isFound = findsWords(query);
    // Holds for an empty query too, so without a search all stay. A session without a title is
    // matched as empty text.
    const kept = "session".includes(query)
      ? listed
      : listed.filter(({ title }) => isFound(wordsText(title ?? "")));

    const isComplete = folder.status === "complete";
    // Before the folder is complete, the note is drawn as four loading blocks; afterwards
    // spreading false adds nothing and the label stands.
    const note = (label: string): TreeRow => ({
      id: `session:note:${slug}`,
      level: 1,
      kind: "note",
      label,
      ...(!isComplete && { span: 4, text: () => <LoadingBlocks count={4} /> }),
    });
    // Measured against all listed sessions, not those the search keeps: 12 in total and 5 listed
    // means more, even if one title matches. While more can be loaded, no note claims that there
    // is none.
    const hasMore = folder.sessionTotal > listed.length;
    // A function, so that a closed section gets its count without building any rows.
    const rows = (): TreeRow[] => [
      ...kept.map((session) => sessionRow(session, kept)),
      ...(kept.length === 0 && !hasMore
        ? [note(isComplete ? "Aucune session" : "Chargement...")]
        : []),
      ...(hasMore
        ? [
            {
              id: `session:more:${slug}`,
              level: 1,
              label: t("common.loadMore"),
              // In line with the titles, which stand beside their marks.
              icon: () => <span class="session-link-mark" />,
              onPress: loadMore,
            },
          ]
        : []),
    ];
    return { count: kept.length, rows };
  };
}

/** The section of a company's conversations, as the lines that are on show. */
export function createSessionRows(
  worktree: string,
  slug: string,
  open: OpenRows,
  search: () => string,
) {
  const list = createSessionList(worktree, slug, search);
  const { sessions: operations } = useShell();
  const dialog = useDialog();
  return (): TreeRow[] => {
    const { count, rows } = list();
    // A search that finds no conversation hides the section, unless the query is part of its name.
    // An empty query is, so without a search it stands even at zero.
    if (!"sessions".includes(search()) && count === 0) return [];
    const isOpen = open.isOpen(SECTION);
    const section: TreeRow = {
      id: SECTION,
      level: 0,
      kind: "section",
      label: "Sessions",
      icon: folderIcon(isOpen),
      count,
      isOpen,
      onPress: () => open.toggle(SECTION),
      menu: () => (
        <DropdownMenu.Item
          onSelect={() =>
            dialog.show(() => (
              <DialogArchivedSessions worktree={worktree} onRestore={operations.unarchiveSession} />
            ))
          }
        >
          Sessions archivées
        </DropdownMenu.Item>
      ),
    };
    return isOpen ? [section, ...rows()] : [section];
  };
}
