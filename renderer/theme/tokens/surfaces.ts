/*
 * Holds the token rows for backgrounds, surfaces, inputs and buttons. A row is one cell for both
 * modes or a pair with light first, and a cell names a scale entry, gives a fixed colour or
 * computes one. Rows that repeat for each status or kind of change are generated and spread in
 * among the others. The resolver merges these tables with the rest and reads them for one mode.
 */
import { withAlpha } from "../colour/operations";
import { baseFill, statuses, strongFill, weakFill } from "./fills";
import { rowsFor, type Table } from "./table";

/**
 * The "neutral.0" of the base is also what createIngredients blends tones over when a theme sets
 * no background. The two have to change together, or borders would be mixed with a colour that the
 * page does not have.
 */
export const backgrounds: Table = {
  "background-base": "neutral.0",
  "background-weak": "neutral.2",
  "background-strong": "neutral.0",
  "background-stronger": ["#fcfcfc", "neutral.1"],
};

/**
 * Shared by the base and the hover token, which are therefore equal by default. Only the row is
 * shared: an override of one does not reach the other.
 */
const insetStrong: Table[string] = [
  ({ scales }) => withAlpha(scales.neutral[3], 0.09),
  ({ scales }) => withAlpha(scales.neutral[0], 0.5),
];

/**
 * Entry numbers count from 0 to 11. For the statuses, the token name and the scale can differ:
 * "surface-critical-base" reads "error.4" in light mode and "error.6" in dark mode. The tones of
 * folded lines are functions because they depend on the background that the theme chose.
 */
export const surfaces: Table = {
  "surface-base": "neutralAlpha.1",
  base: "neutralAlpha.1",
  "surface-base-hover": "neutralAlpha.2",
  "surface-base-active": "neutralAlpha.2",
  "surface-base-interactive-active": ({ scales }) => withAlpha(scales.interactive[2], 0.3),
  base2: "neutralAlpha.1",
  base3: "neutralAlpha.1",
  "surface-inset-base": "neutralAlpha.1",
  "surface-inset-base-hover": "neutralAlpha.2",
  "surface-inset-strong": insetStrong,
  "surface-inset-strong-hover": insetStrong,
  "surface-raised-base": "neutralAlpha.0",
  "surface-float-base": ["neutral.11", "neutral.1"],
  "surface-float-base-hover": ["neutral.10", "neutral.2"],
  "surface-raised-base-hover": "neutralAlpha.1",
  "surface-raised-base-active": "neutralAlpha.2",
  "surface-raised-strong": ["neutral.0", "neutralAlpha.3"],
  "surface-raised-strong-hover": ["#ffffff", "neutralAlpha.5"],
  "surface-raised-stronger": ["#ffffff", "neutralAlpha.5"],
  "surface-raised-stronger-hover": ["#ffffff", "neutralAlpha.6"],
  "surface-weak": "neutralAlpha.2",
  "surface-weaker": "neutralAlpha.3",
  "surface-strong": ["#ffffff", "neutralAlpha.6"],
  "surface-raised-stronger-non-alpha": ["#ffffff", "neutral.2"],

  "surface-brand-base": "primary.8",
  "surface-brand-hover": "primary.9",
  "surface-interactive-base": baseFill("interactive"),
  "surface-interactive-hover": ["interactive.5", "interactive.7"],
  "surface-interactive-weak": weakFill("interactive"),
  "surface-interactive-weak-hover": baseFill("interactive"),
  ...rowsFor(statuses, ([status, scale]) => ({
    [`surface-${status}-base`]: baseFill(scale),
    [`surface-${status}-weak`]: weakFill(scale),
    [`surface-${status}-strong`]: strongFill(scale),
  })),

  "surface-diff-unchanged-base": ["#ffffff00", "neutral.0"],
  "surface-diff-skip-base": ["neutral.1", "neutralAlpha.0"],
  "surface-diff-hidden-base": [(t) => t.foldTone(0.12), (t) => t.foldTone(0.14)],
  "surface-diff-hidden-weak": (t) => t.foldTone(0.08),
  "surface-diff-hidden-weaker": [(t) => t.foldTone(0.16), (t) => t.foldTone(0.18)],
  "surface-diff-hidden-strong": [(t) => t.foldTone(0.24), (t) => t.foldTone(0.26)],
  "surface-diff-hidden-stronger": [(t) => t.foldTone(0.36), (t) => t.foldTone(0.42)],
  ...rowsFor(["add", "delete"], (change) => {
    // Chosen by a condition and not built from the string, which keeps the type to two real scale
    // names and lets the cells below be checked.
    const scale = change === "add" ? "diffAdd" : "diffDelete";
    // For "add" the base is "diffAdd.2" in both modes. The two kinds differ in just one place: the
    // strong surface in light mode takes entry 4 for additions and 5 for deletions.
    return {
      [`surface-diff-${change}-base`]: `${scale}.2`,
      [`surface-diff-${change}-weak`]: [`${scale}.1`, `${scale}.3`],
      [`surface-diff-${change}-weaker`]: [`${scale}.0`, `${scale}.2`],
      [`surface-diff-${change}-strong`]: [
        change === "add" ? "diffAdd.4" : "diffDelete.5",
        `${scale}.4`,
      ],
      [`surface-diff-${change}-stronger`]: [`${scale}.8`, `${scale}.10`],
    };
  }),
};

/**
 * Active and focused inputs share the same pair, from the interactive scale; the resting, hovered
 * and disabled ones stay neutral.
 */
export const inputs: Table = {
  "input-base": ["neutral.0", "neutral.1"],
  "input-hover": ["neutral.1", "neutral.2"],
  "input-active": ["interactive.0", "interactive.6"],
  "input-selected": ["interactive.3", "interactive.7"],
  "input-focus": ["interactive.0", "interactive.6"],
  "input-disabled": "neutral.3",
};

/**
 * The primary button takes the last neutral entry and the secondary one entries near the start, so
 * the two stand at opposite ends of the scale.
 */
export const buttons: Table = {
  "button-primary-base": "neutral.11",
  "button-secondary-base": ["neutral.0", "neutral.2"],
  "button-secondary-hover": ["neutral.1", "neutral.3"],
  "button-ghost-hover": "neutralAlpha.1",
  "button-ghost-hover2": "neutralAlpha.2",
};
