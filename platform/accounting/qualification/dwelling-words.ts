import type { InvoiceFacts } from "../pieces/facts";
import { saysWhole } from "../records/bank-texts";
import { plainName } from "../records/names";
import type { Tenant } from "./tenants";
import { wordsOf } from "./vehicle-words";

const dwellings = /\b(appartement|logement|studio|duplex|habitation|salle de bains?)s?\b/;
const premises =
  /\b(boutique|magasin|commerce|commercial|commerciaux|bureau|atelier|entrepot)[sx]?\b/;
const works = /^(entretien_reparation|travaux|immo_(agencement|construction|installation))/;

/**
 * Whether a landlord's purchase serves a dwelling alone: by its words, by the tenant whom a manager's bill names, or
 * since only works on dwellings bear a reduced rate. Who lets nothing else buys nothing else.
 */
export function isForDwelling(
  facts: InvoiceFacts,
  standardVat: number,
  tenants: readonly Tenant[],
): boolean {
  const text = wordsOf(facts);
  const words = plainName(text);
  const sender = plainName(facts.sender?.name ?? "");
  const named = tenants.filter(
    ({ name }) => name && plainName(name) !== sender && saysWhole(text, name),
  );
  if (premises.test(words) || named.some(({ isTaxed }) => isTaxed)) return false;
  const taxed = facts.lines.filter(({ vat }) => vat !== 0);
  const isReduced = taxed.length > 0 && taxed.every(({ vatRate }) => vatRate < standardVat);
  return (
    named.length > 0 ||
    dwellings.test(words) ||
    (isReduced && works.test(facts.category ?? "")) ||
    // A rent that nobody billed may lack its VAT.
    (tenants.some(({ name }) => name) && !tenants.some(({ isTaxed }) => isTaxed))
  );
}
