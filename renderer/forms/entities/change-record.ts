import type { Database } from "../../data/database";
import type { Fields } from "../../foundation/values";
import { type EntityEditor, type SaveResult, saveEntity } from "./entity-editor";
import { LAST_CHANGE_SQL } from "./last-change-sql";

/** An agent at work changes the books several times a second, mostly other records. */
const ATTEMPTS = 10;

/**
 * Saves a record that is there, unless others changed it since the form began: until the moment in which
 * it is written.
 */
export async function changeRecord(
  database: Database,
  editor: EntityEditor,
  id: string,
  /** As the books have it now. */
  read: () => Promise<Fields | undefined>,
): Promise<SaveResult> {
  for (let attempt = 1; ; attempt++) {
    const [last] = await database.query(LAST_CHANGE_SQL);
    const now = await read();
    if (!now)
      return {
        ok: false,
        error: "Modifié entre-temps\u00a0: cet élément n’est plus dans la liste.",
      };
    const news = editor.follow(now);
    if (news) return news;
    const known = { id, data: editor.knownData(), as_of: last?.id ?? 0 };
    const result = await saveEntity(database, editor.config, editor.data(), known);
    if (result.ok || result.code !== "outdated" || attempt === ATTEMPTS) return result;
  }
}
