import type { InvoiceFacts } from "../pieces/facts";
import { plainName } from "../records/names";
import { wordsOf } from "./vehicle-words";

const dwellings = /\b(appartement|logement|studio|duplex|habitation|salle de bains?)s?\b/;
const premises =
  /\b(boutique|magasin|commerce|commercial|commerciaux|bureau|atelier|entrepot)[sx]?\b/;
const works = /^(entretien_reparation|travaux|immo_(agencement|construction|installation))/;

/**
 * Whether a landlord's purchase serves a dwelling alone: by its words, or since only works on dwellings bear a
 * reduced rate.
 */
export function isForDwelling(facts: InvoiceFacts, standardVat: number): boolean {
  const words = plainName(wordsOf(facts));
  if (premises.test(words)) return false;
  const taxed = facts.lines.filter(({ vat }) => vat !== 0);
  const isReduced = taxed.length > 0 && taxed.every(({ vatRate }) => vatRate < standardVat);
  return dwellings.test(words) || (isReduced && works.test(facts.category ?? ""));
}
