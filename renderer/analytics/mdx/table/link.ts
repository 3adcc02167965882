import { cellOf, type TableRow } from "../../../tables/row";

/** "file://{storage_url}" for a row; nothing where the row says none of it. */
export function linkOf(template: string, row: TableRow): string | undefined {
  const link = template.replace(/\{(\w+)\}/g, (_, name, place) => {
    const value = String(cellOf(row, name) ?? "");
    return template.slice(0, place).includes("?") ? encodeURIComponent(value) : value;
  });
  return link && link !== template.replace(/\{\w+\}/g, "") ? link : undefined;
}
