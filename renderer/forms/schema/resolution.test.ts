import { expect, test } from "vitest";
import type { Blocking } from "../../../platform/accounting/records/blockings";
import { type BlockedPiece, resolveBlockingContentSpec } from "./resolution";

const answer = (blocking: Partial<Blocking>, more: Partial<BlockedPiece> = {}) =>
  resolveBlockingContentSpec({
    blocking: { code: "tva_mismatch", kind: "hard", description: "", created_at: "", ...blocking },
    entityType: "document",
    ...more,
  });

test.each<[string, Partial<Blocking>, Partial<BlockedPiece>, string]>([
  ["a piece without movement", { code: "no_match" }, {}, "reconciliation"],
  ["a period", { code: "no_match" }, { entityType: "period" }, "generic_resolver"],
  ["a share to choose", { code: "qualification_pending" }, { qualification: {} }, "qualification"],
  [
    "a share among choices",
    {
      code: "qualification_pending",
      resolution_schema: { variant: "qualification_picker", layout: "choice" },
    },
    { qualification: {} },
    "generic_form",
  ],
  ["unread data", { code: "extraction_failed" }, { nature: "FRAIS" }, "extraction_failed"],
  ["nothing known", {}, {}, "generic_resolver"],
])("%s has its place to be answered", (_, blocking, piece, kind) => {
  expect(answer(blocking, piece).kind).toBe(kind);
});

const amounts: Blocking["resolution_schema"] = {
  layout: "fields",
  fields: {
    montant_ht: { type: "number", label: "HT" },
    montant_ttc: { type: "number", label: "TTC" },
  },
};

test("amounts that disagree begin with what the piece's lines add up to", () => {
  const extractData = {
    montants: {
      detail_ht: [
        { montant_ht: 1.1, taux_tva: "20.00" },
        { montant_ht: 2.2, taux_tva: "5.50" },
      ],
    },
  };
  expect(answer({ resolution_schema: amounts }, { extractData, amount: 4 })).toMatchObject({
    initialValues: { montant_ht: 3.3, montant_tva: 0.34, montant_ttc: 4 },
  });
  expect(
    answer(
      { resolution_schema: amounts },
      { extractData: { ...extractData, reverse_charge: true } },
    ),
  ).toMatchObject({ initialValues: { montant_ht: 3.3, montant_tva: 0 } });
  // A till rounds ticket by ticket: what its total holds beside the net amounts was printed.
  const till = {
    montants: { ttc: 28_000.78, detail_ht: [{ montant_ht: 25_000.58, taux_tva: 12 }] },
  };
  expect(answer({ resolution_schema: amounts }, { extractData: till })).toMatchObject({
    initialValues: { montant_tva: 3000.2 },
  });
  const details = { context: { montant_ht: 10 } };
  expect(answer({ resolution_schema: amounts, details }, { extractData })).toMatchObject({
    initialValues: { montant_ht: 10 },
  });
});

test("a choice shows its further field only where it needs one, with words for its values", () => {
  const spec = answer({
    code: "classification_autre",
    resolution_schema: {
      layout: "choice",
      choices: [{ value: "reclassify", label: "Reclasser" }],
      extra_fields: { new_type: { type: "enum", label: "Nature", options: ["FRAIS"] } },
    },
  });
  expect(spec).toMatchObject({
    config: {
      fields: [
        { key: "action", type: "select", required: true },
        {
          key: "new_type",
          options: [{ value: "FRAIS", label: "Note de frais" }],
          visibleWhen: { key: "action", equals: "reclassify" },
        },
      ],
    },
  });
});
