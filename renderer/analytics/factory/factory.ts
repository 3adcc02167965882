/** A view or report that ships with the application and is written into every company's folder. */
export interface FactoryRow {
  /** Its file's name without the ending. */
  readonly name: string;
  readonly title: string;
  readonly folder?: string;
  readonly content: string;
}

export type AnalyticsDirectory = "views" | "reports";

const factory: Readonly<Record<AnalyticsDirectory, readonly FactoryRow[]>> = {
  views: [],
  reports: [],
};

export const getFactoryList = (directory: AnalyticsDirectory) => factory[directory];
