/*
 * Tries the tab's id against one reader after another; the first that recognises it decides which
 * component is drawn. File paths come last, and an id that gives no path either draws nothing. The
 * id is taken out of the props once, so a mounted screen would not follow another one. Screens of
 * pieces and known files also get a callback that closes this very tab.
 */
import type { JSX } from "solid-js";
import {
  analyticsFromTab,
  declarationArtifactFromTab,
  declarationFromTab,
  docFromTab,
  tableFromTab,
  viewFromTab,
} from "../../data/tabs";
import { useFile } from "../../state/files/context";
import { CODE_MODE } from "../../state/tabs/session-tabs";
import { useSessionDesk } from "../desk";
import { pieceOfAddress } from "../openers/open-tab";
import { DeclarationArtifactTab } from "./declaration-artifact-tab";
import { FileTab } from "./file-tab";
import { KnownFile } from "./known-file";
import { PeriodTab } from "./period-tab";
import { PieceTab } from "./piece-tab";
import { screens } from "./screens";
import { viewLabel } from "./tab-face";
import { TableTab } from "./table-tab";

/** The screen of a tab. Its id says all of it, and never changes. */
export function TabContent({ tab }: { tab: string }): JSX.Element {
  const file = useFile();
  const { shown } = useSessionDesk();
  const onDeleted = () => shown.tabs().close(tab);

  const view = viewFromTab(tab);
  if (view) return <screens.savedView {...view} title={viewLabel(view.name)} />;
  const artifact = declarationArtifactFromTab(tab);
  if (artifact) return <DeclarationArtifactTab declarationId={artifact.declarationId} />;
  const period = declarationFromTab(tab);
  if (period) return <PeriodTab tab={tab} periodId={period.periodId} />;
  const table = tableFromTab(tab);
  if (table) return <TableTab table={table} />;
  const analytics = analyticsFromTab(tab);
  if (analytics) return <screens.analytics path={analytics.path} />;

  // The address of a doc tab may stand for a piece or be a plain path, so it is read as a piece
  // first.
  const address = docFromTab(tab)?.url;
  const docId = address && pieceOfAddress(address);
  if (docId) return <PieceTab docId={docId} onDeleted={onDeleted} />;
  if (address) return <KnownFile path={address} onDeleted={onDeleted} />;

  const path = file.pathFromTab(tab);
  if (!path) return null;
  // An .mdx file is shown rendered, unless the id ends in CODE_MODE: then it falls through to
  // FileTab.
  if (path.endsWith(".mdx") && !tab.endsWith(CODE_MODE)) return <screens.analytics path={path} />;
  if (/\.(pdf|csv)$/i.test(path)) return <KnownFile path={path} onDeleted={onDeleted} />;
  return <FileTab tab={tab} path={path} />;
}
