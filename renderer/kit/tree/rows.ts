import type { JSX } from "solid-js";
import { findByLetters } from "../select/options";

/** One line of a tree as it stands on the screen: what a closed row holds is not among the lines. */
export interface TreeRow {
  id: string;
  /** 0 for the outermost. */
  level: number;
  kind?: "section" | "folder" | "leaf" | "note" | undefined;
  /** Also what typed letters look for. */
  label: string;
  /** In place of the label, for instance a `CutName`. */
  text?: (() => JSX.Element) | undefined;
  icon?: (() => JSX.Element) | undefined;
  /** Shown from 2 on. */
  count?: number | undefined;
  /** Present on rows that hold others. */
  isOpen?: boolean | undefined;
  isActive?: boolean | undefined;
  /** Opens what the row stands for; a row that holds others opens or closes. */
  onPress?: (() => void) | undefined;
  /** The items of the row's menu, from `DropdownMenu`. */
  menu?: (() => JSX.Element) | undefined;
  /** The row is a field while this is there. */
  editor?: TreeEditor | undefined;
  /** Draws a row of its own; its element takes the attributes. */
  draw?: ((attributes: TreeItemAttributes) => JSX.Element) | undefined;
  /** How many rows high it is; one when nothing is said. */
  span?: number | undefined;
}

export interface TreeEditor {
  value: string;
  placeholder?: string | undefined;
  onInput: (text: string) => void;
  onSave: () => void;
  onCancel: () => void;
}

export interface TreeItemAttributes {
  id: string;
  role: "treeitem";
  tabIndex: number;
  "aria-level": number;
  "aria-posinset": number | undefined;
  "aria-setsize": number | undefined;
  "aria-expanded": boolean | undefined;
  "aria-current": "page" | undefined;
  "aria-disabled": boolean | undefined;
  "aria-haspopup": "menu" | undefined;
}

export interface TreePlace {
  /** Where the row begins, in rows and in gaps: a section stands a little off what is above it. */
  rows: number;
  gaps: number;
  /** Its place among the rows that one row holds, from 1. */
  position: number;
  siblings: { count: number };
}

export function placesOf(rows: readonly TreeRow[]): TreePlace[] {
  let [before, gaps] = [0, 0];
  // The rows around the present one, for each level that is open there.
  let around: { count: number }[] = [];
  return rows.map((row, index) => {
    if (row.kind === "section" && index > 0) gaps += 1;
    const siblings = around[row.level] ?? { count: 0 };
    siblings.count += 1;
    around = [...around.slice(0, row.level), siblings];
    const place = { rows: before, gaps, position: siblings.count, siblings };
    before += row.span ?? 1;
    return place;
  });
}

type TreeStep = { to: number } | { toggle: number };

/** What a key does on a row, if anything. */
export function stepOf(rows: readonly TreeRow[], index: number, key: string): TreeStep | undefined {
  const row = rows[index];
  if (!row) return undefined;
  const last = rows.length - 1;
  const isFirstChild = (rows[index + 1]?.level ?? -1) > row.level;
  const parent = rows.findLastIndex(({ level }, place) => place < index && level < row.level);
  switch (key) {
    case "ArrowDown":
      return { to: Math.min(index + 1, last) };
    case "ArrowUp":
      return { to: Math.max(index - 1, 0) };
    case "Home":
      return { to: 0 };
    case "End":
      return { to: last };
    case "ArrowRight":
      if (row.isOpen === false) return { toggle: index };
      return row.isOpen && isFirstChild ? { to: index + 1 } : undefined;
    case "ArrowLeft":
      if (row.isOpen) return { toggle: index };
      return parent >= 0 ? { to: parent } : undefined;
    default:
      return undefined;
  }
}

/** The next row whose text begins with the letters. */
export function rowByLetters(rows: readonly TreeRow[], letters: string, from: number) {
  const texts = rows.map(({ label }) => label);
  return findByLetters(texts, letters, from);
}
