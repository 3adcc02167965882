/*
 * Reads a one-line badge spec into maps by column and cell text, and turns color names into tones.
 * Columns and values end at their first separator, but a color begins after the last colon, so
 * that a label can hold colons itself.
 */
import type { Tone } from "../../kit/tone";

export interface MdxBadge {
  readonly label: string;
  readonly color: string;
}

/** By column, then by the text of its cells. */
type MdxBadgeMap = ReadonlyMap<string, ReadonlyMap<string, MdxBadge>>;

/**
 * Its keys are also the colors that a spec may name; see readBadge.
 */
const tones = new Map<string, Tone>([
  ["green", "success"],
  ["amber", "warning"],
  ["red", "critical"],
  ["blue", "info"],
  ["purple", "skipped"],
  ["gray", "planned"],
]);

export const mdxBadgeColorToVariant = (color?: string): Tone => tones.get(color ?? "") ?? "neutral";

/** "statut:PAID=Payée:green,LATE=En retard:red;sens:in=À encaisser" */
export function parseMdxBadgeSpec(spec: string): MdxBadgeMap {
  const badges = new Map<string, ReadonlyMap<string, MdxBadge>>();
  for (const group of spec.split(";")) {
    const [column, entries] = cut(group, group.indexOf(":"));
    if (entries === undefined) continue;
    const pairs = entries.split(",").flatMap((entry): [string, MdxBadge][] => {
      const [value, badge] = cut(entry, entry.indexOf("="));
      return badge === undefined ? [] : [[value, readBadge(badge)]];
    });
    // A column named twice keeps only its last group.
    badges.set(column, new Map(pairs));
  }
  return badges;
}

const cut = (text: string, at: number): [string, string?] =>
  at < 0 ? [text] : [text.slice(0, at).trim(), text.slice(at + 1).trim()];

function readBadge(text: string): MdxBadge {
  const at = text.lastIndexOf(":");
  const [label, color = ""] = cut(text, at);
  // ":red" has its colon at 0 and so no label: the whole text becomes the label, in gray.
  return at > 0 && tones.has(color) ? { label, color } : { label: text, color: "gray" };
}
