/** What a statement may read, with the day by which a period chooses its rows; the first counts. */
const dated: readonly (readonly [relations: string, column: string])[] = [
  ["v_transaction_list|bank_transaction", "value_date"],
  ["v_ecritures_normalisees|v_ecritures|journal_entry_header", "entry_date"],
  ["v_document_list|v_open_invoices|document", "doc_date"],
  ["v_declaration_dashboard", "start_date"],
  ["fiscal_obligation", "due_date"],
  ["period|v_commitment_summary|commitment", "start_date"],
  ["v_pending_schedules|commitment_schedule", "due_date"],
];
const days = ["value_date", "entry_date", "doc_date", "start_date", "due_date"];

/** Puts values in place of `{{name}}`; inside an SQL text a quote in them must not end the text. */
export function fill(
  text: string,
  values: Readonly<Record<string, string>>,
  write: (value: string) => string = (value) => value,
): string {
  return text.replace(/\{\{([A-Za-z_]\w*)\}\}/g, (written, name: string) =>
    Object.hasOwn(values, name) ? write(values[name] ?? "") : written,
  );
}

export const inSql = (value: string) => value.replaceAll("'", "''");

/** Blanks out what stands in quotes and parentheses: only the statement's own words are left. */
function topLevel(sql: string): string {
  let depth = 0;
  let quoted = false;
  return [...sql]
    .map((letter) => {
      if (letter === "'") quoted = !quoted;
      if (!quoted && letter === ")") depth = Math.max(depth - 1, 0);
      const shown = !quoted && depth === 0 && letter !== "'" && letter !== ")";
      if (!quoted && letter === "(") depth += 1;
      return shown && letter !== "(" ? letter : " ";
    })
    .join("");
}

/** Restricts a statement to days, as the preview of a template does. */
export function betweenDays(
  sql: string,
  { from, to }: { readonly from: string; readonly to: string },
  column: string | undefined = dateColumn(sql),
): string {
  if (!column) return sql;
  const words = topLevel(sql);
  const end = /\b(GROUP\s+BY|ORDER\s+BY|LIMIT)\b/i.exec(words)?.index ?? sql.length;
  const verb = /\bWHERE\b/i.test(words.slice(0, end)) ? "AND" : "WHERE";
  const clause = ` ${verb} ${column} >= '${inSql(from)}' AND ${column} <= '${inSql(to)}' `;
  return sql.slice(0, end) + clause + sql.slice(end);
}

const reserved = /^(where|group|order|limit|join|left|right|inner|full|cross|on|union)$/i;

function dateColumn(sql: string): string | undefined {
  const words = topLevel(sql);
  for (const [relations, column] of dated) {
    const found = new RegExp(
      `\\b(?:FROM|JOIN)\\s+(?:${relations})\\b(?:\\s+(?:AS\\s+)?([A-Za-z_]\\w*))?`,
      "i",
    ).exec(words);
    if (!found) continue;
    const alias = found[1];
    return alias && !reserved.test(alias) ? `${alias}.${column}` : column;
  }
  // Another table, or a part of the statement that has a name: its own words tell the day.
  return days
    .map((day) => new RegExp(`(?:\\b[A-Za-z_]\\w*\\.)?\\b${day}\\b`, "i").exec(words)?.[0])
    .find(Boolean);
}
