/*
 * Plays sequences of form steps against the held-values functions and compares what the form would
 * show at the end. A step takes a held state and returns a new one, so the table can begin several
 * cases from the same two states. The cases turn on which layer wins: habits lie lowest, then what
 * chosen records bring, what the form began with, what was copied, and on top what was typed.
 */
import { expect, test } from "vitest";
import type { Fields } from "../../foundation/values";
import type { EntityFieldConfig } from "./entity-config";
import {
  beginWith,
  cameWith,
  chooseRecord,
  copyRecord,
  type Held,
  heldValues,
  typeIn,
} from "./held-values";

/**
 * Only `siret` and `email` are part of `buyer`, so they go when the buyer does; `category` belongs
 * to nobody and stays.
 */
const fields: readonly EntityFieldConfig[] = [
  { key: "buyer", label: "Client", type: "text" },
  { key: "siret", label: "SIRET", type: "text", partOf: "buyer" },
  { key: "email", label: "Email", type: "text", partOf: "buyer" },
  { key: "category", label: "Catégorie", type: "text" },
];
const hotel = { buyer: "Hôtel Bellevue", siret: "552", email: "a@bellevue.fr", category: "706" };
/**
 * The null `siret` matters: a chosen row is laid over the form unfiltered, so the null is expected
 * in the result too.
 */
const lake = { buyer: "Ferme du Lac", siret: null, email: "lac@ferme.fr", category: "707" };
const choose = (row: Fields) => (held: Held) => chooseRecord(held, "buyer", row);
const type = (more: Fields) => (held: Held) => typeIn(held, more);
/**
 * `beginWith` leaves `usual` empty, so the habit is put in by hand. It shows as 706 until a chosen
 * row says otherwise, as the lake's 707 does.
 */
const fresh = { ...beginWith(fields, {}), usual: { category: "706" } };
/**
 * 708 differs from the hotel's own 706, which shows whether the category came from the stored
 * invoice or from a customer's row.
 */
const stored = beginWith(fields, { ...hotel, category: "708" });

test.each<[string, Held, readonly ((held: Held) => Held)[], Fields]>([
  ["a chosen customer brings what is known", fresh, [choose(lake)], lake],
  [
    "another name leaves nothing of the customer before",
    fresh,
    [choose(lake), type({ buyer: "Boulangerie" })],
    { buyer: "Boulangerie", category: "706" },
  ],
  [
    "a slip in the name that is put right loses nothing",
    fresh,
    [choose(hotel), type({ buyer: "Hôtel Bellevu" }), type({ buyer: "Hôtel Bellevue" })],
    hotel,
  ],
  [
    "what was typed stays, also where it says what stood there",
    fresh,
    [type({ category: "706", email: "b@b.fr" }), choose(hotel), choose(lake)],
    { ...lake, category: "706", email: "b@b.fr" },
  ],
  [
    "an emptied field stays empty until another customer comes",
    fresh,
    [choose(hotel), type({ email: "" }), choose({ ...hotel, siret: "553" })],
    { ...hotel, siret: "553", email: "" },
  ],
  ["an emptied field is filled again", fresh, [type({ email: "" }), choose(lake)], lake],
  [
    "an invoice that is there keeps its category alone under another name",
    stored,
    [type({ buyer: "Garage Neuf" })],
    { buyer: "Garage Neuf", category: "708" },
  ],
  [
    "a misspelt customer keeps all that is his",
    stored,
    [type({ buyer: "Hôtel" }), type({ buyer: "Hotel Belleveu" })],
    { ...hotel, buyer: "Hotel Belleveu", category: "708" },
  ],
  [
    "unless another one is known by that name",
    stored,
    [choose({ buyer: "Hôtel Bellevua", siret: "9" })],
    { buyer: "Hôtel Bellevua", siret: "9", category: "708" },
  ],
  ["so it does with another customer", stored, [choose(lake)], { ...lake, category: "708" }],
])("%s", (_, begun, steps, expected) => {
  // Values are read only after the last step, so a passing state such as "Hôtel" decides nothing:
  // the name that stands at the end is compared with the stored one.
  const held = steps.reduce((now, step) => step(now), begun);
  expect(heldValues(held)).toEqual(expected);
});

test("a name that came with the type of an entry goes with it, and one that somebody wrote stays", () => {
  const nameAfter = (libelle: string) => {
    // `cameWith` ties `libelle` to `type` only if the stored text equals the one given here.
    // "Affectation" does, so it yields to "Charge"; "Bilan 2025" doesn't, so it counts as the
    // entry's own and covers what the new type brings.
    const held = cameWith(beginWith([], { type: "a", libelle }), "type", {
      libelle: "Affectation",
    });
    return heldValues(chooseRecord(held, "type", { type: "b", libelle: "Charge" })).libelle;
  };
  expect([nameAfter("Affectation"), nameAfter("Bilan 2025")]).toEqual(["Charge", "Bilan 2025"]);
});

test("a second company of the register leaves nothing of the first, nor takes what was typed", () => {
  const typed = type({ name: "aubry", email: "a@b.fr" })(beginWith([], {}));
  // Copying drops the typed "aubry", since `name` says whose record it is, but keeps the typed
  // email.
  const first = copyRecord(typed, { name: "Aubry", siret: "1", city: "Brest" }, "name");
  // The second copy replaces the first whole, so `siret` 1 disappears, while "Quimper" was typed
  // over "Brest" and remains.
  const second = copyRecord(type({ city: "Quimper" })(first), { name: "Morel" }, "name");
  expect(heldValues(second)).toEqual({ name: "Morel", city: "Quimper", email: "a@b.fr" });
});
