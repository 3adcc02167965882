import { createSignal, getOwner, onCleanup, runWithOwner } from "solid-js";
import { createEntityCreateDraft, type EntityCreateDraft } from "../forms/entities/create-draft";
import type { RecordConfig } from "../forms/entities/entity-config";
import { COMMITMENT_CONFIG, FIXED_ASSET_CONFIG } from "../forms/entities/entity-configs";
import type { Fields } from "../foundation/values";

export type RecordsLeaf = "annotation-engagements" | "qualification-immobilisation";

interface RecordKind {
  readonly entity: "commitment" | "fixed_asset";
  readonly config: RecordConfig;
  readonly newLabel: string;
  readonly add: string;
  readonly remove: string;
  readonly removeAll: string;
  readonly removed: string;
}

/** What a user may hang on a piece. */
export const attachable: Readonly<Record<RecordsLeaf, RecordKind>> = {
  "annotation-engagements": {
    entity: "commitment",
    config: COMMITMENT_CONFIG,
    newLabel: "Nouvel engagement",
    add: "Ajouter un engagement",
    remove: "Retirer l'engagement",
    removeAll: "Retirer les engagements",
    removed: "Engagement retiré",
  },
  "qualification-immobilisation": {
    entity: "fixed_asset",
    config: FIXED_ASSET_CONFIG,
    newLabel: "Nouvelle immobilisation",
    add: "Ajouter une immobilisation",
    remove: "Retirer l'immobilisation",
    removeAll: "Retirer les immobilisations",
    removed: "Immobilisation retirée",
  },
};
export const recordsLeaves = Object.keys(attachable) as RecordsLeaf[];

/** What was typed for records of pieces that left the screen before they were saved. */
const left = new Map<string, { readonly values: Fields; readonly isOwn: boolean }>();

/** Records that are being written down for a piece; their rows may be folded meanwhile. */
export function createNewRecords(docId: string, onEnd: (leaf: RecordsLeaf) => void) {
  const owner = getOwner();
  const [begun, setBegun] = createSignal<ReadonlyMap<RecordsLeaf, EntityCreateDraft>>(new Map());
  const own = new Set<RecordsLeaf>();
  const keyOf = (leaf: RecordsLeaf) => `${docId}:${leaf}`;

  function drop(leaf: RecordsLeaf) {
    own.delete(leaf);
    setBegun((now) => new Map([...now].filter(([one]) => one !== leaf)));
    onEnd(leaf);
  }
  /** `known` is what a question tells of the record; without it the user began it. */
  function begin(leaf: RecordsLeaf, known?: Fields) {
    if (begun().has(leaf)) return;
    const { config, newLabel: label } = attachable[leaf];
    const initialValues = { source_doc_id: docId, ...known, ...left.get(keyOf(leaf))?.values };
    const end = () => drop(leaf);
    const draft = runWithOwner(owner, () =>
      createEntityCreateDraft({ config, initialValues, label, onCreated: end, onCancel: end }),
    );
    if (!known) own.add(leaf);
    if (draft) setBegun((now) => new Map([...now, [leaf, draft]]));
  }
  onCleanup(() => {
    for (const leaf of recordsLeaves) {
      const draft = begun().get(leaf);
      left.delete(keyOf(leaf));
      if (!draft || draft.controller.dirtyCount() === 0) continue;
      left.set(keyOf(leaf), { values: draft.editor.values(), isOwn: own.has(leaf) });
    }
  });
  return {
    begin,
    drop,
    of: (leaf: RecordsLeaf) => begun().get(leaf),
    /** Those that the user began and left with something in them. */
    wereLeft: recordsLeaves.filter((leaf) => left.get(keyOf(leaf))?.isOwn),
  };
}
