/*
 * Finds the documents behind finished remarks: gathers the named things of the facts, each marked
 * with its list, and keeps those whose name occurs in the text.
 */
import type { ReturnFacts } from "./return-facts";
import type { Sign } from "./told-before";

/** All that these remarks name, and can be opened. */
export function namedIn(facts: ReturnFacts, remarks: readonly string[]): Sign[] {
  const text = remarks.join();
  const lists = {
    booked_in_franchise: facts.booked_in_franchise,
    received_of_replaced: facts.received_of_replaced,
    paid_beyond: facts.paid_beyond,
    meant: facts.paid_beyond.flatMap(({ meant }) => meant ?? []),
    maybe_apart: facts.paid_beyond.flatMap(({ maybe_apart }) => maybe_apart ?? []),
    payments: facts.paid_beyond.flatMap(({ payments }) => payments ?? []),
    billed_payouts: facts.billed_payouts,
    odd_vat: facts.odd_vat,
    wrong_answer: [facts.wrong_answer ?? [], facts.wrong_answer?.holder ?? []].flat(),
    never_paid: facts.never_paid,
    charged_equipment: facts.charged_equipment,
    late_vat: facts.late_vat.map(({ label, doc_id }) => ({ name: label, doc_id })),
  };
  // The list's key becomes the `sign`, so renaming a key changes what callers receive.
  const known: readonly Sign[] = Object.entries(lists).flatMap(([sign, named]) =>
    named.map((one) => ({ sign, ...one })),
  );
  // Things without a document can't be opened and drop out. `movement` and `habit` are left out
  // when empty, not set to undefined.
  return known
    .filter(({ name, doc_id }) => doc_id && text.includes(name))
    .map(({ sign, name, doc_id, movement, habit }) => ({
      ...{ sign, name, doc_id },
      ...(movement && { movement }),
      ...(habit && { habit }),
    }));
}
