import { Refusal } from "../core/refusal";
import { type Seller, whyUntaxed } from "../pieces/seller";
import type { Day } from "../records/days";
import { type InvoiceLine, totalsOf } from "../records/invoice-lines";
import { chargesFrenchVat, isInUnion } from "../records/third-parties";

export interface Buyer {
  readonly name: string;
  readonly siret: string | null;
  readonly vat_number: string | null;
  readonly street: string | null;
  readonly postal_code: string | null;
  readonly city: string | null;
  readonly country_code: string;
  readonly email: string | null;
}

export interface SalesInvoice {
  readonly number: string;
  /** Bills an advance on an order. */
  readonly is_deposit?: boolean;
  /** Its customer paid before he got it, as with most deposits. */
  readonly is_paid?: boolean | undefined;
  readonly issue_date: Day;
  readonly due_date: Day;
  readonly seller: Seller;
  readonly buyer: Buyer;
  readonly lines: readonly InvoiceLine[];
  readonly notes: string | null;
  readonly exemption: Exemption;
}

/** Why lines without VAT have none. */
interface Exemption {
  /**
   * For programs: exempt, reverse charge, supply within the Union, export, or outside the scope of
   * the tax.
   */
  readonly category: "E" | "AE" | "K" | "G" | "O";
  /** For people, as the law wants it written. */
  readonly reason: string;
}

export function checkInvoice({ lines, seller, issue_date, due_date }: SalesInvoice): void {
  if (totalsOf(lines).gross <= 0) {
    throw new Refusal(
      "Le total d’une facture est positif. Pour annuler une vente, ouvrez sa facture et choisissez «\u00a0Contrepasser la pièce\u00a0»\u00a0; une remise se déduit de la prochaine facture.",
    );
  }
  if (due_date < issue_date) throw new Refusal("L’échéance ne peut pas précéder la facture.");
  if (!seller.charges_vat && lines.some(({ vat_rate }) => vat_rate !== 0)) {
    throw new Refusal("La société est en franchise de TVA\u00a0: le taux de chaque ligne est 0.");
  }
}

/** The French number follows from the company's own. */
export function vatNumberOf({ vat_number, siren }: Pick<Seller, "vat_number" | "siren">): string {
  const key = (12 + 3 * (Number(siren) % 97)) % 97;
  return vat_number ?? `FR${String(key).padStart(2, "0")}${siren}`;
}

/** Nobody knows why: its notes have to say it. */
export const untoldExemption = "Opération sans TVA";

/** What is known of a sale; `goods` is undefined when nobody knows. */
interface Sold {
  readonly goods: boolean | undefined;
  /** Building work for another builder, who owes its VAT. */
  readonly subcontracted: boolean;
  /** Whoever the tenant is. */
  readonly isRent: boolean;
}

export function exemptionOf(
  seller: Pick<Seller, "charges_vat" | "is_exempt">,
  { country_code }: Pick<Buyer, "country_code">,
  { goods, subcontracted, isRent }: Sold,
): Exemption {
  if (isRent) return { category: "E", reason: "Exonération de TVA, article 261 D du CGI" };
  if (!seller.charges_vat) return { category: "E", reason: whyUntaxed(seller) };
  const buyer = { country: country_code, vatNumber: undefined };
  if (subcontracted && chargesFrenchVat(buyer)) {
    return { category: "AE", reason: "Autoliquidation, article 283-2 nonies du CGI" };
  }
  if (goods === undefined || chargesFrenchVat(buyer)) {
    return { category: "E", reason: seller.is_exempt ? whyUntaxed(seller) : untoldExemption };
  }
  if (isInUnion(buyer)) {
    return goods
      ? { category: "K", reason: "Exonération de TVA, article 262 ter I du CGI" }
      : { category: "AE", reason: "Autoliquidation de la TVA par le client" };
  }
  return goods
    ? { category: "G", reason: "Exonération de TVA, article 262 I du CGI" }
    : { category: "O", reason: "TVA non applicable, article 259-1 du CGI" };
}
