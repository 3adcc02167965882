import { countryCode } from "../../../platform/accounting/records/country";
import { priceWithin, totalsOf } from "../../../platform/accounting/records/invoice-lines";
import { isForBuilder, isRent } from "../../../platform/accounting/records/invoice-mentions";
import { toCents } from "../../../platform/accounting/records/money";
import {
  buysWithoutVat,
  chargesFrenchVat,
  isInUnion,
} from "../../../platform/accounting/records/third-parties";
import { type Fields, listOf, sameList } from "../../foundation/values";
import { parseTypedNumber, parseUndoubted } from "../../tables/amount";
import { hasEntityFieldValue } from "./form-values";

/** A number, what stands for an empty field, or nothing for half a number. */
function read(value: unknown, usual: number, parse = parseTypedNumber): number | undefined {
  if (typeof value === "number") return value;
  return hasEntityFieldValue(value) ? parse(String(value)) : usual;
}

const rateOf = (typed: unknown, charges_vat: unknown, usual: unknown) =>
  read(typed, charges_vat === false ? 0 : Number(usual ?? 20));

/** A payment is billed at the rate of the tenant's last rent once he is chosen, until a rate is typed. */
export function billTenant(values: Fields): Fields {
  const { lines, rent_rate, charges_vat, accounting_category } = values;
  const isTenant = isRent(accounting_category) && hasEntityFieldValue(rent_rate);
  const known = listOf<Fields>(lines);
  const billed = known.map((line): Fields => {
    const { received, proposed_rate } = line;
    if (typeof proposed_rate !== "number" || charges_vat === false) return line;
    const vat_rate = isTenant ? Number(rent_rate) : proposed_rate;
    if (vat_rate === line.vat_rate) return line;
    const isHeld = typeof received === "number";
    const unit_price = isHeld ? priceWithin(toCents(received), vat_rate) : line.unit_price;
    return { ...line, vat_rate, unit_price };
  });
  return sameList(known, billed) ? values : { ...values, lines: billed };
}

/** A line that bills a payment comes to it at each rate, until its price or quantity is typed. */
function holdToPayment({ lines, charges_vat, usual_vat_rate }: Fields, typed: unknown) {
  const before = listOf<Fields>(lines);
  return listOf<Fields>(typed).map((row, place): Fields => {
    const { received, quantity, unit_price, vat_rate } = row;
    const former = before[place];
    const isTyped = former && vat_rate !== former.vat_rate;
    const line = isTyped ? { ...row, proposed_rate: null } : row;
    if (typeof received !== "number" || former?.received !== received) return line;
    if (quantity !== former.quantity || unit_price !== former.unit_price) {
      return { ...line, received: null };
    }
    const rate = rateOf(vat_rate, charges_vat, usual_vat_rate);
    if (vat_rate === former.vat_rate || rate === undefined) return line;
    return { ...line, unit_price: priceWithin(toCents(received), rate) };
  });
}

/** What an invoice comes to by its lines as they are typed; nothing while one of them can't be read. */
export function invoiceTotals({ lines, charges_vat, usual_vat_rate }: Fields) {
  const rows = listOf<Fields>(lines).map((row) => ({
    description: "",
    quantity: read(row.quantity, 1, parseUndoubted),
    unit_price: read(row.unit_price, 0, parseUndoubted),
    vat_rate: rateOf(row.vat_rate, charges_vat, usual_vat_rate),
  }));
  const isRead = (row: (typeof rows)[number]): row is Parameters<typeof totalsOf>[0][number] =>
    Object.values(row).every((value) => value !== undefined);
  const known = rows.filter(isRead);
  const isPossible = known.every(
    ({ quantity, unit_price }) => Math.abs(quantity * unit_price) < 1e9,
  );
  return known.length === rows.length && isPossible ? totalsOf(known) : undefined;
}

/** Lines as they are typed. An invoice for a payment says that it is paid once it comes to it, and not at any other sum. */
export function typeLines(before: Fields, typed: unknown): Fields {
  const lines = holdToPayment(before, typed);
  const { received } = before;
  const gross = invoiceTotals({ ...before, lines })?.gross;
  // What its owner said since is true of the same sum.
  if (typeof received !== "number" || gross === invoiceTotals(before)?.gross) return { lines };
  return { lines, is_paid: gross === toCents(received) };
}

/** Whether a customer was named, and not where he is. */
export const isBuyerPlaceless = (values: Fields) =>
  hasEntityFieldValue(values.buyer_name) &&
  ![values.buyer_address, values.buyer_city].some(hasEntityFieldValue);

/** The lines with a price, by the rate that they get. */
const ratesOf = ({ charges_vat, usual_vat_rate, lines }: Fields) =>
  listOf<Fields>(lines).flatMap(({ vat_rate, unit_price }) =>
    hasEntityFieldValue(unit_price)
      ? {
          isTyped: hasEntityFieldValue(vat_rate),
          rate: rateOf(vat_rate, charges_vat, usual_vat_rate),
        }
      : [],
  );

const hasUntaxed = (values: Fields) =>
  values.charges_vat !== false &&
  ratesOf(values).some(({ isTyped, rate }) => isTyped && rate === 0);

const textOf = (value: unknown) => (hasEntityFieldValue(value) ? String(value).trim() : undefined);

const buyerOf = ({ buyer_country_code, buyer_vat_number }: Fields) => {
  const country = textOf(buyer_country_code);
  return { country: country && countryCode(country), vatNumber: textOf(buyer_vat_number) };
};

/** Beside lines with VAT, one without it is something else than the work. */
const isBuildersWork = (values: Fields) =>
  ratesOf(values).every(({ rate }) => rate === 0) &&
  isForBuilder(values.accounting_category, textOf(values.buyer_siret));

/** Whether a line for a customer in France is typed without VAT, and nothing says why. */
export const isUntaxedUnsaid = (values: Fields) =>
  hasUntaxed(values) &&
  !hasEntityFieldValue(values.notes) &&
  !isBuildersWork(values) &&
  !isRent(values.accounting_category) &&
  chargesFrenchVat(buyerOf(values));

/** Whether a customer elsewhere in the Union is billed without VAT, and without the number that allows it. */
export const isBuyerUnnumbered = (values: Fields) =>
  hasUntaxed(values) &&
  !hasEntityFieldValue(values.buyer_vat_number) &&
  !chargesFrenchVat(buyerOf(values)) &&
  isInUnion(buyerOf(values));

/** Whether a rent's VAT depends on what is let: the tenant's last one tells it, as long as it is billed alike. */
export const isRentToTax = (values: Fields) =>
  values.charges_vat !== false &&
  isRent(values.accounting_category) &&
  !(
    hasEntityFieldValue(values.rent_rate) &&
    ratesOf(values).every(({ rate }) => rate === Number(values.rent_rate))
  );

/** Whether a customer abroad is billed with French VAT, as if he were here. */
export const isTaxedAbroad = (values: Fields) =>
  buysWithoutVat(buyerOf(values)) && ratesOf(values).some(({ rate }) => rate !== 0);
