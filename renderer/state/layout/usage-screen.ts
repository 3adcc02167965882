/*
 * Maps a route and its active tab to the name of one screen. Home wins over any tab; on a session
 * route the first matching pattern decides, so the particular table patterns must stand before the
 * general one. Unmatched tabs and all other routes count as "session".
 */
import type { AppRoute } from "./route";

type UsageScreen =
  "home" | "session" | "documents" | "bank" | "accounting" | "declarations" | "analytics";

/** The first form that a tab has tells on which screen its user is. */
const screens: readonly [form: RegExp, screen: UsageScreen][] = [
  [/^context$/, "session"],
  [/^review$/, "accounting"],
  [/^doc:\/\//, "documents"],
  [/^(view|analytics):\/\//, "analytics"],
  [/^declaration(-artifact)?:\/\//, "declarations"],
  [/^table:\/\/.*(bank|releve|transaction)/, "bank"],
  [/^table:\/\/.*(declaration|fiscal|tax|tva)/, "declarations"],
  [/^table:\/\/.*(document|piece|invoice|facture)/, "documents"],
  [/^table:\/\//, "accounting"],
  [/^file:\/\/((.*\/)?(views|reports)\/|.*\.mdx$)/, "analytics"],
  [/^file:\/\/.*\.(pdf|png|jpe?g|webp|csv|xlsx?|ods|txt)$/, "documents"],
];

function tolvoUsageScreenFromTab(tab: string | undefined): UsageScreen | undefined {
  const id = tab?.toLowerCase() ?? "";
  return screens.find(([form]) => form.test(id))?.[1];
}

export function tolvoUsageScreenFromRoute(route: AppRoute, activeTab?: string): UsageScreen {
  if (route.type === "home") return "home";
  return (route.type === "session" && tolvoUsageScreenFromTab(activeTab)) || "session";
}
