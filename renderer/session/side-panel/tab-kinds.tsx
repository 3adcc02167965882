import { type JSX, onMount, untrack } from "solid-js";
import type { WorkflowInventory } from "../../../platform/accounting/records/workflow";
import { isPaper } from "../../../platform/file-types";
import { useDatabase } from "../../data/context";
import {
  analyticsFromTab,
  declarationArtifactFromTab,
  declarationFromTab,
  docFromTab,
  tableFromTab,
  viewFromTab,
} from "../../data/tabs";
import { parseInventory } from "../../data/workflow/inventory";
import { resolveIcon } from "../../kit/icons/outline-icons";
import { useFile } from "../../state/files/context";
import { CODE_MODE } from "../../state/tabs/session-tabs";
import { getOwnName } from "../../sync/requests/path-names";
import { TableViewer } from "../../viewers/table/table-viewer";
import { pieceOfAddress } from "../openers/piece-address";
import { DeclarationArtifactTab } from "./declaration-artifact-tab";
import { FileTab } from "./file-tab";
import { KnownFile } from "./known-file";
import type { OpenTab } from "./panel-tabs";
import { PeriodTab } from "./period-tab";
import { PieceTab } from "./piece-tab";
import { screens } from "./screens";
import { declarationLabel, type TabFace, viewNamed } from "./tab-face";

/** What is known of the things behind the ids. */
interface Knowledge {
  /** The path of a file's tab. */
  readonly pathOf: (id: string) => string | undefined;
  readonly inventoryOf: (periodId: string) => WorkflowInventory | null;
}

interface TabKind<Address> {
  /** What the id says; nothing for tabs of other kinds. */
  readonly address: (id: string, known: Knowledge) => Address | undefined;
  readonly face: (address: Address, known: Knowledge) => TabFace;
  readonly screen: (address: Address, tab: OpenTab) => JSX.Element;
}

/** Keeps the address to itself, so that one list holds all kinds. */
function kind<Address>({ address, face, screen }: TabKind<Address>) {
  return (id: string, known: Knowledge) => {
    const read = address(id, known);
    if (read === undefined) return undefined;
    return { face: () => face(read, known), screen: (tab: OpenTab) => screen(read, tab) };
  };
}

const hasExtension = (name: string) => /\.[a-z0-9]+$/i.test(name);

/** Everything that a tab of the side panel can be. */
const kinds = [
  kind({
    address: viewFromTab,
    face: ({ name }) => viewNamed(name) ?? { label: name, icon: "list" },
    screen({ name, filters }, tab) {
      const view = viewNamed(name);
      return view && <screens.analytics path={view.path} filters={filters} tab={tab} />;
    },
  }),
  kind({
    address: declarationFromTab,
    face: ({ periodId, label }, { inventoryOf }) => ({
      label: declarationLabel(inventoryOf(periodId)) ?? label,
      icon: "notebook-pen",
    }),
    screen: ({ periodId }, tab) => <PeriodTab tab={tab.id()} periodId={periodId} />,
  }),
  kind({
    address: declarationArtifactFromTab,
    face: ({ label }) => ({ label, file: "declaration.pdf" }),
    screen: ({ declarationId }) => <DeclarationArtifactTab declarationId={declarationId} />,
  }),
  kind({
    address: analyticsFromTab,
    face: ({ label, icon }) => ({ label, icon: resolveIcon(icon ?? "") ?? "chart-column" }),
    screen: ({ path }, tab) => <screens.analytics path={path} tab={tab} />,
  }),
  kind({
    address: tableFromTab,
    face: (table) => ({ label: `${table}.db`, file: `${table}.db` }),
    screen(table) {
      const database = useDatabase();
      onMount(() => void database.loadTableData(table));
      return <TableViewer table={table} />;
    },
  }),
  kind({
    address: docFromTab,
    face: ({ label, url }) => ({ label, file: hasExtension(label) ? label : url }),
    screen({ url }, tab) {
      const docId = pieceOfAddress(url);
      return docId ? <PieceTab docId={docId} tab={tab} /> : <KnownFile path={url} tab={tab} />;
    },
  }),
  kind({
    address: (id, { pathOf }) => pathOf(id) || undefined,
    face: (path) => ({ label: getOwnName(path), file: path }),
    screen(path, tab) {
      const isSource = tab.id().endsWith(CODE_MODE);
      if (path.endsWith(".mdx") && !isSource) return <screens.analytics path={path} tab={tab} />;
      const own = () => <FileTab tab={tab.id()} path={path} />;
      // The agent may have filed what can't be shown, such as a contract as it was written.
      const mayBePiece = isPaper(path) || path.startsWith("pieces/");
      return mayBePiece ? <KnownFile path={path} tab={tab} own={own} /> : own();
    },
  }),
];

/** The kind of a tab, by its id; nothing for the tabs that the panel draws itself. */
export function kindOfTab(id: string, known: Knowledge) {
  for (const read of kinds) {
    const tab = read(id, known);
    if (tab) return tab;
  }
  return undefined;
}

export function useTabKinds() {
  const { pathFromTab } = useFile();
  const database = useDatabase();
  const inventoryOf = (periodId: string) => {
    const inventory = database.workflowDataForPeriod(periodId)?.inventory;
    return inventory && Object.keys(inventory).length > 0 ? parseInventory(inventory) : null;
  };
  return (id: string) => kindOfTab(id, { pathOf: pathFromTab, inventoryOf });
}

/** The screen of a tab, made once: the tab may get another id, and goes on showing the same. */
export function TabScreen(props: { tab: OpenTab }) {
  const kindOf = useTabKinds();
  return untrack(() => kindOf(props.tab.id())?.screen(props.tab));
}
