import type { DocumentDetail } from "../../../platform/accounting/records/document-detail";
import type { ReconciliationGroup } from "../../../platform/accounting/records/reconciliation";
import type { McpToolResult } from "../../data/calls/answers";
import { useDatabase } from "../../data/context";
import type { OpenBooks } from "../../data/open-books";
import { endRefusal, tellChange } from "../../forms/tell-change";
import { showToast } from "../../kit/toast/toast";

interface Settled {
  readonly docId: string;
  /** The groups of the piece that the form is about. */
  readonly isAbout: (group: ReconciliationGroup) => boolean;
  readonly leave: () => void;
}

/**
 * Changes what settles a piece or a movement, once. An answer that was lost says nothing of its change, and
 * others may have been quicker: what failed is looked up, and a form that knows less than the books is left.
 */
export function createSettling({ docId, isAbout, leave }: Settled) {
  const database = useDatabase();
  const settled = () => {
    const { reconciliation_groups = [] } = (database.documentDetail(docId) ??
      {}) as Partial<DocumentDetail>;
    return JSON.stringify(
      reconciliation_groups.filter(isAbout).map(({ id, items }) => [id, items]),
    );
  };
  const known = settled();
  let isUnsure = false;

  async function isOutdated() {
    await database.loadDocument(docId, { force: true });
    const { error } = database.documentDetail(docId) ?? {};
    if (error) throw new Error(String(error));
    isUnsure = false;
    return settled() !== known;
  }
  function end() {
    endRefusal();
    showToast({
      title: "Rapprochement à vérifier",
      description: "Il a changé entre-temps : la liste est à jour.",
    });
    leave();
  }
  return async <Told extends object>(
    change: (books: OpenBooks) => Promise<McpToolResult<Told>>,
  ): Promise<Told | undefined> => {
    if (settled() !== known || (isUnsure && (await isOutdated()))) return void end();
    const answer = await tellChange(database, change);
    if (answer) return answer;
    isUnsure = true;
    // Without a connection the next attempt looks it up.
    if (await isOutdated().catch(() => false)) end();
    return undefined;
  };
}
