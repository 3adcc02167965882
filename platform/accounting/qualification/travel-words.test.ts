/*
 * Runs sample senders and labels through `travelKind`, each as a bare invoice without lines, and
 * compares the kind that comes back.
 */
import { expect, test } from "vitest";
import type { InvoiceFacts } from "../pieces/facts";
import { travelKind } from "./travel-words";

// "Nuit et parking" matches both word lists and "Reçu" neither: both give "unknown". The Italian
// row never reaches the words.
test.each([
  ["Gare de Nantes", "Billet Nantes – Paris", "persons"],
  ["Hôtel du Lac", "2 nuits", "persons"],
  ["Loueur du Port", "Location 3 jours", "persons"],
  ["Loueur du Port", "Location d’un fourgon", "road"],
  ["Autoroutes du Sud", "", "road"],
  ["Parking de la Gare", "", "road"],
  ["Hôtel du Lac", "Nuit et parking", "unknown"],
  ["Gare de Nantes", "Reçu", "unknown"],
  ["Termini", "Ricevuta", "persons", "IT"],
])("%s, %s: %s", (name, label, kind, country = "FR") => {
  const facts = { label, lines: [], sender: { name, country } } as unknown as InvoiceFacts;
  expect(travelKind(facts)).toBe(kind);
});
