import { accounts, goods, isWorks } from "../../core/accounts";
import type { InvoiceFacts } from "../../pieces/facts";
import { abs, add, type Cents, negate, share, subtract } from "../../records/money";
import { isOfTill } from "../../records/settling";
import { chargesFrenchVat, isInUnion } from "../../records/third-parties";
import { credit, type Line } from "./entry";

export const advances: ReadonlySet<string> = new Set([
  accounts.supplierAdvance,
  accounts.softwareAdvance,
  accounts.equipmentAdvance,
  accounts.clientAdvance,
]);

/** Customers paid what a till's closing counts, whenever their cards and cheques reach the bank. */
export const isTakenAtTill = ({
  side,
  receiver,
  settlementChannel,
}: Pick<InvoiceFacts, "side" | "receiver" | "settlementChannel">) =>
  side === "sale" && isOfTill(receiver?.name) && settlementChannel !== "unknown";

/** Bottles and old parts are paid for, and paid back, with the goods that they come with. */
const withGoods = (account: string) => goods.test(account) || /^4[01]96/.test(account);

/** For each account of an invoice, whether its VAT waits for the payment. */
export function waitsForPayment(
  facts: Pick<InvoiceFacts, "variant" | "side" | "receiver" | "settlementChannel">,
  invoiced: readonly string[],
  isPaidAhead: boolean | undefined,
): (account: string) => boolean {
  const { variant, side, receiver } = facts;
  // A receipt proves that it was paid.
  if (variant === "expense" || isTakenAtTill(facts)) return () => false;
  if (variant === "advance" || invoiced.every((account) => advances.has(account))) {
    return () => true;
  }
  // On goods, too, it is due with money that comes before them.
  if (isPaidAhead && side === "sale" && variant === "invoice" && !isOfTill(receiver?.name)) {
    return () => true;
  }
  const services = invoiced.some((account) => !advances.has(account) && !withGoods(account));
  // An advance that a final invoice takes off goes with the rest of that invoice, see lessAdvances.
  return (account) => (advances.has(account) ? services : !withGoods(account));
}

export interface DueVat {
  readonly line: Line;
  readonly waits: boolean;
  /** It was due with the payment of an advance, which this invoice takes off. */
  readonly isAdvance?: boolean;
}

/** An advance comes off the VAT that its invoice makes due at once, and with its rest off what waits. */
export function lessAdvances(vat: readonly DueVat[]): readonly DueVat[] {
  let due = add(...vat.flatMap(({ line, waits }) => (waits ? [] : line.amount)));
  return vat.flatMap((part) => {
    const { line, waits, isAdvance } = part;
    if (!isAdvance || !waits || Math.sign(line.amount) !== -Math.sign(due)) return part;
    const now = abs(line.amount) < abs(due) ? line.amount : negate(due);
    due = add(due, now);
    const [taken, rest] = split(line, now);
    return [
      { line: taken, waits: false },
      ...(rest.amount === 0 ? [] : [{ line: rest, waits: true }]),
    ];
  });
}

function split(line: Line, now: Cents): readonly [Line, Line] {
  const { amount, vatBase } = line;
  const later = subtract(amount, now);
  if (!vatBase) {
    return [
      { ...line, amount: now },
      { ...line, amount: later },
    ];
  }
  const net = share(vatBase.net, (100 * now) / amount);
  return [
    { ...line, amount: now, vatBase: { ...vatBase, net } },
    { ...line, amount: later, vatBase: { ...vatBase, net: subtract(vatBase.net, net) } },
  ];
}

/** Operations on which the buyer owes the VAT, beside those that say so themselves. */
const owedByBuyer: ReadonlySet<string> = new Set([
  "acquisition_intracom",
  "services_non_etabli_283_2",
  "assujetti_non_etabli",
  "autoliquidation_283_1",
  "autoliquidation_283_2",
  "sous_traitance_btp",
  "dechets_recuperation",
  "telecom_autoliq",
  "quotas_ges",
  "importation",
  "lasm_immo",
  "lasm_stock",
  "lasm_services",
  "retenue_auteur",
]);

const toldOperation = ({ fiscalCategories }: Pick<InvoiceFacts, "fiscalCategories">) =>
  fiscalCategories.find(({ type }) => type === "type_operation_tva")?.value;

/** In percent. A bill on which the buyer owes the VAT shows no rate: authors' rights have their own. */
export const rateOwed = (facts: InvoiceFacts, standardVat: number) =>
  toldOperation(facts) === "retenue_auteur" ? 10 : standardVat;

/** The kind of operation that the VAT return wants to know; none for an ordinary one. */
export function operationOf(
  facts: InvoiceFacts,
  account: string,
  taxed: boolean,
): string | undefined {
  const { side, intraEu, reverseCharge, sender } = facts;
  const told = toldOperation(facts);
  // A web shop's report has what it sent abroad beside what bears VAT.
  const isBeside = side === "sale" && taxed && told === "export_hors_ue";
  if (told && !isBeside) return told;
  const isGoods = goods.test(account);
  if (side === "sale") {
    if (taxed) return account === accounts.assetSold ? "cession_immobilisation" : undefined;
    if (!intraEu) return "autres_non_imposables";
    return isGoods ? "livraison_intracom" : "prestation_etranger";
  }
  if (!intraEu && !reverseCharge) return undefined;
  // Inside the country it is mostly building work that leaves the VAT to its buyer.
  if (!intraEu && chargesFrenchVat(sender)) return "sous_traitance_btp";
  // Of works the building's place tells where VAT is due, of other services their buyer's.
  if (isWorks(account)) return "autoliquidation_283_1";
  if (!isGoods) return "services_non_etabli_283_2";
  return intraEu || isInUnion(sender) ? "acquisition_intracom" : "importation";
}

/** Account on which a buyer owes the VAT of a purchase. */
export function accountOwed({ intraEu, sender }: InvoiceFacts): string {
  const withinUnion = intraEu || (isInUnion(sender) && !chargesFrenchVat(sender));
  return withinUnion ? accounts.vatOwedWithinEu : accounts.vatCollected;
}

/** Customs take the VAT on goods from outside the Union once they arrive: what is paid ahead for them bears none. */
export const isTaxedByCustoms = ({ sender }: Pick<InvoiceFacts, "sender">, ordered: string) =>
  goods.test(ordered) && !isInUnion(sender) && !chargesFrenchVat(sender);

/** Whether the company itself owes the VAT on a purchase, even when it charges none. */
export function isSelfAssessed(facts: InvoiceFacts): boolean {
  if (facts.lines.some(({ vat }) => vat !== 0)) return false;
  if (facts.reverseCharge || facts.intraEu) return true;
  return owedByBuyer.has(toldOperation(facts) ?? "");
}

/**
 * VAT that falls due when a payment brings what was paid of a piece from one sum to the next. The
 * parts of all payments add up to the whole.
 */
export function releasedVat(
  waiting: readonly Line[],
  {
    before,
    after,
    total,
  }: { readonly before: Cents; readonly after: Cents; readonly total: Cents },
): Line[] {
  if (total <= 0) return [];
  const soFar = (whole: Cents, paid: Cents) =>
    share(whole, (100 * Math.max(0, Math.min(paid, total))) / total);
  const part = (whole: Cents) => subtract(soFar(whole, after), soFar(whole, before));
  return waiting.flatMap((line) => {
    const amount = part(line.amount);
    const { vatBase } = line;
    // Nothing is left to fall due with what was paid twice.
    if (amount === 0) return [];
    return [
      { ...line, amount, ...(vatBase && { vatBase: { ...vatBase, net: part(vatBase.net) } }) },
      credit(accounts.vatWaiting, amount),
    ];
  });
}
