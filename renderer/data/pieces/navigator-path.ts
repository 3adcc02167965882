import { isDay } from "../../../platform/accounting/records/days";

const FOLDER = "pieces/";

/** The path of a piece from its folder "pieces" on, however it was stored. */
export function normalizeTolvoPiecePath(path: string): string {
  const slashed = path.replaceAll("\\", "/");
  if (slashed.startsWith(FOLDER)) return slashed;
  const start = slashed.lastIndexOf(`/${FOLDER}`);
  return start < 0 ? slashed : slashed.slice(start + 1);
}

/** Where the navigator files a piece: pieces, year, month, category, file. */
export function tolvoPieceNavigatorPath(
  path: string,
  nature: string | null | undefined,
  navigatorDate: string | null | undefined,
): string {
  const stored = normalizeTolvoPiecePath(path);
  const [folder, year, month, category, ...file] = stored.split("/");
  if (`${folder}/` !== FOLDER || file.length === 0) return stored;
  switch (nature?.toUpperCase()) {
    case "OPENING_BALANCES":
      return [folder, year, month, "OPENING_BALANCES", ...file].join("/");
    case "RELEVE_BANCAIRE": {
      const day = navigatorDate?.slice(0, 10);
      if (!day || !isDay(day)) return stored;
      return [folder, day.slice(0, 4), day.slice(5, 7), category, ...file].join("/");
    }
    default:
      return stored;
  }
}
