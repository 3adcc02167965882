import { AnalyticsFiles, analyticsDisplayTitle } from "../../analytics/files/files";
import { useDatabase } from "../../data/context";
import { normalizeTolvoPiecePath } from "../../data/pieces/navigator-path";
import { buildTolvoPiecesQuery } from "../../data/pieces/pieces-sql";
import { docFromTab } from "../../data/tabs";
import { useLanguage } from "../../foundation/language/context";
import { usePlatform } from "../../foundation/platform/context";
import { useFile } from "../../state/files/context";
import { roots } from "../../state/sessions/order";
import { useSDK, useSync } from "../../sync/bundles/contexts";
import { getFilename } from "../../sync/requests/path-names";
import type { PanelTabs } from "../side-panel/panel-tabs";
import { limitByGroup, matches, type OpenEntry, uniqueEntries } from "./entries";

/** The path of a piece's tab, where that names one. */
function pieceFile(tab: string): string | undefined {
  const address = docFromTab(tab)?.url;
  return address?.includes("://") ? undefined : address;
}

/** What is searched: all that the books know with the sessions, or any file of the folder. */
export type SearchScope = "all" | "files";

/** Searches what a session can open. */
export function createEntrySearch(panelTabs: PanelTabs, scope: SearchScope) {
  const { directory } = useSDK();
  const { t } = useLanguage();
  const platform = usePlatform();
  const database = useDatabase();
  const file = useFile();
  const { data } = useSync();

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

  async function pieces(): Promise<OpenEntry[]> {
    const files = await database.query(buildTolvoPiecesQuery(database.currentWorkContext()));
    return files.flatMap(({ storage_url, filename }) => {
      const id = normalizeTolvoPiecePath(storage_url ?? "");
      const title = filename || getFilename(id);
      return id ? [{ kind: "piece", id, title, group: "Pièces" }] : [];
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
    }));
  }

  let company: Promise<OpenEntry[]> | undefined;
  /** The next letter asks again. */
  const none = () => {
    company = undefined;
    return [];
  };
  /** Read once for each opening of the list. */
  const companyEntries = () => {
    company ??= Promise.all([
      pieces().catch(none),
      analytics("views", "Vues").catch(none),
      analytics("reports", "Rapports").catch(none),
    ]).then((found) => found.flat());
    return company;
  };

  const sessions = () =>
    roots(data)
      .filter(({ title }) => title)
      .sort((a, b) => b.time.updated - a.time.updated)
      .map(
        ({ id, title, time }): OpenEntry => ({
          kind: "session",
          id,
          title,
          group: "Sessions",
          updated: time.updated,
        }),
      );

  return async function find(text: string): Promise<OpenEntry[]> {
    const query = text.trim();
    const known = [...(await companyEntries()), ...(scope === "all" ? sessions() : [])];
    if (!query) {
      const files = scope === "all" ? recentFiles() : [...recentFiles(), ...(await rootFiles())];
      return limitByGroup(uniqueEntries([...files, ...known]));
    }
    const found = known.filter((entry) => matches(entry, query));
    // A piece lies in the folder twice as a rule: as it came, and where the books keep it.
    const files = scope === "files" ? await file.searchFiles(query) : [];
    return uniqueEntries([...found, ...files.map(toFile)]);
  };
}
