import { builtInTheme } from "./fe-2";
import type { DesktopTheme } from "./theme";

export const BUILT_IN_ID = builtInTheme.id;

type Loader = () => Promise<DesktopTheme>;

const files: Record<string, Loader> = {
  ...import.meta.glob<DesktopTheme>("./themes/*.json", { import: "default" }),
  [`./themes/${BUILT_IN_ID}.json`]: async () => builtInTheme,
};

const ids = Object.keys(files)
  .map((path) => path.slice("./themes/".length, -".json".length))
  .sort();

const known: ReadonlySet<string> = new Set(ids);

/** Every theme's loader by its path; a theme is read when it is first needed. */
export const getFiles = () => files;

export const themeIDs = (): readonly string[] => ids;

export const knownThemes = () => known;

/** The id in use today for a stored or requested one. */
export const normalize = (id: string) => (id === "fe-1" ? BUILT_IN_ID : id);

/** Display names for themes whose record is not loaded yet. */
export const names: Partial<Record<string, string>> = {
  amoled: "AMOLED",
  aura: "Aura",
  ayu: "Ayu",
  carbonfox: "Carbonfox",
  catppuccin: "Catppuccin",
  "catppuccin-frappe": "Catppuccin Frappe",
  "catppuccin-macchiato": "Catppuccin Macchiato",
  cobalt2: "Cobalt2",
  cursor: "Cursor",
  dracula: "Dracula",
  everforest: "Everforest",
  "fe-2": "FE-2",
  ferrolin: "Ferrolin",
  flexoki: "Flexoki",
  github: "GitHub",
  gruvbox: "Gruvbox",
  kanagawa: "Kanagawa",
  "lucent-didi": "Zidoro Vavi",
  material: "Material",
  matrix: "Matrix",
  mercury: "Mercury",
  monokai: "Monokai",
  nightowl: "Night Owl",
  nord: "Nord",
  "one-dark": "One Dark",
  onedarkpro: "One Dark Pro",
  didi: "Didi",
  "osaka-jade": "Osaka Jade",
  palenight: "Palenight",
  rosepine: "Rose Pine",
  shadesofpurple: "Shades of Purple",
  solarized: "Solarized",
  synthwave84: "Synthwave '84",
  tokyonight: "Tokyonight",
  vercel: "Vercel",
  vesper: "Vesper",
  zenburn: "Zenburn",
};
