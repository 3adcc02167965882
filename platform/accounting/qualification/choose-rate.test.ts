import { afterAll, beforeAll, expect, test } from "vitest";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";

let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
});
afterAll(() => desk.books.close());

test("a rate remembered for a supplier holds for its other open bills, also under a new name", async () => {
  const home = { rent_details: { local_type: "domicile" }, sender: { nom: "Jeanne Roux" } };
  const untaxed = { montants: { ttc: 100, has_taxes: false } };
  const first = await desk.invoice({ ...home, ...untaxed, numero_facture: "JR-1" });
  const second = await desk.invoice({ ...home, ...untaxed, numero_facture: "JR-2" });
  await desk.done("document_action", "RESOLVE_BLOCKING", {
    document_id: first,
    code: "qualification_pending",
    resolution: { rule_key: "bureau_domicile", rate: 30, memo: true },
  });
  const booked = async () => (await desk.entriesOf(second)).map(({ lines }) => lines);
  expect(await booked()).toEqual([["6132 30", "455 70", "401 -100"]]);

  const [pattern] = await desk.books.rows<{ id: string; party: string }>(
    `SELECT pattern_id AS id, party.id AS party FROM qualification_pattern
     JOIN third_party party ON party.name = supplier`,
  );
  await desk.done("qualification_action", "UPDATE_PATTERN", { pattern_id: pattern?.id, rate: 40 });
  const params = { id: pattern?.party, patch: { name: "Jeanne Morel" } };
  const renaming = { entity: "third_party", action: "PATCH", params, context: { reason: "Essai" } };
  await desk.books.done("entity_action", renaming);
  expect(await booked()).toEqual([["6132 40", "455 60", "401 -100"]]);
});
