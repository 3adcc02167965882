/*
 * Routes the creation, change and deletion of accounting records to the kind that the call names.
 * The table of kinds serves twice: its schemas tell the agent which fields an entity takes, and
 * its methods do the work, inside the transaction that comes with the call. An unknown entity and
 * an action that its kind lacks are each refused before anything is written. Reclassifying and
 * cutting documents bypass that table and go straight to their own functions.
 */
import { z } from "zod";
import { optional, record, text } from "../core/fields";
import { toJsonSchema } from "../core/json-schema";
import { Refusal } from "../core/refusal";
import { type ActionTool, changes } from "../core/tool";
import { cutPiece, reclassify, segment } from "../document-action/reclassify";
import { bankAccount } from "./bank-account";
import { commitment } from "./commitment";
import { document } from "./document";
import { fixedAsset } from "./fixed-asset";
import type { EntityKind } from "./kind";
import { refuseUnseen } from "./known";
import { salesSource } from "./sales-source";
import { sourceFile } from "./source-file";
import { thirdParty } from "./third-party";

const kinds = {
  third_party: thirdParty,
  commitment,
  fixed_asset: fixedAsset,
  bank_account: bankAccount,
  document,
  source_file: sourceFile,
  sales_source: salesSource,
} as const;

export type EntityKinds = typeof kinds;

const byName: Readonly<Record<string, EntityKind>> = kinds;

function kindOf(entity: string | undefined): EntityKind {
  // Object.hasOwn keeps inherited names out: "toString" would otherwise find a function on
  // Object.prototype and pass for a kind. A missing or empty entity ends as undefined too.
  const kind = entity && Object.hasOwn(byName, entity) ? byName[entity] : undefined;
  if (!kind) throw new Refusal("Ce type d’élément n’existe pas.", { code: "bad_request" });
  return kind;
}

const impossible = () => new Refusal("Cette action n’existe pas pour ce type d’élément.");

/** The fields of each entity, for the agent; the call itself names one. */
function fieldsOf(which: "createFields" | "patchFields") {
  const variants = Object.entries(byName).flatMap(([title, kind]) => {
    const fields = kind[which];
    // A kind without these fields gets no variant, so the agent sees no schema for an action that
    // the kind doesn't offer.
    if (!fields) return [];
    return [{ title, ...toJsonSchema(fields) }];
  });
  // The variants only describe. Zod doesn't validate against meta, so checking the fields is left
  // to the kind, as entityKind does with parse.
  return record.meta({
    description: "Depends on the entity: the schema that bears its name.",
    anyOf: variants,
  });
}

export const entityAction = {
  name: "entity_action",
  description:
    "Creates, changes and deletes third parties, commitments, fixed assets and bank accounts; corrects extracted data (source_file); says what a till, card service or web shop counts (sales_source); deletes, reclassifies and cuts pieces (document).",
  domain: "tiers",
  entities: {
    third_party: { domain: "tiers", noun: "Tiers" },
    commitment: { domain: "engagements", noun: "Engagement" },
    fixed_asset: { domain: "engagements", noun: "Immobilisation" },
    bank_account: { domain: "banque", noun: "Compte bancaire" },
    document: { domain: "documents", noun: "Pièce" },
    source_file: { domain: "documents", noun: "Pièce" },
    sales_source: { domain: "documents", noun: "Caisse ou service" },
  },
  actions: {
    CREATE: changes({
      label: "Entité créée",
      params: fieldsOf("createFields"),
      run: async (params, call) => {
        // Taken off its object and called bare, so a kind's methods can't rely on "this".
        const { create } = kindOf(call.entity);
        if (!create) throw impossible();
        return create(params, call);
      },
    }),
    PATCH: changes({
      label: "Entité modifiée",
      params: z.object({
        id: text,
        patch: fieldsOf("patchFields"),
        known: optional(record).describe("Fields as they were read: refused once they changed."),
      }),
      run: async ({ id, patch: fields, known }, call) => {
        const { patch, shown } = kindOf(call.entity);
        if (!patch) throw impossible();
        if (known) {
          // Has to come before the patch, which would otherwise be compared with its own result.
          // kindOf has already accepted the entity, so the name that refuseUnseen uses as a table
          // is a key of kinds.
          await refuseUnseen(call.tx, String(call.entity), id, known, await shown?.(id, call.tx));
        }
        await patch(id, fields, call);
      },
    }),
    DELETE: changes({
      label: "Entité supprimée",
      params: z.object({ id: text }),
      run: async ({ id }, call) => {
        const { remove } = kindOf(call.entity);
        if (!remove) throw impossible();
        await remove(id, call);
      },
    }),
    RECLASSIFY_DOCUMENT: changes({
      label: "Document reclassé",
      params: z.object({
        document_id: text,
        segments: z.array(segment).min(1, "Au moins un segment"),
      }),
      run: async ({ document_id, segments }, call) => {
        const [only] = segments;
        // One segment without pages stands for the whole document, which then only changes type.
        // One segment with pages, or two segments and more, means cutting.
        if (only && segments.length === 1 && !only.pages) {
          const unread = await reclassify(call, document_id, only.type);
          return { mode: "reclassify", segments_to_annotate: unread };
        }
        const unread = await cutPiece(call, document_id, segments);
        return { mode: "segment", segments_to_annotate: unread };
      },
    }),
  },
} as const satisfies ActionTool;
