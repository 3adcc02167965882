/** A few colours from which most tokens are derived. */
export interface Palette {
  neutral: string;
  ink?: string;
  primary: string;
  accent?: string;
  success: string;
  warning: string;
  error: string;
  info: string;
  interactive?: string;
  diffAdd?: string;
  diffDelete?: string;
}

/** Colours without an ink; texts of code and markdown keep fixed colours. */
export interface Seeds {
  neutral: string;
  primary: string;
  success: string;
  warning: string;
  error: string;
  info: string;
  interactive: string;
  diffAdd?: string;
  diffDelete?: string;
}

/** Token names, without their leading hyphens, to CSS values. */
export type Tokens = Record<string, string>;

interface Overrides {
  overrides?: Tokens;
  v2Overrides?: Tokens;
}

/** The colours of one mode. */
export type ThemeVariant = Overrides &
  ({ palette: Palette; seeds?: undefined } | { seeds: Seeds; palette?: undefined });

export type Mode = "light" | "dark";

export interface DesktopTheme {
  $schema?: string;
  id: string;
  name: string;
  light: ThemeVariant;
  dark: ThemeVariant;
}
