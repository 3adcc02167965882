import type { Data, InvoiceFacts } from "../pieces/facts";
import { plainName } from "../records/names";
import type { VehicleType } from "./rules";

export const wordsOf = ({ label, lines }: InvoiceFacts): string =>
  [label, ...lines.map(({ description }) => description)].join(" ");

/** Vans and lorries, which carry goods: "tracteur routier 44 t", "porteur 19 t". */
const vans =
  /\b(fourgon(nette)?|camion(nette)?|utilitaire|benne|poids lourd|tracteurs? routier|semi ?remorque|porteur \d+ ?t)s?\b/;

export const namesVan = (facts: InvoiceFacts): boolean => vans.test(plainName(wordsOf(facts)));

export const rentsVehicle = (facts: InvoiceFacts, data: Data | null): boolean =>
  Object(data?.transport_details).transport_type === "location" ||
  /\blocations?\b/.test(plainName(wordsOf(facts)));

const vehicles =
  /\b(voiture|vehicule|automobile|pneu|pneumatique|pare brise|embrayage|amortisseur|carrosserie)s?\b/;
const garages = /\b((?<!\bde )garage|carrosserie|automobiles?|autos?(?! entrepreneur)|pneus?)\b/;
const numberPlate = /\b[A-Z]{2}-\d{3}-[A-Z]{2}\b/;
/** Have tyres too, or are repaired by a garage, or bear its name. */
const others = /\b(velo|vtt|cycle|trottinette|remorque|chariot|tondeuse|tracteur)s?\b/;

/**
 * The kind of vehicle that a repair was for, as its reader told it; else its words tell at most that it was for
 * one, and it may be that of all the company's own. Nothing for a boiler.
 */
export function repairedVehicle(
  facts: InvoiceFacts,
  data: Data | null,
  own: VehicleType | null,
): VehicleType | "unknown" | undefined {
  const { vehicle_type } = Object(data?.repair_details);
  if (vehicle_type) return vehicle_type;
  if (namesVan(facts)) return "vu";
  const written = wordsOf(facts);
  const words = plainName(written);
  const seller = plainName(facts.sender?.name ?? "");
  if (others.test(`${words} ${seller}`)) return undefined;
  const isVehicle = vehicles.test(words) || garages.test(seller) || numberPlate.test(written);
  return isVehicle ? (own ?? "unknown") : undefined;
}
