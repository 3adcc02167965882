/*
 * Turns what a bank movement was reconciled with into payment items, which say what kind of
 * payment it was, against which account it goes where that is known, and what VAT it sets free.
 * paymentItems leads: a split loan is taken as it is, an item with a document goes to pieceItem,
 * another to otherItem, which tries role, mode and category in turn and ends in told. What they
 * need is read from Work, which must be loaded before. The ties select the documents to look at
 * again when VAT settings or lists of rents change.
 */
import type { TiesOf } from "../core/ties";
import { chargedVatOn } from "../pieces/company-facts";
import { rentPaid } from "../proposals/billed-rents";
import { amountDue } from "../reconciliation/settlement";
import { abs, add, type Cents, negate, toCents } from "../records/money";
import { isOfFormerBooks } from "../records/pieces";
import {
  type CompanyPayment,
  contributionsAccount,
  type Employer,
  levyAccount,
  withheldTaxAccount,
} from "./rules/employer";
import { openingDebts, vatOfFormerDebt } from "./rules/former-debts";
import type { PaymentItem } from "./rules/payment";
import { releasedVat } from "./rules/vat";
import { debtPaid } from "./rules/written-debt";
import type { SettledItem, Settlement } from "./settlements";
import { ready, type Work } from "./work";

/** What a payment was for; undefined while one of its pieces still has to be understood. */
export function paymentItems(
  settlement: Settlement,
  amount: Cents,
  work: Work,
): readonly PaymentItem[] | undefined {
  const items = work.itemsOf(settlement);
  // The split replaces the items altogether, so capital, interest and insurance are not counted a
  // second time.
  const loan = work.loans.get(settlement.txn_id ?? "");
  if (loan) return loan;
  const found = items.map((item) =>
    item.doc_id ? pieceItem(item, amount, settlement, work) : otherItem(item, settlement, work),
  );
  // All or nothing: an item not yet understood is dropped here, the lengths differ and the whole
  // payment stays undefined. Without items the answer is an empty list, which counts as known.
  const known = found.flatMap((item) => item ?? []);
  return known.length === found.length ? known : undefined;
}

/** Stages from which on it is known what a piece is, and so what its payment means. */
export const understood: ReadonlySet<string> = new Set([...ready, "reversed"]);

/**
 * moved is the whole movement with its sign, item.amount just the share that this piece has in it.
 */
function pieceItem(
  { id, doc_id, gives_back, ...item }: SettledItem,
  moved: Cents,
  { label: text }: Settlement,
  work: Work,
): PaymentItem | undefined {
  const piece = work.pieces.get(doc_id ?? "");
  if (!piece || !understood.has(piece.stage)) return undefined;
  const amount = toCents(item.amount);
  const booked = work.booked(piece);
  // Lines among which the debt may be found: those of the former books, or the entry that the
  // piece itself spells out. Other pieces have none, and their own booked account serves where
  // debtPaid finds nothing.
  const written = isOfFormerBooks(piece.nature)
    ? work.formerDebts
    : piece.facts.kind === "entry"
      ? (booked.entry?.lines ?? [])
      : [];
  const payments = isOfFormerBooks(piece.nature) ? work.formerBooks.payments : work.openingPayments;
  // Without the filter an item that is worked out again would find its own payment among the
  // earlier ones, and the debt already paid by itself.
  const paid = {
    moved,
    amount,
    text: text ?? "",
    party: item.third_party_id,
    account: item.account,
    givesBack: gives_back,
    payments: payments.filter((payment) => payment.item !== id),
  };
  const { account, thirdPartyId = null } = debtPaid(written, paid, work.books) ?? booked;
  const due = amountDue(piece.facts);
  const progress = work.progress.get(id);
  // No VAT is set free while the progress of the item is unknown, or once the piece was reversed;
  // the payment still gets its account.
  const vat = () => {
    if (!progress || piece.stage === "reversed") return [];
    const isFormer = isOfFormerBooks(piece.nature);
    if (isFormer || piece.nature === "OPENING_BALANCES") {
      const books = isFormer
        ? work.formerBooks
        : { lines: openingDebts(written), payments: work.openingPayments };
      // The share takes the sign of the movement. A transfer of 1200 that bounces gives -1200,
      // which lets its VAT wait again.
      const paid = {
        item: id,
        party: thirdPartyId,
        account,
        moved: moved < 0 ? negate(amount) : amount,
      };
      return vatOfFormerDebt(books, paid);
    }
    // The sum due carries the direction in its sign, while the share paid is measured against its
    // size.
    return releasedVat(booked.waiting, { ...progress, total: abs(due) });
  };
  // A piece is paid the wrong way round when the signs differ: -100 due and 100 received is
  // opposite, -100 due and 100 paid out is not. Nothing due, or an item marked as giving back, is
  // not opposite.
  return {
    kind: "piece",
    amount,
    account,
    thirdPartyId,
    label: booked.label,
    opposite: !gives_back && due !== 0 && due < 0 !== moved < 0,
    vat: vat(),
  };
}

/**
 * The item's own category goes before that of the whole settlement.
 */
function categoryOf(item: SettledItem, { direct_category }: Settlement): string | undefined {
  return item.direct_category ?? direct_category ?? undefined;
}

/** Some categories mean one account or another, as the bank words the payment. */
function told(category: string | undefined, paid: CompanyPayment, employer: Employer): PaymentItem {
  const { amount } = paid;
  // The first two depend on wording, sum and employer, withheld tax on date and employer. What is
  // left keeps its category, even an undefined one, for a later step to find the account.
  switch (category) {
    case "urssaf":
      return { kind: "account", amount, account: contributionsAccount(paid, employer) };
    case "prelevement_obligatoire":
      return { kind: "account", amount, account: levyAccount(paid, employer) };
    case "pas_salaries":
      return { kind: "account", amount, account: withheldTaxAccount(paid.date, employer) };
    default:
      return { kind: "direct", amount, category };
  }
}

/**
 * Up to three characters such as a colon or a blank may stand before the number; blanks may part
 * its thousands, and two decimals after a comma are required.
 */
const printedAmount = String.raw`\D{0,3}(\d[\d ]*,\d\d)`;
const withVat = new RegExp(`\\bHT\\b${printedAmount}.*\\bTVA\\b${printedAmount}`);

/** "COTISATION HT 8,25 TVA 1,65": the bank's line is its bill, where both add up to what it took. */
function vatOfBank(label: string, amount: Cents): Cents | undefined {
  const [net, vat] = (withVat.exec(label) ?? [])
    .slice(1)
    .map((text) => toCents(Number(text.replaceAll(" ", "").replace(",", "."))));
  // 8.25 and 1.65 make 9.90: the VAT counts only if the item is exactly that. A label that does
  // not match, or a printed zero, gives undefined.
  return net && vat && add(net, vat) === amount ? vat : undefined;
}

/** What comes back of a bank's fee. */
export function vatOfFee(
  item: SettledItem,
  settlement: Settlement,
  { books }: Work,
): Cents | undefined {
  const { label, date } = settlement;
  const isFee = categoryOf(item, settlement) === "services_bancaires";
  // The item's amount is compared, not the movement's, so a fee that is one of several items has
  // to match by itself.
  return isFee && chargedVatOn(books.company, date ?? undefined)
    ? vatOfBank(label ?? "", toCents(item.amount))
    : undefined;
}

/** Another VAT regime corrects what was approved of them. */
export const bankFeeTies: TiesOf = (changed) => [
  [
    changed.telling("fiscal_settings", "assujetti_tva", "tva_depuis").ids,
    `SELECT document_id FROM bank_transaction
     WHERE cardinality($::text[]) > 0 AND label ~ '\\mHT\\M.*\\mTVA\\M'`,
  ],
];

/** What comes back of a rent of equipment whose lessor bills them all at once, by one list. */
export function vatOfRent(
  item: SettledItem,
  settlement: Settlement,
  { rents, books }: Work,
): Cents | undefined {
  const { label, date } = settlement;
  // Rent of another category is not looked up, and a company that charges no VAT gets undefined
  // even when the list knows the rent.
  if (categoryOf(item, settlement) !== "loyer") return undefined;
  const rent = rentPaid(rents, label ?? "", item.amount);
  return rent && chargedVatOn(books.company, date ?? undefined) ? toCents(rent.vat) : undefined;
}

/** The list may come after its first payments. */
export const rentTies: TiesOf = (changed) => [
  [
    [
      ...changed.in("document").values("nature"),
      ...changed
        .in("source_file")
        .rows.flatMap(({ extract_json }) => (Object(extract_json).echeances ? "ENGAGEMENT" : [])),
    ].filter((nature) => nature === "ENGAGEMENT"),
    `SELECT document_id FROM bank_transaction txn JOIN reconciliation_group recon ON recon.txn_id = txn.id
     JOIN reconciliation_item item ON group_id = recon.id
     WHERE cardinality($::text[]) > 0
       AND coalesce(item.metadata->>'direct_category', recon.metadata->>'direct_category') = 'loyer'`,
  ],
];

function otherItem(item: SettledItem, settlement: Settlement, work: Work): PaymentItem {
  const { mode, label, date } = settlement;
  const amount = toCents(item.amount);
  const category = categoryOf(item, settlement);
  // Order matters: a role that names its kind wins over mode and category, and a payment that
  // waits or lost its document is not booked by category.
  switch (item.role) {
    case "FEE":
      return { kind: "fee", amount };
    case "ROUNDING":
      return { kind: "rounding", amount };
    case "FX_DIFF":
      return { kind: "exchange", amount };
    case "TXN_TO_TXN":
      return { kind: "transfer", amount };
    default: {
      if (mode === "WAITING_471") return { kind: "waiting", amount };
      if (mode === "LOST_DOC") return { kind: "lost", amount };
      if (category === "services_bancaires") {
        return { kind: "direct", amount, category, vat: vatOfFee(item, settlement, work) };
      }
      const rentVat = vatOfRent(item, settlement, work);
      // Compared with undefined, as VAT of zero still proves that the rent is on a lessor's list.
      // Such a rent changes category; another goes on to told as it was.
      if (rentVat !== undefined) {
        return { kind: "direct", amount, category: "location_materiel", vat: rentVat };
      }
      // The employer is the one of the payment's date, since staff and regime may have changed
      // since.
      return told(
        category,
        { date: date ?? "", amount, text: label ?? "" },
        work.books.on(date ?? undefined).employer,
      );
    }
  }
}
