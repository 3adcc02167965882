import { expect, test, vi } from "vitest";
import { openDatabase } from "../data/testing/open-database";
import { ofPeriod } from "../data/testing/workflow-action";
import { otherWayOf, wayOf } from "./ways";

const entry = { type_od: "autre", date_piece: "2026-12-31", libelle: "", justification: "" };

test.each([
  ["closing_operations.compute_tax", "Calculer et comptabiliser", "Saisir une écriture"],
  ["closing_operations.compute_affectation", "Saisir l'écriture", undefined],
] as const)("%s is settled by %j, beside %j", (family, way, other) => {
  const action = ofPeriod("P1", { family, subject_key: family, entry });
  const { database } = openDatabase({});
  expect(wayOf(action, database, vi.fn())?.label).toBe(way);
  expect(otherWayOf(action, database)?.label).toBe(other);
});
