/*
 * Checks which kind of vehicle `repairedVehicle` finds from a sender's name and a label alone,
 * with null for its other two arguments.
 */
import { expect, test } from "vitest";
import type { InvoiceFacts } from "../pieces/facts";
import { repairedVehicle } from "./vehicle-words";

// The last five rows hold near misses: "garage", "auto", "pneu" or "vidange" alone must not count
// as a vehicle, so they expect undefined, not "unknown".
test.each([
  ["Euro Service", "4 pneus 205/55 R16", "unknown"],
  ["Garage Lenoir", "Révision annuelle", "unknown"],
  ["Dupont", "Vidange, AB-123-CD", "unknown"],
  ["Garage Lenoir", "Freins du fourgon", "vu"],
  ["Garage Lenoir", "Embrayage tracteur routier 44 t", "vu"],
  ["Euro Service", "6 pneus semi-remorque frigo", "vu"],
  ["Garage Lenoir", "Révision porteur 19T", "vu"],
  ["Motoculture Roux", "Pneu de tracteur", undefined],
  ["Chauffage du Port", "Vidange de la chaudière", undefined],
  ["Portes de garage Roux", "Ressort de porte de garage", undefined],
  ["Cycles Martin", "Pneu de vélo", undefined],
  ["Roux auto-entrepreneur", "Serrure", undefined],
])("%s, %s: %s", (name, label, kind) => {
  // The cast hides absent fields from the compiler: code that starts reading another one gets
  // undefined here.
  const facts = { label, lines: [], sender: { name } } as unknown as InvoiceFacts;
  expect(repairedVehicle(facts, null, null)).toBe(kind);
});
