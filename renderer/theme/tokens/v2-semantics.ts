/*
 * Holds the tables that say which primitive each semantic token uses, and turns them into CSS
 * values for one mode. Rows are light and dark pairs: one half is picked, then short names gain
 * the "v2-" prefix and bare values become var() references, while literal hex values pass through.
 * Avatars and shadows have shapes of their own and are assembled separately. As the result
 * consists mostly of references, a theme changes its look by changing the primitives, not these
 * tables.
 */
import type { Tokens } from "../theme";

/**
 * The order matters, because pick reads index 0 for light and index 1 for dark; the labels are
 * only for the reader and swapped values would still compile.
 */
type Pair = readonly [light: string, dark: string];

/** Names after their "v2-"; a bare name among the values refers to another token. */
const references: Record<string, Pair> = {
  "background-bg-base": ["grey-100", "grey-1000"],
  "background-bg-deep": ["grey-200", "grey-1100"],
  "background-bg-layer-01": ["grey-300", "grey-800"],
  "background-bg-layer-02": ["grey-400", "grey-600"],
  "background-bg-layer-03": ["grey-500", "grey-500"],
  "background-bg-layer-04": ["grey-600", "grey-400"],
  "background-bg-inverse": ["grey-1000", "grey-100"],
  "background-bg-contrast": ["grey-900", "grey-700"],
  "background-bg-button-neutral": ["grey-100", "alpha-light-6"],
  "background-bg-accent": ["blue-600", "blue-600"],
  "text-text-inverse": ["grey-100", "grey-1000"],
  "text-text-contrast": ["grey-100", "grey-100"],
  "text-text-accent": ["blue-600", "blue-400"],
  "text-text-accent-hover": ["blue-700", "blue-300"],
  "border-border-muted": ["alpha-dark-8", "alpha-light-8"],
  "border-border-base": ["alpha-dark-10", "alpha-light-10"],
  "border-border-strong": ["alpha-dark-20", "alpha-light-20"],
  "border-border-inverse": ["grey-1000", "grey-100"],
  "border-border-focus": ["blue-500", "blue-500"],
  "overlay-simple-overlay-hover": ["alpha-dark-4", "alpha-light-6"],
  "overlay-simple-overlay-pressed": ["alpha-dark-8", "alpha-light-10"],
  "overlay-simple-overlay-contrast-hover": ["alpha-light-12", "alpha-dark-24"],
  "overlay-simple-overlay-contrast-pressed": ["alpha-light-24", "alpha-dark-40"],
  "overlay-simple-overlay-scrim": ["alpha-dark-40", "alpha-light-30"],
  "overlay-gradient-depth-overlay-depth-top": ["alpha-light-100", "alpha-light-100"],
  "overlay-gradient-depth-overlay-depth-bot": ["alpha-light-0", "alpha-light-0"],
  "overlay-simple-tab-active-scrim": ["#fafafa00", "#24242400"],
  "overlay-simple-tab-hover-scrim": ["#eeeeee00", "#3a3a3a00"],
  "overlay-simple-tab-scrim": ["#fafafa00", "#08080800"],
  "state-bg-success": ["green-100", "green-1200"],
  "state-fg-success": ["green-800", "green-500"],
  "state-border-success": ["green-300", "green-900"],
  "state-bg-warning": ["yellow-100", "yellow-1200"],
  "state-fg-warning": ["yellow-800", "yellow-500"],
  "state-border-warning": ["yellow-300", "yellow-900"],
  "state-bg-danger": ["red-100", "red-1200"],
  "state-fg-danger": ["red-800", "red-500"],
  "state-border-danger": ["red-300", "red-900"],
  "state-bg-info": ["blue-100", "blue-1200"],
  "state-fg-info": ["blue-800", "blue-500"],
  "state-border-info": ["blue-300", "blue-900"],
};

/**
 * These rows take the same path as the references above, through pick and v2References. The two
 * tables share no name, so the order in which they are merged has no effect.
 */
const illustrations: Record<string, Pair> = {
  "illustration-illustration-layer-01": ["grey-300", "grey-900"],
  "illustration-illustration-layer-02": ["grey-400", "grey-800"],
  "illustration-illustration-layer-03": ["grey-500", "grey-700"],
};

/** Background and border of the avatars, then the same in dark mode. */
const avatarColours: Record<string, readonly [string, string, string, string]> = {
  orange: ["#ee7330ff", "#d16427ff", "#723d22ff", "#ff8648ff"],
  yellow: ["#e7af36ff", "#cb9f34ff", "#68552bff", "#e7af36ff"],
  cyan: ["#0096b8ff", "#007d9bff", "#005a6eff", "#0096b8ff"],
  green: ["#2eaf5aff", "#198b43ff", "#196130ff", "#49c970ff"],
  red: ["#d92e3cff", "#b82d35ff", "#7a1f23ff", "#d92e3cff"],
  pink: ["#e4429eff", "#c83d8bff", "#8c2d61ff", "#e4429eff"],
  blue: ["#3250dfff", "#2c47c8ff", "#263fa9ff", "#7698fdff"],
  purple: ["#623be2ff", "#5230c2ff", "#361f83ff", "#7152f4ff"],
  gray: ["#5c5c5cff", "#3a3a3aff", "#5c5c5cff", "#aeaeaeff"],
};

/** A list of shadows, each its lengths and the token of its colour. */
type Shadows = readonly (readonly [lengths: string, colour: string])[];

/** The edge that all raised surfaces share. */
const lightEdge: Shadows = [
  ["0px 0px 0px 0.5px", "alpha-dark-12"],
  ["0px 0px 0px 0px", "alpha-dark-0"],
];
/**
 * In dark mode the hairline is light, and the second shadow is moved up half a pixel to draw a
 * highlight along the top. Its light counterpart has zero lengths and draws nothing, but keeps
 * both edges at two layers.
 */
const darkEdge: Shadows = [
  ["0px 0px 0px 0.5px", "alpha-light-16"],
  ["0px -0.5px 0px 0px", "alpha-light-6"],
];

/**
 * Both switch states use this list in dark mode, so there the shadow alone doesn't tell on from
 * off. The middle layer has no size and only holds its position.
 */
const darkSwitch: Shadows = [
  ["inset 0px -0.5px 0px 0px", "alpha-light-10"],
  ["inset 0px 0px 0px 0px", "alpha-light-0"],
  ["inset 0px 0px 0px 0.5px", "alpha-light-16"],
];

/**
 * Used for both modes, unlike the other entries, whose light and dark lists differ.
 */
const element: Shadows = [["0px 0.5px 0.5px 0px", "alpha-dark-40"]];

/**
 * Within each entry the light and dark lists have the same number of layers, with "inset" at the
 * same positions: in button-contrast these are the third and fourth of five. CSS can blend two
 * box-shadow lists smoothly only when their inset layers line up, so keep the fillers of zero size
 * when editing one side. The edge is spread last in raised, floating and overlay, which paints it
 * beneath the drop shadows, as the first shadow in a CSS list is on top.
 */
const elevations: Record<string, readonly [light: Shadows, dark: Shadows]> = {
  raised: [
    [["0px 2px 4px 0px", "alpha-dark-4"], ["0px 1px 2px -1px", "alpha-dark-8"], ...lightEdge],
    [["0px 2px 4px 0px", "alpha-dark-30"], ["0px 1px 2px 0px", "alpha-dark-30"], ...darkEdge],
  ],
  floating: [
    [["0px 8px 16px 0px", "alpha-dark-4"], ["0px 4px 8px 0px", "alpha-dark-8"], ...lightEdge],
    [["0px 8px 16px 0px", "alpha-dark-30"], ["0px 4px 8px 0px", "alpha-dark-30"], ...darkEdge],
  ],
  overlay: [
    [["0px 16px 32px 0px", "alpha-dark-4"], ["0px 8px 16px 0px", "alpha-dark-8"], ...lightEdge],
    [["0px 16px 32px 0px", "alpha-dark-30"], ["0px 8px 16px 0px", "alpha-dark-30"], ...darkEdge],
  ],
  "button-neutral": [
    [
      ["0px 1px 1.5px 0px", "alpha-dark-10"],
      ["0px 0px 0px 0.5px", "alpha-dark-14"],
      ["0px 0px 0px 0px", "alpha-dark-0"],
    ],
    [
      ["0px 1px 2px 0px", "alpha-dark-40"],
      ["0px 0px 0px 0.5px", "alpha-light-20"],
      ["0px -0.5px 0px 0px", "alpha-light-10"],
    ],
  ],
  "button-contrast": [
    [
      ["0px 1px 1.5px 0px", "alpha-dark-20"],
      ["0px 0px 0px 0.5px", "grey-800"],
      ["inset 0px 1px 2px 0px", "alpha-light-14"],
      ["inset 0px -1px 2px 0px", "alpha-dark-6"],
      ["0px 0px 0px 0px", "alpha-dark-0"],
    ],
    [
      ["0px 1px 2px 0px", "alpha-dark-40"],
      ["0px 0px 0px 0.5px", "alpha-light-40"],
      ["inset 0px 0px 0px 0px", "alpha-light-0"],
      ["inset 0px 0px 0px 0px", "alpha-light-0"],
      ["0px -0.5px 0px 0px", "alpha-light-30"],
    ],
  ],
  elements: [element, element],
  "switch-off": [
    [
      ["inset 0px 1px 1px 0px", "alpha-dark-8"],
      ["inset 0px 0.5px 0.5px 0px", "alpha-dark-8"],
      ["inset 0px 0px 0px 0.5px", "alpha-dark-10"],
    ],
    darkSwitch,
  ],
  "switch-on": [
    [
      ["inset 0px 2px 2px 0px", "alpha-dark-10"],
      ["inset 0px 1px 1px 0px", "alpha-dark-10"],
      ["inset 0px 0px 0px 0.5px", "alpha-dark-20"],
    ],
    darkSwitch,
  ],
};

/** Token names of the second generation from short ones, their values as references. */
export const v2References = (rows: Record<string, string>): Tokens =>
  Object.fromEntries(
    Object.entries(rows).map(([name, value]) => [
      `v2-${name}`,
      value.startsWith("#") ? value : `var(--v2-${value})`,
    ]),
  );

/** The light or the dark half of each pair. */
export const pick = <Value>(
  rows: Record<string, readonly [light: Value, dark: Value]>,
  isDark: boolean,
): Record<string, Value> =>
  Object.fromEntries(Object.entries(rows).map(([name, pair]) => [name, pair[isDark ? 1 : 0]]));

/**
 * Joins the layers in order, so darkEdge gives "0px 0px 0px 0.5px var(--v2-alpha-light-16), 0px
 * -0.5px 0px 0px var(--v2-alpha-light-6)". The colour is wrapped in var() without a check for "#",
 * so unlike the rows of v2References a shadow must name a token and can't hold a literal hex.
 */
const shadowText = (shadows: Shadows) =>
  shadows.map(([lengths, colour]) => `${lengths} var(--v2-${colour})`).join(", ");

/** What the primitives are used for; the same in every theme. */
export function mapV2Semantics(isDark: boolean): Tokens {
  // The four colours lie as light background, light border, dark background, dark border, so dark
  // mode reads two places further on. For green that is #2eaf5aff with border #198b43ff in light
  // mode, and #196130ff with #49c970ff in dark.
  const avatars = Object.entries(avatarColours).flatMap(([name, colours]) => [
    [`v2-avatar-bg-${name}`, colours[isDark ? 2 : 0]],
    [`v2-avatar-border-${name}`, colours[isDark ? 3 : 1]],
  ]);
  // Here pick returns whole shadow lists instead of single names, which is why it is generic over
  // the value.
  const shadows = Object.entries(pick(elevations, isDark)).map(([name, list]) => [
    `v2-elevation-${name}`,
    shadowText(list),
  ]);
  // Avatar and shadow entries already carry their full names and finished values. Sending them
  // through v2References would prefix the names twice and wrap the shadow text in a var() of its
  // own.
  return {
    ...v2References(pick(references, isDark)),
    "v2-avatar-fg": "#ffffffff",
    ...Object.fromEntries([...avatars, ...shadows]),
    ...v2References(pick(illustrations, isDark)),
  };
}
