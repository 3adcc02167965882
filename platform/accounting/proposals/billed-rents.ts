import { namedBy } from "../records/bank-texts";

/** A rent of leased equipment: lessors send one list of them all, which is their invoice, and no bill each month. */
export interface BilledRent {
  readonly lessor: string;
  readonly amount: number;
  readonly vat: number;
}

/** The one that a movement paid. */
export const rentPaid = (rents: readonly BilledRent[], label: string, amount: number) =>
  rents.find((one) => one.amount === amount && namedBy(label, { thirdParty: one.lessor }));
