import { onColour } from "./ingredients";
import { type Cell, type Row, readCell } from "./table";

/** Each tone of the system with the scale that it is drawn from. */
export const statuses = [
  ["success", "success"],
  ["warning", "warning"],
  ["critical", "error"],
  ["info", "info"],
] as const;

type ColourScale = "success" | "warning" | "error" | "info" | "interactive";

export const baseFill = (scale: ColourScale): Row => [`${scale}.4`, `${scale}.6`];
export const weakFill = (scale: ColourScale): Row => [`${scale}.3`, `${scale}.5`];
export const strongFill = (scale: ColourScale): Row => `${scale}.10`;

/** What reads best on a fill, white or black. */
export function on(fill: Row): Row {
  const cell =
    (isDark: boolean): Cell =>
    (ingredients) =>
      onColour(readCell(fill, ingredients, isDark));
  return [cell(false), cell(true)];
}
