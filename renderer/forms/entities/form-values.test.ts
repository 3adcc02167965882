/*
 * Checks the functions that carry a record into a form and back: flattening, first values,
 * validation, display, merging and what is sent. The fixtures lines, fields and two are shared by
 * several tests and are not changed by them. Expected texts are compared exactly, including the
 * non-breaking spaces written as escapes.
 */
import { expect, test } from "vitest";
import type { EntityFieldConfig } from "./entity-config";
import { FIXED_ASSET_CONFIG } from "./entity-configs";
import {
  addressFields,
  buildInitialValues,
  choiceAfter,
  collectData,
  flattenInitial,
  formatEntityFieldValue,
  isFieldVisible,
  mergeLines,
  nestData,
  validateFields,
} from "./form-values";
import { findSelectOption } from "./select-option";

const lines: EntityFieldConfig = {
  key: "lignes",
  label: "Lignes",
  type: "lines",
  min: 2,
  fields: [
    { key: "compte", label: "Compte", type: "text", required: true },
    { key: "debit", label: "Débit", type: "number" },
  ],
};
/**
 * The order matters, since validateFields stops at the first problem: the cases for unit_price and
 * quantity leave out the lines and still expect the number's message. The field hint is required
 * but not submitted, so it must never be reported or sent.
 */
const fields: readonly EntityFieldConfig[] = [
  { key: "name", label: "Nom", type: "text", required: true },
  { key: "amount", label: "Montant", type: "number" },
  { key: "unit_price", label: "PU HT", type: "number" },
  { key: "quantity", label: "Qté", type: "number" },
  { key: "day", label: "Date", type: "date" },
  { key: "hint", label: "Aide", type: "text", required: true, submit: false },
  lines,
];
/**
 * Meets the minimum of two lines, and its second debit is text, so that sending it has to parse "1
 * 234,5" into 1234.5.
 */
const two = [{ compte: "401" }, { compte: "607", debit: "1 234,5" }];

test("nested records go through a form and come back", () => {
  const record = { name: "A", address: { city: "Brest", geo: { lat: 1 } }, tags: ["x"] };
  // The path stands in an array so that the dotted key is looked up as one key and not as nested
  // properties.
  expect(flattenInitial(record)).toHaveProperty(["address.geo.lat"], 1);
  expect(nestData(flattenInitial(record))).toEqual(record);
});

// Empty lines at the end are dropped only beyond the minimum. [{}] leaves one line, which is fewer
// than two; with [{ compte: "1" }, {}] both stay, and the second lacks its account.
test.each<[Record<string, unknown>, string | undefined]>([
  [{ lignes: two }, 'Le champ "Nom" est requis'],
  [{ name: "A", amount: "douze", lignes: two }, '"Montant"\u00a0: nombre invalide'],
  [{ name: "A", day: "31/04/2026", lignes: two }, '"Date"\u00a0: date illisible'],
  [{ name: "A", lignes: [{}] }, '"Lignes"\u00a0: minimum 2 lignes'],
  [{ name: "A", lignes: [{ compte: "1" }, {}] }, '"Compte" requis (ligne 2)'],
  [{ name: "A", amount: 0, lignes: two }, undefined],
  [{ name: "A", unit_price: "2.000" }, '"PU HT"\u00a0: écrivez 2000 ou 2,000'],
  [{ name: "A", quantity: "1.000" }, '"Qté"\u00a0: écrivez 1000 ou 1,000'],
  [{ name: "A", unit_price: 1.085, lignes: two }, undefined],
])("%o is told what is wrong with it first", (values, problem) => {
  expect(validateFields(fields, values)?.text).toBe(problem);
});

test("only what was filled is sent, as numbers where these are meant", () => {
  const values = {
    name: "A",
    amount: " ",
    hint: "x",
    lignes: [{ ...two[1], third_party_id: "t", tiers_name: "Moulins", x: 1 }],
  };
  // The blank amount and the unsubmitted hint drop out, as does x, which is no column. The two
  // third-party keys are no columns either, but are carried along with the line.
  expect(collectData(fields, values)).toEqual({
    name: "A",
    lignes: [{ third_party_id: "t", tiers_name: "Moulins", compte: "607", debit: 1234.5 }],
  });
  expect(collectData([lines], { lignes: [] })).toEqual({ lignes: [] });
});

test("a new form has the least number of lines, each of its own", () => {
  const { lignes } = buildInitialValues(fields, {}) as { lignes: object[] };
  expect(lignes).toEqual([
    { compte: null, debit: null },
    { compte: null, debit: null },
  ]);
  // toEqual would also pass for one object used twice, so identity is checked apart.
  expect(lignes[0]).not.toBe(lignes[1]);
});

test("a field shows while the one that it depends on says so", () => {
  const field = { ...lines, visibleWhen: { key: "kind", in: ["a", "b"] } };
  // A missing value is read as null, which is not in the list, so the field stays hidden.
  expect([isFieldVisible(field, { kind: "b" }), isFieldVisible(field, {})]).toEqual([true, false]);
});

test.each<[Partial<EntityFieldConfig>, unknown, string]>([
  [{ type: "number" }, 0.9123, "0,9123"],
  [{ type: "number" }, 1234.5, "1\u202f234,50"],
  [{ type: "date" }, "2026-11-03", "03/11/2026"],
  [{ type: "lines" }, two, "2 lignes"],
  [{ type: "select", options: [{ value: "36", label: "3 ans" }] }, 36, "3 ans"],
])("where %o can't be changed, %j reads %s", (field, value, text) => {
  expect(formatEntityFieldValue({ ...lines, ...field }, value)).toBe(text);
});

test("a life that is none of the choices reads in years", () => {
  const life = FIXED_ASSET_CONFIG.fields.find(({ key }) => key === "useful_life_months");
  // If the field were gone from the config, life would be undefined and the comparison would fail.
  expect(life && formatEntityFieldValue(life, 216)).toBe("18 ans");
});

test("addresses of the register are cut at their postal code", () => {
  expect(addressFields("12 RUE DE LA PAIX 75002 PARIS 2")).toEqual({
    "address.line1": "12 RUE DE LA PAIX",
    "address.postal_code": "75002",
    "address.city": "PARIS 2",
  });
  // Without five digits standing between spaces the pattern does not match, and the whole text
  // becomes the first line.
  expect(addressFields("Lieu-dit Kervao")).toEqual({ "address.line1": "Lieu-dit Kervao" });
});

test("of a company chosen by mistake nothing stays in the next one's record", () => {
  const first = { name: "Aubry", registration_number: "1", "address.city": "Brest" };
  const values = { ...first, "address.city": "Quimper", email: "a@b.fr" };
  // The city was corrected to Quimper and so differs from what the first choice filled in: it is
  // left alone. The number is unchanged and is cleared, the name is replaced, and the email never
  // came from the choice.
  expect(choiceAfter(first, { name: "Morel" }, values)).toEqual({
    name: "Morel",
    registration_number: null,
  });
});

test("a stored value finds its option however it is spelt", () => {
  const options = [
    { value: "societe_generale", label: "Société Générale" },
    { value: "411", label: "Clients" },
  ];
  const find = (value: unknown) => findSelectOption(options, value)?.value;
  // "clients" is found by its label, and the number 411 by its text; a blank finds nothing.
  expect([find(" SOCIETE GENERALE"), find("clients"), find(411), find(" "), find("x")]).toEqual([
    "societe_generale",
    "411",
    "411",
    undefined,
    undefined,
  ]);
});

test("lines that two changed at once keep what each typed, unless their number changed", () => {
  const before = [
    { compte: "401", debit: 1380 },
    { compte: "607", debit: 1380 },
  ];
  const own = [before[0], { compte: "607", debit: "1390,7" }];
  const others = before.map((line) => ({ ...line, debit: 1400 }));
  const merged = [others[0], { compte: "607", debit: "1390,7" }];
  // The second debit differs from the one before, so the typed text wins there; the first line was
  // not touched and takes the other's 1400.
  expect(mergeLines(lines, before, own, others)).toEqual(merged);
  // With one line against two, places no longer correspond, so there is no merge.
  expect(mergeLines(lines, before, own, others.slice(1))).toBeUndefined();
});
