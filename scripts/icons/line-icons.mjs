/**
 * How the interface icons are drawn. `from` names an icon of the line set or is a path of our own,
 * both on a grid of 24 units.
 *
 * @typedef {object} Part
 * @property {string} from
 * @property {"stroke" | "outline" | "fill"} [paint] `outline` fills the shape of the stroke
 * @property {number} [weight] a stroke width of its own
 * @property {boolean} [round] round ends
 * @property {number} [opacity]
 * @property {number} [scale] about the centre
 * @property {boolean} [wide]
 *
 * @typedef {Part | Part[]} Drawing
 */

const panels = {
  left: "M3 5a2 2 0 0 1 2-2h4v18H5a2 2 0 0 1-2-2z",
  right: "M15 3h4a2 2 0 0 1 2 2v14a2 2 0 0 1-2 2h-4z",
  bottom: "M3 15h18v4a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2z",
};

/**
 * A square from 3 to 21 on both axes, its corners rounded by 2. The `full` layouts take it as
 * their line, and it has no edge between panel and content; the filled panel alone marks that.
 * `panels` share its outer sides, so a new size or radius here has to go there too. The active
 * status and terminal icons use the same contour as the area to tint, which works because it is
 * closed. In a box of 20 the side at 3 comes to 3 × 20 / 24 = 2.5, and the one at 21 to 17.5.
 */
const frame = "M5 3h14a2 2 0 0 1 2 2v14a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2V5a2 2 0 0 1 2-2z";
/**
 * The inside of a speech bubble with its tail at the lower left, tinted behind the plus of
 * `new-session-active`. From the right side it runs along the bottom at 19, slants down to the tip
 * near 3.2 and 21.8, and goes up the left side at 2; `z` draws the right side. The capital M at
 * the start matters, here and in the other paths: `pathOf` returns such a `from` as it is, and
 * looks for anything else as an icon of that name. The line comes from the package but this area
 * doesn't, so a changed bubble there needs new numbers here.
 */
const bubble =
  "M22 17a2 2 0 0 1-2 2H6.83a2 2 0 0 0-1.42.59l-2.2 2.2A.71.71 0 0 1 2 21.29V5a2 2 0 0 1 2-2h16a2 2 0 0 1 2 2z";
/**
 * A sheet from 4 to 20 across and 2 to 22 down, which `review-active` tints at an opacity of 0.1.
 * Its upper right corner is cut: the top ends at 14, a curve leads to 15.7 and 2.7, and the slant
 * of 3.6 both ways ends at 19.3 and 6.3, from where another curve meets the right side at 20 and
 * 8. A plain rounded rectangle would spill colour past that slant. `active` puts the area after
 * the line, so it is painted over the stroke, and the low opacity is what keeps the line visible.
 */
const page =
  "M6 22a2 2 0 0 1-2-2V4a2 2 0 0 1 2-2h8a2.4 2.4 0 0 1 1.7.7l3.6 3.6A2.4 2.4 0 0 1 20 8v12a2 2 0 0 1-2 2z";
/**
 * Two folders in one path, the upper from 3 to 10 down and the lower from 14 to 21, both from 12
 * to 21 across; nothing left of 12 is tinted. Being one part, they share one fill and one opacity.
 * Fills are written with `evenodd`, so the two must not overlap: an area inside both would count
 * as outside and stay empty. The second begins with an absolute M, so that reshaping the first
 * doesn't move it. Each `Z` closes its own folder along the bottom, as from 13 back to 20 at a
 * height of 10.
 */
const folders =
  "M20 10a1 1 0 0 0 1-1V6a1 1 0 0 0-1-1h-2.5a1 1 0 0 1-.8-.4l-.9-1.2A1 1 0 0 0 15 3h-2a1 1 0 0 0-1 1v5a1 1 0 0 0 1 1ZM20 21a1 1 0 0 0 1-1v-3a1 1 0 0 0-1-1h-2.9a1 1 0 0 1-.88-.55l-.42-.85a1 1 0 0 0-.92-.6H13a1 1 0 0 0-1 1v5a1 1 0 0 0 1 1Z";

/** @param {string} from @returns {Part} */
const outline = (from) => ({ from, paint: "outline" });
/** @param {string} from @returns {Part} */
const round = (from) => ({ from, round: true });
/** The same icon while it is on. @param {string} from @param {string} area @returns {Part[]} */
const active = (from, area) => [{ from }, { from: area, paint: "fill", opacity: 0.1 }];

/** @param {Part} part @param {keyof typeof panels} side @param {number} [opacity] @returns {Part[]} */
const withPanel = (part, side, opacity) => [
  part,
  { from: panels[side], paint: "fill", ...(opacity && { opacity }) },
];

/** Keeps the grid and the weight of the line set inside its box. @param {string} from @returns {Part} */
const wide = (from) => ({ from, wide: true });

/** @type {Record<string, Drawing>} */
export const icons = {
  "align-right": { from: "text-align-end" },
  archive: outline("archive"),
  "arrow-down-to-line": { from: "arrow-down-to-line", weight: 1.25 },
  "arrow-left": { from: "arrow-left" },
  "arrow-right": { from: "arrow-right" },
  "arrow-undo-down": { from: "undo-2", weight: 1 },
  "arrow-up": outline("arrow-up"),
  "book-open": wide("book-open"),
  brain: { from: "brain" },
  branch: outline("git-branch"),
  "bubble-5": { from: "message-circle" },
  "bullet-list": { from: "list" },
  car: wide("car"),
  check: { from: "check" },
  "check-small": { from: "check", scale: 0.75 },
  checklist: { from: "list-checks" },
  "chevron-double-right": { from: "chevrons-right" },
  "chevron-down": { from: "chevron-down" },
  "chevron-grabber-vertical": { from: "chevrons-up-down" },
  "chevron-left": { from: "chevron-left" },
  "chevron-right": { from: "chevron-right" },
  "circle-ban-sign": round("ban"),
  "circle-check": { from: "circle-check" },
  "circle-x": {
    from: "M12 2a10 10 0 1 0 0 20 10 10 0 0 0 0-20zM15.7 9.7 13.4 12l2.3 2.3-1.4 1.4L12 13.4l-2.3 2.3-1.4-1.4 2.3-2.3-2.3-2.3 1.4-1.4 2.3 2.3 2.3-2.3z",
    paint: "fill",
  },
  close: { from: "x" },
  "close-small": { from: "x", scale: 0.75 },
  "cloud-upload": { from: "cloud-upload" },
  code: { from: "code" },
  "code-lines": { from: "M4 6h6M14 6h6M4 12h11M19 12h1M4 18h3M11 18h9" },
  collapse: { from: "minimize-2" },
  comment: { from: "message-square-text" },
  console: { from: "terminal" },
  copy: round("copy"),
  dash: outline("minus"),
  discord: { from: "discord", paint: "fill" },
  "dot-grid": {
    from: "M5 10.5a1.5 1.5 0 1 0 0 3 1.5 1.5 0 0 0 0-3zM12 10.5a1.5 1.5 0 1 0 0 3 1.5 1.5 0 0 0 0-3zM19 10.5a1.5 1.5 0 1 0 0 3 1.5 1.5 0 0 0 0-3z",
    paint: "fill",
  },
  download: { from: "download" },
  edit: outline("square-pen"),
  "edit-small-2": { ...outline("pencil"), scale: 0.8 },
  enter: { from: "corner-down-left" },
  expand: { from: "maximize-2" },
  eye: round("eye"),
  "file-spreadsheet": wide("file-spreadsheet"),
  "file-text": wide("file-text"),
  "file-tree": { from: "folder-tree" },
  "file-tree-active": active("folder-tree", folders),
  folder: round("folder"),
  "folder-add-left": { from: "folder-plus" },
  fork: { from: "git-fork" },
  "git-compare": wide("git-compare"),
  github: { from: "github", paint: "fill" },
  glasses: { from: "glasses" },
  help: { from: "circle-question-mark" },
  keyboard: { from: "keyboard" },
  "layout-bottom": outline("panel-bottom"),
  "layout-bottom-full": withPanel({ from: frame }, "bottom"),
  "layout-bottom-partial": withPanel({ from: "panel-bottom" }, "bottom", 0.16),
  "layout-left": outline("panel-left"),
  "layout-left-full": withPanel({ from: frame }, "left"),
  "layout-left-partial": withPanel({ from: "panel-left" }, "left", 0.16),
  "layout-right": outline("panel-right"),
  "layout-right-full": withPanel(outline(frame), "right"),
  "layout-right-partial": withPanel(outline("panel-right"), "right", 0.16),
  link: outline("link"),
  "list-tree": wide("list-tree"),
  "magnifying-glass": { from: "search" },
  "magnifying-glass-menu": { from: "text-search" },
  mcp: round("plug"),
  menu: { from: "menu" },
  models: { from: "box" },
  "new-session": { from: "message-square-plus" },
  "new-session-active": active("message-square-plus", bubble),
  "notebook-pen": wide("notebook-pen"),
  "open-file": { from: "file-symlink" },
  "pencil-line": { from: "pencil-line" },
  photo: { from: "image" },
  plus: { from: "plus" },
  "plus-small": { from: "plus", scale: 0.75 },
  prompt: { from: "message-square-code" },
  providers: { from: "blocks" },
  reset: { from: "undo-2" },
  review: { from: "file-diff" },
  "review-active": active("file-diff", page),
  "rotate-ccw": wide("rotate-ccw"),
  scale: wide("scale"),
  selector: { from: "chevrons-up-down", scale: 0.85 },
  server: { from: "server" },
  "settings-gear": { from: "settings" },
  share: { from: "share" },
  shield: { from: "shield" },
  sidebar: { from: "panel-left" },
  "sidebar-active": active("panel-left", panels.left),
  sliders: { from: "sliders-horizontal" },
  "speech-bubble": { from: "message-square" },
  "square-arrow-top-right": { from: "square-arrow-out-up-right" },
  status: { from: "square-activity" },
  "status-active": active("square-activity", frame),
  stop: {
    from: "M7 5h10a2 2 0 0 1 2 2v10a2 2 0 0 1-2 2H7a2 2 0 0 1-2-2V7a2 2 0 0 1 2-2z",
    paint: "fill",
  },
  task: { from: "clipboard-check" },
  terminal: { from: "square-terminal" },
  "terminal-active": active("square-terminal", frame),
  trash: outline("trash-2"),
  warning: { from: "triangle-alert" },
  "window-cursor": [
    { from: "M21 11V5a2 2 0 0 0-2-2H5a2 2 0 0 0-2 2v14a2 2 0 0 0 2 2h6", weight: 1.07143 },
    {
      from: "M12.03 12.68a.5.5 0 0 1 .65-.65l9 3.5a.5.5 0 0 1-.03.94l-3.45 1.07a1 1 0 0 0-.66.66l-1.07 3.44a.5.5 0 0 1-.94.03z",
      paint: "fill",
      weight: 0.25,
    },
  ],
};

/** @type {Record<string, { box: 16 | 20, drawing: Drawing }>} */
export const iconsV2 = {
  edit: { box: 16, drawing: { from: "square-pen" } },
  "folder-add-left": { box: 16, drawing: { from: "folder-plus" } },
  "grid-plus": {
    box: 16,
    drawing: { from: "M4 4h6v6H4zM14 4h6v6h-6zM4 14h6v6H4zM17 14v6M14 17h6" },
  },
  help: { box: 16, drawing: { from: "circle-question-mark" } },
  "sidebar-right": { box: 20, drawing: outline("panel-right") },
  status: { box: 20, drawing: { from: "square-activity" } },
  "status-active": { box: 20, drawing: active("square-activity", frame) },
  "magnifying-glass": { box: 16, drawing: { from: "search" } },
  menu: { box: 16, drawing: { from: "menu" } },
  plus: { box: 16, drawing: { from: "plus" } },
  "settings-gear": { box: 16, drawing: { from: "settings" } },
  "chevron-down": { box: 16, drawing: { from: "chevron-down" } },
  close: { box: 20, drawing: { from: "x" } },
  "xmark-small": { box: 16, drawing: { from: "x", scale: 0.75 } },
  "outline-chevron-down": { box: 16, drawing: { from: "chevron-down" } },
  "outline-dots": { box: 16, drawing: { from: "ellipsis" } },
};
