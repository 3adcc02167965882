import type { Named } from "../records/declarations";
import type { ReturnFacts } from "./return-facts";

/** What can be opened of all that these remarks name; what shares a name is opened one after the other. */
export function namedIn(facts: ReturnFacts, remarks: readonly string[]): Named[] {
  const text = remarks.join();
  const known: readonly Named[] = [
    ...facts.booked_in_franchise,
    ...facts.received_of_replaced,
    ...facts.paid_beyond,
    ...facts.billed_payouts,
    ...facts.odd_vat,
    ...facts.never_paid,
    ...facts.charged_equipment,
    ...facts.late_vat.map(({ label, doc_id }) => ({ name: label, doc_id })),
  ];
  const byName = new Map<string, Named>();
  for (const { name, doc_id, movement } of known) {
    if (!doc_id || byName.has(name) || !text.includes(name)) continue;
    byName.set(name, { name, doc_id, ...(movement && { movement }) });
  }
  return [...byName.values()];
}
