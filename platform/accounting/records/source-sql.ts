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

/** Words that may follow a relation and aren't its other name. */
const reserved =
  /^(where|group|having|window|order|limit|offset|fetch|join|natural|left|right|inner|full|cross|on|using|union|intersect|except)$/i;

const placeholder = /\{\{([A-Za-z_]\w*)\}\}/g;
const filter = /\$([\p{L}\p{N}_]+)/gu;

export type Values = Readonly<Record<string, string>>;

const inSql = (value: string) => value.replaceAll("'", "''");

/** Puts values in place of `{{name}}`; names that it doesn't know stay. */
export const fill = (text: string, values: Values): string =>
  text.replace(placeholder, (written, name: string) =>
    Object.hasOwn(values, name) ? (values[name] ?? "") : written,
  );

const namesIn = (text: string, pattern: RegExp) => [
  ...new Set(Array.from(text.matchAll(pattern), ([, name = ""]) => name)),
];
export const placeholdersIn = (text: string) => namesIn(text, placeholder);
export const filtersIn = (sql: string) => namesIn(sql, filter);

/**
 * Puts in what a statement leaves open: `{{name}}` of the period, `$name` of a filter. Each value is one
 * text for the database, whether its place stands in quotes or not, and is never read for more names.
 */
export const fillSql = (sql: string, values: Values, filters: Values): string =>
  // The name of a column may hold an apostrophe: "Chiffre d'affaires".
  sql.replace(/'[^']*'|"[^"]*"|[^'"]+/g, (part) => {
    const write = (value: string) => {
      if (part.startsWith('"')) return value.replaceAll('"', '""');
      return part.startsWith("'") ? inSql(value) : `'${inSql(value)}'`;
    };
    return part.replace(
      new RegExp(`${placeholder.source}|${filter.source}`, "gu"),
      (written, name?: string, filtered = "") => {
        const [known, key] = name === undefined ? [filters, filtered] : [values, name];
        return Object.hasOwn(known, key) ? write(known[key] ?? "") : written;
      },
    );
  });

const blank = (text: string) => " ".repeat(text.length);

/** Without its notes, which a clause at the end would become part of, and without the last semicolon. */
export const plainStatement = (sql: string): string =>
  sql
    .replace(/'[^']*'|"[^"]*"|--.*|\/\*[\s\S]*?\*\//g, (part) => (/^['"]/.test(part) ? part : " "))
    .replace(/;?\s*$/, "");

/** A statement's own words at their places: what stands in quotes, notes and parentheses is blank. */
function topLevel(sql: string): string {
  let depth = 0;
  return sql
    .replace(/'[^']*'?|"[^"]*"?|--.*|\/\*[\s\S]*?\*\//g, blank)
    .replace(/[()]|[^()]+/g, (part) => {
      if (part === "(") depth += 1;
      else if (part === ")") depth = Math.max(depth - 1, 0);
      else if (depth === 0) return part;
      return blank(part);
    });
}

/** The day by which a period chooses the rows of a statement; none when it reads nothing that has one. */
export function dateColumn(sql: string): string | undefined {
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
    .map((day) => new RegExp(`(?:\\b[A-Za-z_]\\w*\\s*\\.\\s*)?\\b${day}\\b`, "i").exec(words)?.[0])
    .find(Boolean);
}

const lastClauses = /\b(?:GROUP\s+BY|HAVING|WINDOW|ORDER\s+BY|LIMIT|OFFSET|FETCH)\b/i;

/** Restricts a plain statement, and each part of a union, by conditions on its day. */
export function restrict(
  sql: string,
  condition: (column: string) => string,
  column?: string,
): string {
  let at = 0;
  return topLevel(sql)
    .split(/(\b(?:UNION|INTERSECT|EXCEPT)\b)/i)
    .map((words, index) => {
      const text = sql.slice(at, at + words.length);
      at += words.length;
      const day = column ?? dateColumn(text);
      if (index % 2 === 1 || !day) return text;
      const end = lastClauses.exec(words)?.index ?? text.length;
      const verb = /\bWHERE\b/i.test(words.slice(0, end)) ? "AND" : "WHERE";
      return `${text.slice(0, end)} ${verb} ${condition(day)} ${text.slice(end)}`;
    })
    .join("");
}

export const isBetween = (from: string, to: string) => (column: string) =>
  `${column} >= '${inSql(from)}' AND ${column} <= '${inSql(to)}'`;
export const isEqual = (value: string) => (column: string) => `${column} = '${inSql(value)}'`;
