/*
 * Turns the state of the pieces into the rows of one sidebar section: a query thins them out, the
 * rest are grouped into folders, and these are unfolded into a flat list as far as they are open.
 * folderRows and contentsOf call each other, one level deeper each time, and a closed folder ends
 * the descent. A press changes the shared record of opened keys or opens a tab, not the rows
 * themselves, which are built anew from that state.
 */
import { Show } from "solid-js";
import { pieceTitle } from "../../../data/pieces/search-text";
import { docTab } from "../../../data/tabs";
import type { WorkContext } from "../../../data/work-context/work-context";
import { CutName } from "../../../kit/cut-name/cut-name";
import { FileIcon } from "../../../kit/icons/file-icon";
import { OutlineIcon } from "../../../kit/icons/outline-icon";
import { findsWords } from "../../../kit/plain-text";
import type { TreeRow } from "../../../kit/tree/rows";
import type { OpenRows } from "../open-rows";
import type { SidebarTarget } from "../target";
import { buildPieceTree, type PieceFolder, type PieceRow } from "./piece-tree";
import type { PiecesState } from "./pieces";
import "./rows.css";

const SECTION = "pieces";
/** A month with no more than these is shown at once, with what its folders hold. */
const FEW_PIECES = 40;

function piecesLabel(context: WorkContext): string {
  if (context.kind === "global") return "Pièces (Global)";
  const { label, startDate, endDate } = context;
  if (label) return `Pièces (${label})`;
  if (!startDate || !endDate) return "Pièces (Période)";
  // Cut to year and month: 2024-01-01 to 2024-01-31 reads 2024-01, and up to 2024-12-31 it reads
  // 2024-01 -> 2024-12.
  const [start, end] = [startDate.slice(0, 7), endDate.slice(0, 7)];
  return start === end ? `Pièces (${start})` : `Pièces (${start} -> ${end})`;
}

export function folderIcon(isOpen: boolean) {
  return () => <OutlineIcon name={isOpen ? "folder-open" : "folder"} />;
}

/** The section of the pieces, as the lines that are on show. */
export function pieceRows(input: {
  state: PiecesState;
  context: WorkContext;
  query: string;
  open: OpenRows;
  target: SidebarTarget;
}): TreeRow[] {
  const { state, context, query, open, target } = input;
  const all = state.status === "ready" ? state.pieces : [];
  // Every string contains the empty one, so without a search this holds and all pieces stay. It
  // also holds for a part of the word, such as piec.
  const isNamed = "pieces".includes(query);
  const isFound = findsWords(query);
  const pieces = isNamed ? all : all.filter(({ searchText }) => isFound(searchText));
  const years = buildPieceTree(pieces);
  // A search that leaves no filed piece removes the section; without one it stays even when empty,
  // to carry the note.
  if (!isNamed && years.length === 0) return [];

  const pieceRow = (piece: PieceRow, level: number): TreeRow => {
    const tab = docTab(piece.path, piece.label);
    return {
      id: `piece:${piece.path}`,
      level,
      label: piece.label,
      text: () => <PieceName piece={piece} />,
      icon: () => <FileIcon node={{ path: piece.path, type: "file" }} mono />,
      isActive: target.activeTab() === tab,
      onPress: () => void target.openTab(tab),
    };
  };
  const folderRows = (folder: PieceFolder, level: number): TreeRow[] => {
    const isOpen = open.isOpen(folder.key);
    const row: TreeRow = {
      id: `folder:${folder.key}`,
      level,
      kind: "folder",
      label: folder.label,
      icon: folderIcon(isOpen),
      count: folder.count,
      isOpen,
      onPress: () => {
        // A month of 40 pieces opens with its categories in one press, one of 41 opens alone. For
        // a year nothing more is opened, since its months hold no pieces directly.
        if (!isOpen && folder.count <= FEW_PIECES) {
          for (const { key, pieces: held } of folder.folders) if (held.length > 0) open.open(key);
        }
        open.toggle(folder.key);
      },
    };
    return isOpen ? [row, ...contentsOf(folder, level + 1)] : [row];
  };
  const contentsOf = ({ folders, pieces: held }: PieceFolder, level: number) => [
    ...folders.flatMap((folder) => folderRows(folder, level)),
    ...held.map((piece) => pieceRow(piece, level)),
  ];

  const isOpen = open.isOpen(SECTION);
  const section: TreeRow = {
    id: SECTION,
    level: 0,
    kind: "section",
    label: piecesLabel(context),
    icon: folderIcon(isOpen),
    count: years.reduce((sum, { count }) => sum + count, 0),
    isOpen,
    onPress: () => {
      const latest = years.at(-1);
      // Years are sorted upwards, so the last is the latest; it is opened along with the section.
      if (!isOpen && latest) open.open(latest.key);
      open.toggle(SECTION);
    },
  };
  if (!isOpen) return [section];
  const [year] = years;
  if (!year) return [section, ...placeNote(state)];
  // A single year needs no line of its own.
  const contents =
    years.length === 1 ? contentsOf(year, 1) : years.flatMap((each) => folderRows(each, 1));
  return [section, ...contents];
}

function PieceName(props: { piece: PieceRow }) {
  const title = () => pieceTitle(props.piece.label, props.piece.thirdParty);
  return (
    <span class="sidebar-piece">
      <CutName title={[props.piece.label, props.piece.thirdParty].filter(Boolean).join("\n")}>
        {title().name}
      </CutName>
      <Show when={title().thirdParty}>{(name) => <span>{name()}</span>}</Show>
    </span>
  );
}

/**
 * While loading, the section stands without a note, as it isn't known yet whether there are
 * pieces. A failure is told only when there is no reading to show.
 */
function placeNote({ status }: PiecesState): TreeRow[] {
  if (status === "loading") return [];
  const label = status === "failed" ? "Les pièces n’ont pas pu être lues." : "Aucune pièce";
  return [{ id: "pieces:note", level: 1, kind: "note", label }];
}
