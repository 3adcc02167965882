import type { AnalyticsDirectory, FactoryRow } from "./records";

/** Their texts are long, and a window's first picture does without them. */
export async function loadFactoryRows(
  directory: AnalyticsDirectory,
): Promise<readonly FactoryRow[]> {
  const { FACTORY_REPORTS, FACTORY_VIEWS } = await import("./documents");
  return directory === "views" ? FACTORY_VIEWS : FACTORY_REPORTS;
}
