/*
 * Checks which bank movements are offered for a bill that waits for its payment, and what its
 * question says of them. A movement may be offered though its sum or its name differs from the
 * bill's, and these tests fix when that holds and when it ends.
 */
import { expect, test } from "vitest";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";
import { taxed } from "../testing/monthly-papers";

const desk = await openFreshBookkeeping();

/** Of 900 euros, unless told otherwise. */
function bill(nom: string, ht = 750, side: "FOURNISSEUR" | "CLIENT" = "FOURNISSEUR") {
  // The company itself is the receiver of a supplier's bill and the sender of a customer's.
  const [us, other] = [{ nom: "Atelier Lumen" }, { nom }];
  return desk.bring(`FACTURE_${side}`, {
    numero_facture: `F-${ht}`,
    date_facture: `${desk.year}-10-12`,
    montants: taxed(ht),
    accounting_category: side === "CLIENT" ? "prestation_services" : "sous_traitance",
    ...(side === "CLIENT" ? { sender: us, receiver: other } : { sender: other, receiver: us }),
  });
}

/** What its page says of its payment, and the movements that "Rapprocher un règlement" offers. */
async function offeredFor(doc_id: string) {
  const [asked] = await desk.questionsOf(doc_id);
  const found = await desk.done("reconciliation_action", "FIND_TRANSACTIONS_FOR_DOC", { doc_id });
  const candidates = found.candidates as readonly { readonly label: string }[];
  return { says: asked?.description, offered: candidates.map(({ label }) => label) };
}

const nothing = "Aucune transaction bancaire ne correspond à cette pièce.";

test("a deposit that waits is told with its own supplier's invoice, whichever came first, and with no stranger's bill of its sum", async () => {
  const label = "VIR FERME DE LANNION ACOMPTE";
  // With tax this bill is of 3600 and the later one of 2400, so the deposit of 900 has the sum of
  // the stranger's bill alone. Sum by itself would offer it to the wrong party.
  const before = await bill("Ferme de Lannion", 3000);
  const stranger = await bill("Sono Trieux");
  const { txn_id } = await desk.movement("09", -900, undefined, undefined, label);
  const aside = { txn_id, resolution_action: "POST_TO_471" };
  // Puts the payment on 471, where it waits for its piece.
  await desk.done("bank_action", "RESOLVE_SUPPORTING_DOCUMENT", aside);
  const after = await bill("Ferme de Lannion", 2000);
  const says =
    "Aucun mouvement bancaire n’a ce montant, mais un paiement à ce tiers attend sa pièce.";
  for (const own of [before, after]) {
    expect(await offeredFor(own)).toEqual({ says, offered: [label] });
  }
  expect(await offeredFor(stranger)).toEqual({ says: nothing, offered: [] });
});

test.each([
  ["FOURNISSEUR", -900],
  ["CLIENT", 900],
] as const)(
  "a payment under a name that nobody knows is asked about until a %s bears it",
  async (side, amount) => {
    const id = await bill("Sono Trieux", 750, side);
    await desk.movement("10", amount, undefined, undefined, "VIR FERME DE LANNION");
    const { says, offered } = await offeredFor(id);
    expect(says).toContain("à un autre nom");
    expect(offered).toEqual(["VIR FERME DE LANNION"]);
    // This bill of another sum just makes the name known to the books, on the same side. From then
    // on the payment is taken for that party's and is no longer offered here.
    await bill("Ferme de Lannion", 40, side);
    expect(await offeredFor(id)).toEqual({ says: nothing, offered: [] });
  },
);
