/*
 * Checks the rules for unsaved changes to a piece's data: how the total follows the lines, when
 * the VAT switch is set without being asked, what a save sends, and how changes by others are
 * noticed. Drafts are built through `changeField`, as typing would build them, and mostly compared
 * through `patchOf`.
 */
import { expect, test } from "vitest";
import {
  changeField,
  conflictsOf,
  type DataDraft,
  draftData,
  insisted,
  patchOf,
  withoutSaved,
  withTaxSwitch,
} from "./data-draft";

/**
 * Its lines agree with its total: 100 at 20 % makes 120.
 */
const stored = {
  numero: "A",
  montants: { ttc: 120, detail_ht: [{ montant_ht: 100, taux_tva: 20 }] },
  sender: { nom: "X", address: { city: "Brest" } },
};
const none: DataDraft = new Map();
const detail = (...lines: readonly (readonly [ht: unknown, rate: unknown])[]) =>
  lines.map(([montant_ht, taux_tva]) => ({ montant_ht, taux_tva }));
/**
 * Replaces whole top-level fields of `stored`: passing `montants` also drops the stored total and
 * lines.
 */
const change = (data: object, lines: object[]) =>
  patchOf(changeField(none, { ...stored, ...data }, ["montants", "detail_ht"], lines));

// The first case is 120 + 52.75 = 172.75. The second needs the tiny addition before rounding, as
// 1.005 is stored slightly too low. Under reverse charge the rate is ignored, and an untaxed 10 is
// added to 120.
test.each([
  [{}, detail([100, 20], ["50", "5.50"]), 172.75],
  [{}, detail(["1,005", 0]), 1.01],
  [{ reverse_charge: true }, detail([80, 20]), 80],
  [{ montants: { montant_non_taxable: 10 } }, detail([100, 20]), 130],
])("the total follows the lines", (data, lines, ttc) => {
  expect(change(data, lines)).toEqual({ montants: { detail_ht: lines, ttc } });
});

test("a total that was typed from the paper outlives the lines that are typed after it", () => {
  const type = (draft: DataDraft, key: string, value: unknown) =>
    changeField(draft, {}, ["montants", key], value);
  // The total comes before any line, so it counts as read from the paper. The line alone makes 75,
  // which must not replace 90.
  const printed = type(type(none, "ttc", 90), "tva", 15);
  const begun = type(printed, "detail_ht", detail([75, null]));
  expect(patchOf(begun)).toMatchObject({ montants: { ttc: 90, tva: 15 } });
  // Once they agree, they go on together.
  const complete = type(begun, "detail_ht", detail([75, 20]));
  // At 75 and 20 % the lines reach the typed 90, so the next change carries the total along to 96.
  expect(patchOf(type(complete, "detail_ht", detail([80, 20])))).toMatchObject({
    montants: { ttc: 96 },
  });
});

/**
 * Types the fields one by one into an empty piece, with `montants` last. The order of keys
 * matters: a total listed before its lines is kept as typed.
 */
const typed = (montants: object, more: object = {}): DataDraft =>
  Object.entries({ ...more, montants }).reduce(
    (all, [group, fields]) =>
      Object.entries(fields).reduce(
        (draft, [key, value]) => changeField(draft, {}, [group, key], value),
        all,
      ),
    none,
  );

// A rate of 0 is an answer too, and means no VAT. So is an untaxed part as large as the total.
test.each([
  [{ ttc: 120, tva: 20 }, true],
  [{ ttc: 120, detail_ht: detail([100, 20]) }, true],
  [{ ttc: 120, detail_ht: detail([120, 0]) }, false],
  [{ ttc: 120, montant_non_taxable: 120 }, false],
])("a switch for VAT that nobody touched says what the amounts do: %j", (montants, has_taxes) => {
  expect(patchOf(withTaxSwitch(typed(montants), {}, true))).toMatchObject({
    montants: { has_taxes },
  });
  // Somebody has said it, or wasn't asked.
  const told = { montants: { has_taxes: !has_taxes } };
  expect(withTaxSwitch(typed(montants), told, true)).toEqual(typed(montants));
  // Without any change the very same draft comes back, so merely opening a piece makes nothing
  // unsaved.
  expect(withTaxSwitch(none, { montants }, true)).toBe(none);
});

test("a total alone says nothing of VAT, unless there is none to lose", () => {
  const total = typed({ ttc: 90 });
  // On a day when VAT is charged, 90 may contain some, so the question stays open.
  expect(withTaxSwitch(total, {}, true)).toBe(total);
  const without = { montants: { ttc: 90, has_taxes: false } };
  expect(patchOf(withTaxSwitch(total, {}, false))).toEqual(without);
  // A sender abroad settles it even though VAT is charged that day.
  const abroad = typed({ ttc: 90 }, { sender: { country_code: "US" } });
  expect(patchOf(withTaxSwitch(abroad, {}, true))).toMatchObject(without);
});

// Net amounts are (90 - 0) / 1.2 = 75 and (100 - 10) / 1.2 = 75. In the last case a line exists
// already, so it is left without a rate.
test.each([
  [{ ttc: 90 }, detail([75, "20.00"])],
  [{ ttc: 100, montant_non_taxable: 10 }, detail([75, "20.00"])],
  [{ ttc: 90, detail_ht: detail([75, null]) }, detail([75, null])],
])("a rate tells the net amount of a total: %j", (montants, detail_ht) => {
  const answered = typed({ ...montants, has_taxes: "20.00" });
  expect(patchOf(withTaxSwitch(answered, {}, true))).toEqual({
    montants: { ...montants, has_taxes: true, detail_ht },
  });
});

test("another rate leaves the total of a saved paper as it is", () => {
  const lines = detail([100, 10]);
  // Only the rate differs from the saved line, so the saved total of 120 isn't recomputed to 110.
  expect(change({}, lines)).toEqual({ montants: { detail_ht: lines } });
});

test("whoever says that there is no VAT after all has it counted in the price", () => {
  const line = { accounting_category: "divers", montant_ht: 100, taux_tva: 20, montant_tva: 20 };
  const read = { ...stored, lignes_economiques: [line] };
  const said = changeField(none, read, ["montants", "has_taxes"], false);
  // The VAT moves into the price: 100 at 20 % becomes 120 without a rate. The lines under
  // `montants` are cleared.
  expect(patchOf(withTaxSwitch(said, read, true))).toEqual({
    montants: { has_taxes: false, detail_ht: null },
    lignes_economiques: [{ ...line, montant_ht: 120, taux_tva: null, montant_tva: null }],
  });
  // With a rate of 0 there is no VAT to fold in, so the draft is returned untouched.
  const untaxed = { montants: { ttc: 120, detail_ht: detail([120, 0]) } };
  expect(withTaxSwitch(said, untaxed, true)).toBe(said);
});

test("a line without its amount yet leaves the total alone", () => {
  // Without a net amount in any line there is no sum, and the total isn't set to 0.
  const lines = detail([null, 20]);
  expect(change({}, lines)).toEqual({ montants: { detail_ht: lines } });
});

test("a line that was added and never filled changes nothing", () => {
  const lines = detail([100, 20]);
  const printed = { ttc: 120.01, detail_ht: lines };
  // The printed total is a cent above the computed 120. It survives because the empty line is
  // ignored in the comparison, and the patch leaves that line out.
  expect(change({ montants: printed }, [...lines, ...detail([null, null])])).toEqual({
    montants: { detail_ht: lines },
  });
});

test("only what is otherwise than in the books is sent", () => {
  const named = changeField(none, stored, ["sender", "address", "city"], "Lannion");
  expect(patchOf(named)).toEqual({ sender: { address: { city: "Lannion" } } });
  // Typing the stored value again removes the change instead of keeping an edit without effect.
  expect(changeField(named, stored, ["sender", "address", "city"], "Brest").size).toBe(0);
  expect(patchOf(changeField(none, stored, ["numero"], ""))).toEqual({ numero: null });
});

test("others' changes flow in, and nobody's are written over unseen", () => {
  const draft = changeField(none, stored, ["numero"], "B");
  const news = { ...stored, numero: "C", sender: { nom: "Y" } };
  expect(draftData(news, draft)).toMatchObject({ numero: "B", sender: { nom: "Y" } });
  expect(conflictsOf(draft, stored)).toEqual([]);
  // The edit remembers "A" as its starting point, while the books now hold "C". Insisting moves
  // that starting point to "C".
  expect(conflictsOf(draft, news)).toHaveLength(1);
  expect(conflictsOf(insisted(draft, news), news)).toEqual([]);
});

test("a field that was empty is nobody's to write over either", () => {
  const begun = changeField(none, {}, ["numero"], "B");
  const filled = { numero: "C" };
  // The second keystroke keeps the starting point of the first, which was empty. Taking "C"
  // instead would hide the conflict.
  const typed = changeField(begun, filled, ["numero"], "BD");
  expect(conflictsOf(typed, filled)).toHaveLength(1);
});

test("what is typed while a save runs stays unsaved, and builds on what was saved", () => {
  const sent = changeField(none, stored, ["numero"], "B");
  const later = changeField(sent, stored, ["numero"], "BC");
  expect(withoutSaved(sent, sent).size).toBe(0);
  const left = withoutSaved(later, sent);
  expect(left.size).toBe(1);
  // What remains now starts from the saved "B", so the user's own save isn't taken for somebody
  // else's change.
  expect(conflictsOf(left, { ...stored, numero: "B" })).toEqual([]);
});
