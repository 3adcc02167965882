import { createEffect, createMemo, createSignal, getOwner, on, runWithOwner } from "solid-js";
import type { BlockingSection } from "../../platform/accounting/records/blockings";
import { createEntityCreateDraft, type EntityCreateDraft } from "../forms/entities/create-draft";
import type { RecordConfig } from "../forms/entities/entity-config";
import { COMMITMENT_CONFIG, FIXED_ASSET_CONFIG } from "../forms/entities/entity-configs";
import { type Fields, isSame } from "../foundation/values";
import type { UnsavedWork } from "../state/unsaved-work";

export type RecordsLeaf = "annotation-engagements" | "qualification-immobilisation";

interface RecordKind {
  readonly entity: "commitment" | "fixed_asset";
  readonly section: BlockingSection;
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
    section: "commitment",
    config: COMMITMENT_CONFIG,
    newLabel: "Nouvel engagement",
    add: "Ajouter un engagement",
    remove: "Retirer l'engagement",
    removeAll: "Retirer les engagements",
    removed: "Engagement retiré",
  },
  "qualification-immobilisation": {
    entity: "fixed_asset",
    section: "immobilisation",
    config: FIXED_ASSET_CONFIG,
    newLabel: "Nouvelle immobilisation",
    add: "Ajouter une immobilisation",
    remove: "Retirer l'immobilisation",
    removeAll: "Retirer les immobilisations",
    removed: "Immobilisation retirée",
  },
};
export const recordsLeaves = Object.keys(attachable) as RecordsLeaf[];

interface LeftRecord {
  readonly values: Fields;
  readonly isOwn: boolean;
}

/** Records that are being written down for a piece; their rows may be folded meanwhile. */
export function createNewRecords(
  docId: string,
  unsaved: UnsavedWork,
  /** What the piece tells of a record. */
  told: (leaf: RecordsLeaf) => Fields,
  onEnd: (leaf: RecordsLeaf) => void,
) {
  const owner = getOwner();
  const [begun, setBegun] = createSignal<ReadonlyMap<RecordsLeaf, EntityCreateDraft>>(new Map());
  const own = new Set<RecordsLeaf>();
  /** What was typed before the piece left the screen, until its record is begun anew. */
  const left = new Map(
    recordsLeaves.flatMap((leaf) => {
      const record = unsaved.read<LeftRecord>(leaf);
      return record ? [[leaf, record] as const] : [];
    }),
  );

  function drop(leaf: RecordsLeaf) {
    own.delete(leaf);
    left.delete(leaf);
    // The screen may be gone by now, and its effects with it.
    unsaved.write(leaf, undefined);
    setBegun((now) => new Map([...now].filter(([one]) => one !== leaf)));
    onEnd(leaf);
  }
  function begin(leaf: RecordsLeaf, isOwn: boolean) {
    if (begun().has(leaf)) return;
    const { config, newLabel: label } = attachable[leaf];
    const initialValues = { source_doc_id: docId, ...told(leaf) };
    const end = () => drop(leaf);
    const draft = runWithOwner(owner, () =>
      createEntityCreateDraft({ config, initialValues, label, onCreated: end, onCancel: end }),
    );
    if (isOwn) own.add(leaf);
    if (!draft) return;
    for (const [key, value] of Object.entries(left.get(leaf)?.values ?? {})) {
      draft.editor.setValue(key, value);
    }
    left.delete(leaf);
    setBegun((now) => new Map([...now, [leaf, draft]]));
  }
  for (const leaf of recordsLeaves) {
    const known = createMemo(() => told(leaf), undefined, { equals: isSame });
    // A piece that is put right meanwhile puts its records right, too.
    createEffect(on(known, (now) => begun().get(leaf)?.editor.learn(now)));
    createEffect(() => {
      const draft = begun().get(leaf);
      const isTyped = draft && draft.controller.dirtyCount() > 0;
      const typed = isTyped && { values: draft.editor.entered(), isOwn: own.has(leaf) };
      unsaved.write(leaf, typed || left.get(leaf));
    });
  }
  return {
    begin,
    drop,
    of: (leaf: RecordsLeaf) => begun().get(leaf),
    /** Those that the user began and left with something in them. */
    wereLeft: recordsLeaves.filter((leaf) => left.get(leaf)?.isOwn),
  };
}
