/*
 * Draws the yearly depreciation of a fixed asset and the due dates of a commitment, each as a
 * folded table below a short standing. Amounts are added up in whole cents and divided by 100 only
 * for display, so that rounding errors don't pile up. The rows of an asset are computed for all
 * years before the table gets them, so the running totals hold for folded years too.
 */
import type { CommitmentRecord } from "../../platform/accounting/records/commitments";
import { todayIso } from "../../platform/accounting/records/days";
import type {
  DepreciationShare,
  FixedAssetRecord,
} from "../../platform/accounting/records/fixed-assets";
import { formatDate } from "../forms/document-values";
import { FoldedTable } from "../forms/entities/folded-table";
import { groupBy, joined } from "../foundation/values";
import { amountCents } from "../ledger/records/amounts";
import { formatAmount } from "../tables/amount";

/**
 * Result in cents; an empty list gives 0.
 */
const lostIn = (shares: readonly DepreciationShare[]) =>
  shares.reduce((cents, { amount }) => cents + amountCents(amount), 0);

/** What equipment is worth in the books today. */
const bookValue = ({ acquisition_amount, schedule }: FixedAssetRecord) =>
  (amountCents(acquisition_amount) -
    lostIn(schedule.filter(({ period_start }) => period_start.slice(0, 10) <= todayIso()))) /
  100;

/** Its value today; what was sold or scrapped has none. */
function standingOf(asset: FixedAssetRecord): string {
  // The date decides first: without one the asset is still held and shows its book value, whatever
  // its price says.
  const { disposal_date: day, disposal_amount: price } = asset;
  if (!day) return `${formatAmount(bookValue(asset))} VNC`;
  // No price, or a price of 0, reads as scrapped.
  return price
    ? `Cédée le ${formatDate(day)} pour ${formatAmount(price)}\u00a0€`
    : `Mise au rebut le ${formatDate(day)}`;
}

/** What equipment loses, year by year. */
function yearsOf({ schedule, acquisition_amount, residual_value }: FixedAssetRecord) {
  // The residual value is never written off: a cost of 10 000 with a residual value of 1 000
  // leaves 900 000 cents to spread.
  const base = amountCents(acquisition_amount) - amountCents(residual_value);
  // A year is named by the day on which its exercise ends.
  const years = groupBy(schedule, ({ period_end }) => period_end.slice(0, 4));
  // Carried from one year to the next inside map, which is right only because the years are sorted
  // before.
  let lost = 0;
  return [...years]
    .toSorted(([a], [b]) => a.localeCompare(b))
    .map(([year, shares]) => {
      // Has to come before rest is computed. With a base of 3 000 and 1 000 a year, the rows show
      // 1 000, 2 000, 3 000 lost and 2 000, 1 000, 0 left.
      lost += lostIn(shares);
      // Shares that exceed the base by a cent give 0 here, not a negative rest.
      const rest = Math.max(base - lost, 0) / 100;
      return { year, share: lostIn(shares) / 100, lost: lost / 100, rest };
    });
}

export const AssetSchedule = (props: { readonly asset: FixedAssetRecord }) => (
  <section class="entity-preview">
    <header>
      <span class="tolvo-canon-section-title">Tableau d'amortissement</span>
      <span>{standingOf(props.asset)}</span>
    </header>
    <FoldedTable
      columns={[
        { label: "Année", cell: ({ year }) => year },
        { label: "Dotation", align: "right", cell: ({ share }) => formatAmount(share) },
        { label: "Cumul", align: "right", cell: ({ lost }) => formatAmount(lost) },
        { label: "VNC", align: "right", cell: ({ rest }) => formatAmount(rest) },
      ]}
      rows={yearsOf(props.asset)}
      ends={[3, 3]}
      most={6}
      hidden="années masquées"
      fold="Réduire"
    />
  </section>
);

/**
 * An active commitment has no ending to name.
 */
const endings = { ACTIVE: undefined, COMPLETED: "Terminé", CANCELLED: "Annulé" };

export const CommitmentSchedule = (props: { readonly commitment: CommitmentRecord }) => (
  <section class="entity-preview">
    <header>
      <span class="tolvo-canon-section-title">Échéancier</span>
      <span>
        {joined(endings[props.commitment.status], formatAmount(props.commitment.total_amount))}
      </span>
    </header>
    <FoldedTable
      columns={[
        { label: "Date", cell: ({ due_date }) => formatDate(due_date) },
        { label: "Montant", align: "right", cell: ({ amount }) => formatAmount(amount) },
        {
          label: "Statut",
          align: "right",
          // Only a payment counts: a due date that has passed without one still reads as pending.
          cell: ({ paid_at }) => (paid_at ? "Payé" : "En attente"),
        },
      ]}
      rows={props.commitment.schedule}
      ends={[4, 3]}
      most={8}
      hidden="échéances masquées"
      fold="Réduire"
    />
  </section>
);
