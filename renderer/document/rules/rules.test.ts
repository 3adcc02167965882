/*
 * Checks the rules of a piece together: which rows it shows and in what state, what may be edited,
 * which actions are offered, where an entry comes from, and what a replacement invoice or a piece
 * of equipment begins with. Small builders at the top (state, open, facts) give an ordinary case,
 * and a test overrides only what it is about. The navigation cases run the rows of buildNavigation
 * through leafState and groupState, so they cover how these modules fit together. Many inputs are
 * partial objects under a cast, which means that a rule reading one more field may need it added
 * here.
 */
import { expect, test } from "vitest";
import type { Blocking } from "../../../platform/accounting/records/blockings";
import type { DocumentDetail } from "../../../platform/accounting/records/document-detail";
import type { DocumentSections, SectionState } from "../../../platform/accounting/records/pieces";
import type { RecordsLeaf } from "../new-records";
import {
  activeApprovedEntries,
  getAvailableActions,
  isBookableAgain,
  leafCapability,
  originOf,
  type PieceFacts,
  takesRecords,
} from "./capabilities";
import { groupState, leafState } from "./leaf-state";
import { buildNavigation } from "./navigation";
import { recordOfPiece } from "./record-of-piece";
import { replacementInvoice } from "./replacement-invoice";

const state = (status: SectionState["status"], has_data = false): SectionState => ({
  status,
  has_data,
  skipped: false,
  skipped_codes: [],
});
/**
 * A piece in its first step: annotation and tiers have data, qualification has data but must wait,
 * and the rest has nothing to show yet or doesn't apply.
 */
const sections: DocumentSections = {
  annotation: state("applicable", true),
  tiers: state("applicable", true),
  commitment: state("not_applicable"),
  qualification: state("not_yet", true),
  immobilisation: state("not_yet"),
  reconciliation: state("not_yet"),
  accounting: state("not_yet"),
};
/**
 * The code is the same whatever the section, as the navigation looks only at section and kind.
 */
const open = (section: Blocking["section"], kind: Blocking["kind"]) =>
  ({ code: "no_match", section, kind, description: "", created_at: "" }) as Blocking;
const alone = { hasPieces: false, hasAttachments: false };

test("a piece shows the steps that it has, and says how far each is", () => {
  const rows = (blockings: readonly Blocking[]) =>
    buildNavigation(sections, blockings, "FACTURE_FOURNISSEUR", alone).map(
      (group) => `${group.id} ${groupState(group)}: ${group.children.map(leafState).join(", ")}`,
    );
  // Qualification is kept because it has data, though locked. Immobilisation, reconciliation and
  // accounting wait without data and drop out, as does commitment, which is not applicable.
  expect(rows([])).toEqual(["annotation done: done, done", "qualification locked: locked"]);
  // A question brings the waiting reconciliation row back, unlocked. Of the two on tiers the hard
  // one decides, and its tone rises to the group.
  expect(
    rows([open("reconciliation", "soft"), open("tiers", "soft"), open("tiers", "hard")]),
  ).toEqual([
    "annotation critical: done, critical",
    "qualification locked: locked",
    "reconciliation warning: warning",
  ]);
});

test("a statement has its movements and its bank, which no question closes", () => {
  const annotation = { ...state("applicable", true), skipped_codes: ["date_future"] };
  // Only the first group is taken; the attachments add one more at the end, which doesn't matter
  // here.
  const [group] = buildNavigation(
    { ...sections, annotation },
    [open("annotation", "hard")],
    "RELEVE_BANCAIRE",
    { hasPieces: false, hasAttachments: true },
  );
  const rows = group?.children.map((leaf) => [leaf.id, leafState(leaf), leaf.skippedCodes.length]);
  // Both first rows come from the annotation section, with its hard question and its skipped code,
  // but the bank row is cleared of both.
  expect(rows).toEqual([
    ["annotation-operations", "critical", 1],
    ["annotation-banque", "done", 0],
    ["annotation-tiers", "done", 0],
  ]);
});

/**
 * The defaults are a supplier's invoice that is done, not locked and not generated; more is spread
 * last so that it wins.
 */
const facts = (more: Partial<PieceFacts> = {}): PieceFacts => ({
  nature: "FACTURE_FOURNISSEUR",
  stage: "done",
  isLocked: false,
  isPartlyLocked: false,
  isGenerated: false,
  origin: "itself",
  isBilledAnew: false,
  isPaymentLocked: false,
  ...more,
});

test("approved entries close a piece until they are reversed", () => {
  const header = { id: "e1", decision: "APPROVED" };
  const entries = [{ header, lines: [] }] as unknown as Parameters<typeof activeApprovedEntries>[0];
  const reversal = { kind: "REVERSAL", reversal_of_header_id: "e1" };
  // The reversal points to e1 by its id. While it is undecided the entry still counts; once it is
  // approved, none is left.
  const after = (decision: string | null) =>
    activeApprovedEntries(entries, [{ ...reversal, decision }] as never).length;
  expect([after(null), after("APPROVED")]).toEqual([1, 0]);

  expect(leafCapability(facts({ isLocked: true }), "annotation-document").editable).toBe(false);
  // The lock closes the annotation of the document, while its payments can still be matched.
  expect(leafCapability(facts({ isLocked: true }), "reconciliation-overview").editable).toBe(true);
  expect(leafCapability(facts({ stage: "reversed" }), "annotation-document").editable).toBe(true);
});

test("what was put aside is paid by nothing, and brings no equipment", () => {
  const rejected = facts({ stage: "rejected" });
  expect(leafCapability(rejected, "reconciliation-overview").editable).toBe(false);
  const sale = facts({ nature: "FACTURE_CLIENT" });
  // The order is that of the expected lists: rejected, reversed, sale, purchase. The sale takes a
  // commitment but no equipment.
  const pieces = [rejected, facts({ stage: "reversed" }), sale, facts()];
  const takes = (leaf: RecordsLeaf) => pieces.map((piece) => takesRecords(piece, leaf));
  expect(takes("qualification-immobilisation")).toEqual([false, false, false, true]);
  expect(takes("annotation-engagements")).toEqual([false, false, true, true]);
});

test("a piece whose payment is approved says what comes before it is deleted", () => {
  const [deletion] = getAvailableActions(facts({ isPaymentLocked: true }), {
    total: 1,
    active: 0,
    approved: 0,
  }).filter(({ id }) => id === "delete_document");
  // The deletion is still offered, and its after names the row where the payment has to be dealt
  // with first.
  expect(deletion?.after).toMatchObject({ leaf: "reconciliation-overview" });
});

test("one approved movement holds a statement's account, not its other movements", () => {
  // isPartlyLocked closes the bank, which the movements have in common, and leaves the list of
  // movements open.
  const statement = facts({ nature: "RELEVE_BANCAIRE", isPartlyLocked: true });
  expect(leafCapability(statement, "annotation-banque").editable).toBe(false);
  expect(leafCapability(statement, "annotation-operations").editable).toBe(true);
  const takenBack = facts({ nature: "RELEVE_BANCAIRE", stage: "reversed" });
  expect(leafCapability(takenBack, "reconciliation-overview").editable).toBe(false);
});

// A case gives its name, the facts that differ from the defaults, the counts of entries (total,
// active, approved) and the ids of the actions. An empty string means that nothing is offered.
// Active and approved differ after a reversal: [1, 0, 1] is one approved entry that is no longer
// in force.
test.each<[string, Partial<PieceFacts>, [total: number, active: number, approved: number], string]>(
  [
    [
      "a contract without entries",
      { nature: "ENGAGEMENT" },
      [0, 0, 0],
      "reclassify delete_document",
    ],
    [
      "an own invoice that waits for its approval",
      { nature: "FACTURE_CLIENT", isGenerated: true },
      [1, 0, 0],
      "correct_invoice delete_document",
    ],
    [
      "an approved invoice",
      { nature: "FACTURE_CLIENT", isGenerated: true, isLocked: true },
      [1, 1, 1],
      "reverse_entry",
    ],
    ["a reversed one", { stage: "reversed" }, [1, 0, 1], "reclassify"],
    [
      "what settles a filed return",
      { nature: "OD", isGenerated: true, origin: "filed_return" },
      [1, 0, 0],
      "",
    ],
    [
      "an own invoice that was taken back",
      { nature: "FACTURE_CLIENT", isGenerated: true, stage: "reversed" },
      [1, 0, 1],
      "replace_invoice",
    ],
    ["one with an entry to approve", { isLocked: true }, [2, 1, 1], ""],
    [
      "an approved statement",
      { nature: "RELEVE_BANCAIRE", isLocked: true },
      [3, 3, 3],
      "reverse_statement",
    ],
    ["one that was taken back, or a part of it", { nature: "RELEVE_BANCAIRE" }, [3, 0, 1], ""],
    ["the record of an import", { nature: "FEC_IMPORT_UPDATE" }, [0, 0, 0], ""],
    [
      "a reversal, which nothing takes back",
      { nature: "OD", isGenerated: true, isLocked: true, origin: "reversed_entry" },
      [1, 1, 1],
      "",
    ],
    [
      "an entry by hand",
      { nature: "OD", isGenerated: true },
      [1, 0, 0],
      "correct_entry delete_document",
    ],
    [
      "one that was taken back",
      { nature: "OD", isGenerated: true, stage: "reversed" },
      [1, 0, 1],
      "correct_entry",
    ],
    [
      "claimed mileage",
      { nature: "OD", isGenerated: true, origin: "trips" },
      [1, 0, 0],
      "correct_trips delete_document",
    ],
    [
      "a sale that another program bills anew, with VAT",
      { nature: "FACTURE_CLIENT", isBilledAnew: true, stage: "reversed" },
      [1, 0, 1],
      "replace_invoice reclassify",
    ],
    ["a cancelled piece", { stage: "cancelled" }, [0, 0, 0], ""],
  ],
)("%s offers what can be done with it", (_, more, [total, active, approved], offered) => {
  const ids = getAvailableActions(facts(more), { total, active, approved }).map(({ id }) => id);
  // The ids are joined in the order they are returned, so a case fixes the order of the actions
  // too.
  expect(ids.join(" ")).toBe(offered);
});

// A stored voucher makes the entry its own origin; the same type without one comes from equipment.
// The last case has the type "autre", so there it is removes in the metadata that tells.
test.each([
  ["written in a form, with its voucher", {}, "pieces/amortissement.pdf", "itself"],
  ["computed from equipment", {}, null, "equipment"],
  ["of equipment that left", { removes: "a1" }, null, "equipment"],
])("an entry on depreciation %s", (_, metadata, storage_url, origin) => {
  const source_file = {
    storage_url,
    metadata: { generated: true },
    extract_json: { type_od: "removes" in metadata ? "autre" : "amortissement" },
  };
  const linked_ods = { parents: [], children: [] };
  const detail = { document: { metadata }, source_file, journal_entries: [], linked_ods };
  expect(originOf(detail as unknown as DocumentDetail)).toBe(origin);
});

// The test sets the stage to "reversed" before it spreads the case, which lets the second case put
// "done" back.
test.each<[string, Partial<PieceFacts>, boolean]>([
  ["a supplier's invoice", {}, true],
  ["one that still counts", { stage: "done" }, false],
  ["an own invoice, whose customer has the former one", { isGenerated: true }, false],
  ["a statement, whose movements are looked at one by one", { nature: "RELEVE_BANCAIRE" }, false],
])("what was taken back by a slip is booked again as it stands: %s", (_, more, isOffered) => {
  expect(isBookableAgain(facts({ stage: "reversed", ...more }))).toBe(isOffered);
});

test("an invoice that was taken back leads to the one that says it replaces it", () => {
  const facture = {
    client: { nom: "Mairie", address: { city: "Nantes" } },
    metadata: { notes: "Livré le 22" },
    lignes: [{ description: "Lampe", quantite: 3, prix_unitaire: 149.9, tva: 20 }],
  };
  const extract_json = { numero_facture: "FA-2026-0221", facture };
  const document = { nature: "FACTURE_CLIENT" } as never;
  // No sender is given, yet the rate of 20 stays, since only a rate of 0 depends on the sender's
  // tax_id. The former note follows the mention of the replaced number on a line of its own.
  expect(replacementInvoice({ document, source_file: { extract_json } as never })).toMatchObject({
    buyer_name: "Mairie",
    buyer_city: "Nantes",
    notes: "Annule et remplace la facture FA-2026-0221\nLivré le 22",
    lines: [{ description: "Lampe", quantity: 3, unit_price: 149.9, vat_rate: 20 }],
  });
});

test("an invoice that another program wrote in franchise is billed anew with VAT", () => {
  const extract_json = {
    sender: { tax_id: "FR40303265045" },
    montants: { ttc: 120 },
    lignes_economiques: [{ description: "Lampe", montant_ht: 120, taux_tva: "0.00" }],
  };
  const document = { nature: "FACTURE_CLIENT" } as never;
  const { lines } = replacementInvoice({ document, source_file: { extract_json } as never });
  // The sender's tax_id doesn't keep the rate of 0 here, because there is no facture. The price is
  // the line's montant_ht, as the line has no price of one.
  expect(lines).toMatchObject([{ unit_price: 120, vat_rate: undefined }]);
});

const noVat = { tva_deductible: false };

// Net 1000 at a rate of 0.9 gives 900, and without a rate it stays 1000. Where VAT is not
// deductible or the seller has none, the full 1200 of the document is taken instead, even with an
// empty detail_ht.
test.each<[string, object, object, number]>([
  ["in euros", { booking_rate: 0.9 }, {}, 900],
  ["with VAT that doesn't come back", { metadata: { qualification: noVat } }, {}, 1200],
  ["from a seller without VAT", {}, { has_taxes: false, detail_ht: [] }, 1200],
  ["without VAT", {}, {}, 1000],
])("equipment begins with what it cost, %s", (_, more, amounts, price) => {
  const montants = { detail_ht: [{ montant_ht: 1000 }], ...amounts };
  const detail = {
    document: { nature: "FACTURE_FOURNISSEUR", amount: 1200, metadata: {}, ...more },
    source_file: { extract_json: { montants } },
  } as unknown as DocumentDetail;
  expect(recordOfPiece(detail, "qualification-immobilisation")).toMatchObject({
    acquisition_amount: price,
  });
});
