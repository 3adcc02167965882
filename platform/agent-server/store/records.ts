import type { Database } from "./database";

/** Reads the column `record` of the rows found. */
export function records<Kind>(
  database: Database,
  query: string,
): (...values: (string | number)[]) => Kind[] {
  const statement = database.prepare(query).raw();
  return (...values) =>
    statement.all(values).map((row): Kind => {
      const [json] = Array.isArray(row) ? row : [];
      return JSON.parse(json);
    });
}
