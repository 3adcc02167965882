/**
 * Ids of the accounting tabs in the side panel. The id is all that is stored of a tab, so it carries
 * the whole address of what the tab shows. Readers give nothing for a tab of another kind.
 */
const TABLE_PREFIX = "table://";
const VIEW_PREFIX = "view://";
const DECLARATION_PREFIX = "declaration://";
const DECLARATION_ARTIFACT_PREFIX = "declaration-artifact://";
const ANALYTICS_PREFIX = "analytics://";
const DOC_PREFIX = "doc://";
const SEPARATOR = "::";

export type ViewFilters = Readonly<Record<string, string>>;

/** What follows the prefix, or nothing for another kind of tab. */
const after = (prefix: string, tab: string) =>
  tab.startsWith(prefix) ? tab.slice(prefix.length) : undefined;

/** The separator inside an address: files may be called anything. */
const INNER = ":%3A";

const labelled = (prefix: string, address: string, label: string | undefined) =>
  `${prefix}${address.replaceAll(SEPARATOR, INNER)}${label ? SEPARATOR + label : ""}`;

/** Only the first separator counts: labels may hold more. */
function splitLabel(text: string): { address: string; label?: string } {
  const end = text.indexOf(SEPARATOR);
  const address = (end < 0 ? text : text.slice(0, end)).replaceAll(INNER, SEPARATOR);
  return end < 0 ? { address } : { address, label: text.slice(end + SEPARATOR.length) };
}

export const tableTab = (name: string) => `${TABLE_PREFIX}${name}`;
export const tableFromTab = (tab: string) => after(TABLE_PREFIX, tab);

export function viewTab(name: string, filters: ViewFilters = {}): string {
  const query = new URLSearchParams();
  for (const [key, value] of Object.entries(filters)) {
    if (key.trim() && value.trim()) query.set(key.trim(), value.trim());
  }
  const view = name.trim();
  return `${VIEW_PREFIX}${view}${view && query.size > 0 ? `?${query}` : ""}`;
}

export function viewFromTab(
  tab: string,
): { name: string; filters: Record<string, string> } | undefined {
  const address = after(VIEW_PREFIX, tab);
  if (address === undefined) return undefined;
  const [view = ""] = address.split("?", 1);
  const name = view.trim();
  if (!name) return undefined;
  const query = new URLSearchParams(address.slice(view.length + 1));
  const filters = [...query].map(([key, value]) => [key.trim(), value.trim()] as const);
  return { name, filters: Object.fromEntries(filters.filter(([key, value]) => key && value)) };
}

export const declarationTab = (periodId: string, label?: string) =>
  labelled(DECLARATION_PREFIX, periodId, label);

export function declarationFromTab(tab: string): { periodId: string; label: string } | undefined {
  const text = after(DECLARATION_PREFIX, tab);
  if (text === undefined) return undefined;
  const { address, label = "Actions" } = splitLabel(text);
  return { periodId: address, label };
}

export const declarationArtifactTab = (declarationId: string, label?: string) =>
  labelled(DECLARATION_ARTIFACT_PREFIX, declarationId, label);

export function declarationArtifactFromTab(
  tab: string,
): { declarationId: string; label: string } | undefined {
  const text = after(DECLARATION_ARTIFACT_PREFIX, tab);
  if (text === undefined) return undefined;
  const { address, label = "PDF déclaration" } = splitLabel(text);
  return { declarationId: address, label };
}

export function analyticsTab(filePath: string, label = "", icon?: string): string {
  // The last part of three is the icon, whatever stands in the label.
  const hasIcon = icon || label.includes(SEPARATOR);
  return labelled(ANALYTICS_PREFIX, filePath, hasIcon ? label + SEPARATOR + (icon ?? "") : label);
}

export function analyticsFromTab(
  tab: string,
): { path: string; label: string; icon: string | undefined } | undefined {
  const text = after(ANALYTICS_PREFIX, tab);
  if (text === undefined) return undefined;
  const { address: path, label: told = "" } = splitLabel(text);
  const end = told.lastIndexOf(SEPARATOR);
  const label = end < 0 ? told : told.slice(0, end);
  const icon = end < 0 ? undefined : told.slice(end + SEPARATOR.length);
  const filename = path.slice(path.lastIndexOf("/") + 1).replace(/\.mdx$/, "");
  return { path, label: label || filename || path, icon: icon || undefined };
}

/** The tab in which a view is open already, maybe under the name or the icon that it had then. */
export function openTabOfView(open: readonly string[], tab: string): string | undefined {
  const path = analyticsFromTab(tab)?.path;
  return path && open.find((other) => analyticsFromTab(other)?.path === path);
}

/** The address is a path of a file, or "document://" and the id of a piece. */
export const docTab = (address: string, label?: string) => labelled(DOC_PREFIX, address, label);

export function docFromTab(tab: string): { url: string; label: string } | undefined {
  const text = after(DOC_PREFIX, tab);
  if (text === undefined) return undefined;
  const { address, label = siteOf(address) } = splitLabel(text);
  return { url: address, label };
}

const siteOf = (address: string) =>
  URL.canParse(address) ? new URL(address).hostname.replace("www.", "") : "Document";

export const tabReaders = [
  tableFromTab,
  viewFromTab,
  declarationFromTab,
  declarationArtifactFromTab,
  analyticsFromTab,
  docFromTab,
];

/** A newer version, taken back since, may have stored tabs of other kinds. */
export const isAccountingTab = (tab: string) => tabReaders.some((read) => read(tab) !== undefined);
