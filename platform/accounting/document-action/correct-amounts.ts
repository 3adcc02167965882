/*
 * Works corrected totals into the data of an invoice, or refuses them. The gross must first match
 * the sum of its parts, then the detail by rate must be able to carry the new net; only after both
 * checks is a new object built, and the given data is never altered. A detail of several lines is
 * kept, a shorter one is rebuilt from the totals with the rate they suggest.
 */
import { fiscalCategories } from "../annotation/categories";
import { Refusal } from "../core/refusal";
import { rateOf } from "../pieces/amount-lines";
import type { Data } from "../pieces/facts";
import { subtract, toCents, total } from "../records/money";

interface CorrectedAmounts {
  readonly montant_ht: number;
  readonly montant_tva: number;
  readonly montant_ttc: number;
  readonly montant_non_taxable?: number | undefined;
}

/** Puts corrected totals into the data of an invoice; its detail by rate must agree with them. */
export function correctAmounts(data: Data, amounts: CorrectedAmounts): Data {
  const { montant_ht, montant_tva, montant_ttc, montant_non_taxable = 0 } = amounts;
  const parts = total([montant_ht, montant_tva, montant_non_taxable]);
  // Two cents of rounding are let through: 100 + 20 against 120.02 passes, against 120.03 is
  // refused.
  if (Math.abs(subtract(toCents(montant_ttc), parts)) > 2) {
    throw new Refusal("Le total TTC doit être égal à la somme du HT, de la TVA et du non taxable.");
  }
  const montants = (data.montants ?? {}) as {
    detail_ht?: readonly { montant_ht?: number; taux_tva?: string }[];
  };
  const detail = montants.detail_ht ?? [];
  const agrees = total(detail.map((line) => line.montant_ht)) === toCents(montant_ht);
  const isOneSum = detail.length === 1 && detail[0]?.taux_tva === undefined && montant_tva !== 0;
  // A single line without a rate may hide several: if no rate fits net and VAT, one line can't
  // stand for them.
  const hasRates = isOneSum && !rateOf(toCents(montant_ht), toCents(montant_tva));
  // A single line that disagrees is simply replaced below; several can't be, as nothing tells
  // which one is wrong.
  if (hasRates || (!agrees && detail.length > 1)) {
    throw new Refusal(
      "Cette facture a plusieurs taux de TVA\u00a0: corrigez le détail des montants HT dans les données extraites.",
    );
  }
  // Whoever owes the VAT himself isn't billed for it: the amounts don't tell its rate.
  const isOwed = data.reverse_charge === true && montant_tva === 0;
  // With no VAT billed the nearest rate would be the lowest, so the rate already on the first line
  // is kept.
  const owed = isOwed ? detail[0]?.taux_tva : undefined;
  const single = { montant_ht, taux_tva: owed ?? nearestRate(montant_ht, montant_tva) };
  return {
    ...data,
    ...(data.reverse_charge === true && { reverse_charge: isOwed }),
    montants: {
      ...montants,
      ttc: montant_ttc,
      tva: montant_tva,
      has_taxes: montant_tva !== 0 || montant_ht !== 0,
      detail_ht: detail.length > 1 ? detail : montant_ht === 0 ? [] : [single],
      montant_non_taxable,
    },
  };
}

/**
 * On a tie the rate listed first wins, since only a strictly smaller distance replaces it. 19.60
 * on a net of 100 gives 19.6, which is 0.4 away from a rate of 20 and 9.6 from one of 10. A net of
 * zero counts as 0 percent, to avoid dividing by it.
 */
function nearestRate(net: number, vat: number): string {
  const percent = net === 0 ? 0 : (vat / net) * 100;
  const distance = (rate: string) => Math.abs(Number(rate) - percent);
  return fiscalCategories.taux_tva.reduce((best, rate) =>
    distance(rate) < distance(best) ? rate : best,
  );
}
