import { lineData } from "../pieces/amount-lines";
import { type AssetRules, buysEquipment } from "../pieces/assets";
import { choices, type Raised, raise } from "../pieces/blocking";
import { type CompanyFacts, chargedVatOn, companyOn, isOwnSide } from "../pieces/company-facts";
import type { Data, InvoiceFacts, Party, Piece } from "../pieces/facts";
import { type Day, formatDay } from "../records/days";
import { add, type Cents, noCents, share, subtract, toEuros } from "../records/money";

/**
 * A founder's purchase from before the first day. Made for the company to come, it counts as any other; what he had
 * bought for himself he brings along later, and no VAT comes back of that.
 */
export function boughtBeforeQuestions(
  { facts }: Piece,
  first: Day | undefined,
  company: CompanyFacts | undefined,
  assets: AssetRules,
): Raised[] {
  if (facts.kind !== "invoice" || facts.side !== "purchase" || facts.variant === "credit_note") {
    return [];
  }
  if (!first || !facts.date || facts.date >= first) return [];
  if (company && facts.receiver && isOnPaper(facts.receiver, company)) return [];
  const isEquipment = buysEquipment(facts, assets);
  const hasVat = chargedVatOn(company, first) && facts.lines.some(({ vat }) => vat !== 0);
  if (!isEquipment && !hasVat) return [];
  const begun = companyOn(company, first)?.soleTrader ? "votre entreprise" : "la société";
  const { resolution_schema } = choices(
    { value: "company", label: "Oui" },
    { value: "own", label: "Non, pour moi" },
  );
  return [
    raise(
      "bought_before",
      `Cet achat date d’avant ${begun} (${formatDay(first)}). Était-il pour elle\u00a0?`,
      {
        resolution_schema: {
          ...resolution_schema,
          ...(isEquipment && {
            extra_fields: {
              value: { type: "number", label: `Sa valeur le ${formatDay(first)}`, required: true },
            },
          }),
        },
      },
    ),
  ];
}

/** A company to come has no number yet: one that stands there was filled in here. */
const isOnPaper = (receiver: Party, company: CompanyFacts) =>
  isOwnSide(receiver, company) && !receiver.registrationNumber && !receiver.vatNumber;

/** What a founder bought for himself comes from him without VAT, for what it is worth by then. */
export function broughtAlong({ lines, total = noCents }: InvoiceFacts, worth: Cents = total): Data {
  let [reached, taken] = [noCents, noCents];
  const parts = lines.map((line) => {
    reached = add(reached, line.net, line.vat);
    const soFar = share(worth, (100 * reached) / total);
    const net = subtract(soFar, taken);
    taken = soFar;
    return { ...line, net, vat: noCents, vatRate: 0 };
  });
  return {
    montants: {
      ttc: toEuros(worth),
      has_taxes: false,
      detail_ht: [],
      montant_non_taxable: toEuros(worth),
    },
    lignes_economiques: parts.map(lineData),
    devise: "EUR",
    reverse_charge: false,
    settlement_channel: "manager_personal_455",
  };
}
