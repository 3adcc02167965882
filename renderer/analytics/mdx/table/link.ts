import { announce } from "../../../foundation/window-events";
import { cellOf, type TableRow } from "../../../tables/row";

/** "file://{storage_url}" for a row; nothing where the row says none of it. */
export function linkOf(template: string, row: TableRow): string | undefined {
  const link = template.replace(/\{(\w+)\}/g, (_, name, place) => {
    const value = String(cellOf(row, name) ?? "");
    return template.slice(0, place).includes("?") ? encodeURIComponent(value) : value;
  });
  return link && link !== template.replace(/\{\w+\}/g, "") ? link : undefined;
}

/** Returns and movements have their place on a screen; everything else is a tab. */
export function openLink(link: string, openTab: (tab: string) => void): void {
  const [, kind, id = "", part = ""] = /^(declaration|movement):\/\/(.+?)::(.+)$/.exec(link) ?? [];
  if (kind === "declaration") {
    announce("tolvo-open-declarations", { periodId: id, formCode: part });
  } else if (kind === "movement") {
    announce("tolvo-open-document", { doc_id: id, section: "reconciliation", movement: part });
  } else openTab(link);
}
