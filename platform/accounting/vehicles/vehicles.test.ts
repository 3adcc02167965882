/*
 * Runs vehicles and mileage claims through the real actions and reads the resulting amounts back
 * from the document table. One set of books serves all tests, so each adds its own vehicles and
 * looks at claims by vehicle id. The expected amounts rest on one rule: the scale applies to a
 * vehicle's total for the year, and a claim gets what it adds to the amounts that the others
 * already have.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";

let keeper: Bookkeeping;
beforeAll(async () => {
  keeper = await openBookkeeping();
});
afterAll(() => keeper.books.close());

const ik = (action: string, params: object) => keeper.done("ik_action", action, params);
const clio = { label: "Clio", vehicle_type: "auto", puissance_cv: 5, is_electric: false };

/**
 * Maps the two-digit month to the amount, so 2025-03 becomes the key "03". Two claims for one
 * month would fall together under one key, which suits the rule that a month is claimed once per
 * vehicle.
 */
async function claims(vehicle_id: unknown) {
  const rows = await keeper.books.rows<{ period: string; amount: number }>(
    `SELECT right(metadata->>'period', 2) AS period, amount FROM document
     WHERE metadata->>'vehicle_id' = $1 ORDER BY 1`,
    [vehicle_id],
  );
  return Object.fromEntries(rows.map(({ period, amount }) => [period, amount]));
}

test("a year's kilometres come to the official allowance, whatever the order of the months", async () => {
  const { id: vehicle_id } = await ik("ADD_VEHICLE", clio);
  const month = (number: string, km: number, more = {}) => {
    const params = { vehicle_id, km, period: `${keeper.year}-${number}`, ...more };
    return ik("CREATE", params);
  };
  const march = await month("03", 3000);
  expect(march).toMatchObject({ amount: 1908 });
  // January is entered after March on purpose: March keeps its 1908, and January takes the rest of
  // the 3894 that 7000 km come to.
  const january = await month("01", 4000);
  // 3000 km × 0.636; then 7000 km × 0.357 + 1395, less what March got.
  expect(await claims(vehicle_id)).toEqual({ "01": 1986, "03": 1908 });
  // A further claim that is undone at once must leave the two others exactly as they were.
  const { presentation } = await month("05", 500);
  const { _correlation_id: correlation_id } = Object(presentation);
  await keeper.done("undo_action", "UNDO", { correlation_id });
  expect(await claims(vehicle_id)).toEqual({ "01": 1986, "03": 1908 });
  await ik("UPDATE", { vehicle_id, km: 1000, period: `${keeper.year}-03`, id: march.id });
  // 5000 km × 0.636, less what January got.
  expect(await claims(vehicle_id)).toEqual({ "01": 1986, "03": 1194 });
  // Correcting the claim must redo its bookkeeping too: the pending entry carries the new 1194,
  // with the credit shown as a negative amount.
  expect(await keeper.entriesOf(String(march.id))).toMatchObject([
    { decision: "PENDING", lines: ["6251 1194", "455 -1194"] },
  ]);

  // At this point the year stands at 6000 km, which come to 3537, so April adds 357 to the 3180 of
  // the others. Once January is gone, 2000 km remain and both months are worth 1000 × 0.636.
  await month("04", 1000);
  // The deletion goes through the general document action, not through ik_action, and the
  // remaining claims must be reckoned anew all the same.
  await keeper.books.done("entity_action", {
    entity: "document",
    action: "DELETE",
    params: { id: january.id },
  });
  // Both are below 5000 km now.
  expect(await claims(vehicle_id)).toEqual({ "03": 636, "04": 636 });

  // Written anew as an ordinary entry, a claim would lose its kilometres.
  const asEntry = {
    id: march.id,
    type_od: "ik_bareme",
    date_piece: `${keeper.year}-03-31`,
    libelle: "Mars",
    justification: "Mars",
    lignes: [
      { compte: "6251", debit: 1 },
      { compte: "455", credit: 1 },
    ],
  };
  expect(await keeper.call("od_manual_action", "UPDATE", asEntry)).toMatchObject({
    status: "ERROR",
    message: expect.stringContaining("découle d’une autre opération"),
  });

  // The refusals in turn: March already has a claim for this vehicle, the month lies in the
  // future, and a vehicle with claims must stay.
  for (const [action, params, reason] of [
    ["CREATE", { vehicle_id, km: 10, period: `${keeper.year}-03` }, "déjà saisis"],
    ["CREATE", { vehicle_id, km: 10, period: "2999-01" }, "pas encore commencé"],
    ["REMOVE_VEHICLE", { vehicle_id }, "ne peut pas être supprimé"],
  ] as const) {
    expect(await keeper.call("ik_action", action, params)).toMatchObject({
      status: "ERROR",
      message: expect.stringContaining(reason),
    });
  }
});

test("a claim that is taken back, undone or moved leaves the others of its year what they add", async () => {
  const { id: vehicle_id } = await ik("ADD_VEHICLE", { ...clio, label: "Kangoo" });
  const { id: other } = await ik("ADD_VEHICLE", { ...clio, label: "Berlingo" });
  const month = (number: string, km: number, more = {}) =>
    ik("CREATE", { vehicle_id, km, period: `${keeper.year}-${number}`, ...more });
  const first = await month("01", 5000);
  await month("02", 5000);
  const third = await month("03", 5000);
  await month("04", 1000);
  // 5000 km × 0.636, then 0.357 for each.
  expect(await claims(vehicle_id)).toEqual({ "01": 3180, "02": 1785, "03": 1785, "04": 357 });

  // February is first reckoned on top of January's 5000 km and would get 357. With January undone
  // it is the first claim of the year and rises to 636.
  const undone = await month("01", 5000, { vehicle_id: other });
  await month("02", 1000, { vehicle_id: other });
  const correlation_id = Object(undone.presentation)._correlation_id;
  await keeper.done("undo_action", "UNDO", { correlation_id });
  expect(await claims(other)).toEqual({ "02": 636 });

  // The March claim moves to the other vehicle under its old id. The first one is left with 11,000
  // km, worth 5322, which is just what its three remaining claims add up to.
  const params = { vehicle_id: other, km: 5000, period: `${keeper.year}-03`, id: third.id };
  await ik("UPDATE", params);
  expect(await claims(vehicle_id)).toEqual({ "01": 3180, "02": 1785, "04": 357 });
  // Approval fixes January's 3180. A change to a weaker vehicle type would lower the scale beneath
  // it, so the call must be refused and tell the user to reverse the approved entries first.
  await keeper.skipPayment(String(first.id));
  await keeper.approve(String(first.id));
  const weaker = { vehicle_id, vehicle_type: "cyclomoteur" };
  expect(await keeper.call("ik_action", "UPDATE_VEHICLE", weaker)).toMatchObject({
    status: "ERROR",
    message: expect.stringContaining("contrepassez-les"),
  });
  await keeper.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", {
    document_id: first.id,
    date_piece: `${keeper.year}-05-01`,
  });
  // The reversed January still shows its amount on the document but no longer counts towards the
  // year: February becomes the first 5000 km at 0.636, and April adds 3537 less 3180.
  expect(await claims(vehicle_id)).toEqual({ "01": 3180, "02": 3180, "04": 357 });
});

test("vehicles change field by field; an electric one gets a fifth more", async () => {
  // The horsepower is given as a string here; the list at the end of the test shows that it is
  // stored as the number 4.
  const { id: vehicle_id } = await ik("ADD_VEHICLE", { ...clio, label: "Zoé", puissance_cv: "4" });
  await ik("UPDATE_VEHICLE", { vehicle_id, is_electric: true });
  await ik("CREATE", { vehicle_id, km: 100, period: `${keeper.year}-05` });
  expect(await claims(vehicle_id)).toEqual({ "05": 72.72 }); // 100 × 0.606 × 1.2
  await ik("CREATE", { vehicle_id, km: 0.1, period: `${keeper.year}-06` });
  // Binary floats hold neither 0.1 nor 200.2 exactly, yet the voucher must print the year's total
  // as a clean 300,3 km.
  await ik("CREATE", { vehicle_id, km: 200.2, period: `${keeper.year}-07` });
  const [voucher] = await keeper.books.rows<{ text: string }>(
    `SELECT metadata->>'justification' AS text FROM document
     WHERE metadata->>'vehicle_id' = $1 AND metadata->>'period' LIKE '%-07'`,
    [vehicle_id],
  );
  expect(voucher?.text).toMatch(/^200,2 km .* 300,3 km\.$/);

  // Corrected later, it takes along what waits for approval: 0.636 and 1.2 for 5 CV.
  await ik("UPDATE_VEHICLE", { vehicle_id, puissance_cv: 5 });
  // Rounding is done on the running total, not on each claim: 100.1 km come to 76.40, less 76.32
  // leaves 0.08; 300.3 km come to 229.19, less 76.40 leaves 152.79.
  expect(await claims(vehicle_id)).toEqual({ "05": 76.32, "06": 0.08, "07": 152.79 });
  await ik("UPDATE_VEHICLE", { vehicle_id, puissance_cv: 4 });

  expect(await keeper.call("ik_action", "ADD_VEHICLE", { ...clio, puissance_cv: 0 })).toMatchObject(
    {
      status: "ERROR",
      message: expect.stringContaining("au moins 1"),
    },
  );
  // This one has no claims, so removing it succeeds and it must vanish from the list.
  const { id: spare } = await ik("ADD_VEHICLE", clio);
  await ik("REMOVE_VEHICLE", { vehicle_id: spare });
  const { vehicles } = await keeper.books.done("ik_action", { action: "LIST_VEHICLES" });
  expect(vehicles).toContainEqual({
    id: vehicle_id,
    label: "Zoé",
    vehicle_type: "auto",
    puissance_cv: 4,
    is_electric: true,
    is_active: true,
  });
  expect(vehicles).not.toContainEqual(expect.objectContaining({ id: spare }));
});

test("what was approved at too high a scale is named, even where the right one comes to the same", async () => {
  const { id: vehicle_id } = await ik("ADD_VEHICLE", {
    ...clio,
    label: "Mégane",
    is_electric: true,
  });
  const { id } = await ik("CREATE", { vehicle_id, km: 1000, period: `${keeper.year}-08` });
  await keeper.skipPayment(String(id));
  await keeper.approve(String(id));
  // With these 200 km the corrected total for the year equals the 763.20 already approved for
  // August. September would be left with exactly 0, so looking for a negative remainder alone
  // would not notice that August was approved too high.
  await ik("CREATE", { vehicle_id, km: 200, period: `${keeper.year}-09` });
  // 1000 km × 0.636 × 1.2 are 1200 km × 0.636.
  const corrected = { vehicle_id, is_electric: false };
  expect(await keeper.call("ik_action", "UPDATE_VEHICLE", corrected)).toMatchObject({
    status: "ERROR",
    message: expect.stringContaining("contrepassez-les"),
  });
});

test("a new vehicle is told by its own name", async () => {
  // An earlier test already adds a vehicle called Zoé to the same books: labels may repeat, and
  // the id is what tells vehicles apart.
  const { presentation } = await ik("ADD_VEHICLE", { ...clio, label: "Zoé" });
  expect(presentation).toMatchObject({ _tolvo_activity: [{ items: [{ detail: "Zoé" }] }] });
});
