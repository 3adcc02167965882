import { type Accessor, createResource } from "solid-js";
import { useDatabase } from "../../data/context";
import type { Sql } from "../../foundation/sql";
import { listen } from "../../foundation/window-events";
import type { SelectOption } from "./entity-config";

/** Choices of the company on screen, by their statement; other books, or changed ones, have others. */
const known = new Map<string, Promise<readonly SelectOption[]>>();
let folder: string | undefined;
listen("tolvo-db-changed", () => known.clear());

/** The choices that a statement gives, read once for all fields that offer them. */
export function createDynamicOptions(
  directory: string,
  statement: Accessor<Sql<SelectOption> | undefined>,
) {
  const database = useDatabase();

  function load(sql: Sql<SelectOption>) {
    if (folder !== directory) known.clear();
    folder = directory;
    const there = known.get(sql);
    if (there) return there;
    const options = database.query(sql);
    known.set(sql, options);
    // A failed reading is tried again by the next field.
    options.catch(() => known.delete(sql));
    return options.catch((): readonly SelectOption[] => []);
  }
  const [options] = createResource(statement, load);
  return { options: () => options.latest ?? [], loading: () => options.loading };
}
