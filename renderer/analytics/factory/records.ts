import type { Platform } from "../../foundation/platform/platform";

/** A view or report that ships with the application and is written into every company's folder. */
export interface FactoryRow {
  /** Its file's name without the ending. */
  readonly name: string;
  readonly title: string;
  readonly folder?: string;
  readonly content: string;
}

/** How pages reach the files of a company's folder. */
export type FilePlatform = Pick<
  Platform,
  "readTextFile" | "writeTextFile" | "deleteFile" | "listDir"
>;

export type AnalyticsDirectory = "views" | "reports";

/** Of the views, as a new company's list shows them. */
export const FACTORY_FOLDER_ORDER = [
  "Pilotage",
  "Pièces & Saisie",
  "Comptabilité",
  "Fiscal",
] as const;
