import type { InvoiceFacts } from "../pieces/facts";
import { plainName } from "../records/names";
import { chargesFrenchVat } from "../records/third-parties";
import { namesVan, wordsOf } from "./vehicle-words";

/** Tickets, rides, nights and rented cars: their VAT is lost. That of tolls and parking comes back. */
export type TravelKind = "persons" | "road";

const persons =
  /\b(billet|train|tgv|sncf|ratp|metro|tram|tramway|bus|autocar|navette|avion|vol|aerien(ne)?|ferry|taxi|vtc|course|hotel|nuit|nuitee|chambre|hebergement|location)s?\b/;
const road = /\b(peage|telepeage|autoroute|parking|stationnement|horodateur)s?\b/;

/** What a trip was paid for, by its words: "Parking de l'hôtel de ville" may be either. */
export function travelKind(facts: InvoiceFacts): TravelKind | "unknown" {
  // Another country's VAT is lost in any case.
  if (!chargesFrenchVat(facts.sender)) return "persons";
  if (namesVan(facts)) return "road";
  const words = plainName(`${wordsOf(facts)} ${facts.sender?.name ?? ""}`);
  const isRoad = road.test(words);
  if (persons.test(words) === isRoad) return "unknown";
  return isRoad ? "road" : "persons";
}
