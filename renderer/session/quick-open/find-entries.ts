import { untrack } from "solid-js";
import { AnalyticsFiles, analyticsDisplayTitle } from "../../analytics/files/files";
import { useDatabase } from "../../data/context";
import { booksVersion } from "../../data/known";
import { normalizeTolvoPiecePath, tolvoPieceNavigatorPath } from "../../data/pieces/navigator-path";
import { buildTolvoPiecesQuery } from "../../data/pieces/pieces-sql";
import { pieceSearchText, pieceTitle } from "../../data/pieces/search-text";
import { docFromTab } from "../../data/tabs";
import type { WorkContext } from "../../data/work-context/work-context";
import { useLanguage } from "../../foundation/language/context";
import { usePlatform } from "../../foundation/platform/context";
import { useFile } from "../../state/files/context";
import { useSDK } from "../../sync/bundles/contexts";
import { getFilename } from "../../sync/requests/path-names";
import { formatAmount } from "../../tables/amount";
import { formatDisplay } from "../../tables/date-field/days";
import type { PanelTabs } from "../side-panel/panel-tabs";
import { limitByGroup, matches, type OpenEntry, uniqueEntries } from "./entries";

/** The latest that match: they stand before the pieces, which hundreds of them would hide. */
const MOST_SESSIONS = 20;

const ELSEWHERE = "Pièces hors de la période";

/** The path of a piece's tab, where that names one. */
function pieceFile(tab: string): string | undefined {
  const address = docFromTab(tab)?.url;
  return address?.includes("://") ? undefined : address;
}

/** What is searched: all that the books know with the sessions, or any file of the folder. */
export type SearchScope = "all" | "files";

/** Searches what a session can open. */
export function createEntrySearch(panelTabs: PanelTabs, scope: SearchScope) {
  const { directory, client } = useSDK();
  const { t } = useLanguage();
  const platform = usePlatform();
  const database = useDatabase();
  const file = useFile();

  const toFile = (path: string): OpenEntry => ({
    kind: "file",
    id: path,
    title: path,
    group: t("palette.group.files"),
  });
  const recentFiles = () =>
    [panelTabs.activeFileTab(), ...panelTabs.openedTabs()]
      .flatMap((tab) => (tab && (file.pathFromTab(tab) ?? pieceFile(tab))) || [])
      .map(toFile);
  async function rootFiles(): Promise<OpenEntry[]> {
    await file.tree.list("");
    return file.tree
      .children("")
      .filter(({ type }) => type === "file")
      .map(({ path }) => toFile(path))
      .sort((a, b) => a.id.localeCompare(b.id));
  }

  async function pieces(context: WorkContext, group: string): Promise<OpenEntry[]> {
    const files = await database.query(buildTolvoPiecesQuery(context));
    return files.flatMap(({ storage_url, filename, ...known }) => {
      const id = normalizeTolvoPiecePath(storage_url ?? "");
      const title = filename || getFilename(id);
      const { third_party, day, amount } = known;
      const filed = tolvoPieceNavigatorPath(id, known.nature, day);
      const piece = {
        ...pieceTitle(title, third_party),
        day: formatDisplay(day ?? ""),
        amount: amount === null ? "" : `${formatAmount(amount)}\u00a0€`,
        searchText: pieceSearchText(title, filed, known),
      };
      return id ? [{ kind: "piece", id, title, group, piece }] : [];
    });
  }

  async function analytics(folder: "views" | "reports", group: string): Promise<OpenEntry[]> {
    const { entries } = await new AnalyticsFiles(platform, directory, folder).scan();
    return entries.map((entry) => ({
      kind: "analytics",
      id: entry.path,
      title: analyticsDisplayTitle(entry),
      group,
      ...(entry.icon && { icon: entry.icon }),
      ...(entry.description && { description: entry.description }),
    }));
  }

  /** All of them: the page itself holds only the latest. */
  async function readSessions(): Promise<OpenEntry[]> {
    const { data } = await client.session.list({ roots: true });
    return data
      .filter(({ title }) => title)
      .sort((a, b) => b.time.updated - a.time.updated)
      .map(({ id, title, time }) => ({
        kind: "session",
        id,
        title,
        group: "Sessions",
        updated: time.updated,
      }));
  }

  let company: Promise<OpenEntry[]> | undefined;
  /** The next letter asks again. */
  const none = () => {
    company = undefined;
    return [];
  };
  let readAt = -1;
  /** Read once for each opening of the list, and again when the books have changed. */
  const companyEntries = () => {
    // The list stays as it is until the next letter: somebody may be moving through it.
    const version = untrack(booksVersion);
    if (version !== readAt) company = undefined;
    readAt = version;
    const context = database.currentWorkContext();
    company ??= Promise.all([
      pieces(context, "Pièces").catch(none),
      analytics("views", "Vues").catch(none),
      analytics("reports", "Rapports").catch(none),
      scope === "all" ? readSessions().catch(none) : [],
      // The period may have been chosen by the way, long before one looks for something.
      context.kind === "period" ? pieces({ kind: "global" }, ELSEWHERE).catch(none) : [],
    ]).then((found) => uniqueEntries(found.flat()));
    return company;
  };

  return async function find(text: string): Promise<OpenEntry[]> {
    const query = text.trim();
    const known = await companyEntries();
    if (!query) {
      const files = scope === "all" ? recentFiles() : [...recentFiles(), ...(await rootFiles())];
      const near = known.filter(({ group }) => group !== ELSEWHERE);
      return limitByGroup(uniqueEntries([...files, ...near]));
    }
    const found = known.filter((entry) => matches(entry, query));
    const sessions = found.filter(({ kind }) => kind === "session").slice(0, MOST_SESSIONS);
    const others = found.filter(({ kind }) => kind !== "session");
    // A piece lies in the folder twice as a rule: as it came, and where the books keep it.
    const files = scope === "files" ? await file.searchFiles(query) : [];
    return uniqueEntries([...others, ...sessions, ...files.map(toFile)]);
  };
}
