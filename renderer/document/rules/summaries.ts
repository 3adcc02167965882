/*
 * Builds the short lines that a closed row of a piece shows. leafSummary takes the open questions
 * of the leaf if there are some, else calls the leaf's entry in the summaries table. Those entries
 * may return empty values for what they can't tell, and leafSummary sifts them at the end.
 * Statements are told by the progress of their movements, other pieces by their entries and
 * payments.
 */
import type { Blocking } from "../../../platform/accounting/records/blockings";
import type { Day } from "../../../platform/accounting/records/days";
import type { DocumentDetail } from "../../../platform/accounting/records/document-detail";
import type { JournalEntry } from "../../../platform/accounting/records/entries";
import { roleLabels } from "../../../platform/accounting/records/labels";
import { isStatement } from "../../../platform/accounting/records/pieces";
import { frenchDays } from "../../../platform/accounting/records/texts";
import { numberOrNull } from "../../forms/document-values";
import { formatDuration } from "../../forms/entities/depreciation-rows";
import { blockingPrimaryDetail } from "../../forms/schema/blocking-errors";
import { blockingDisplayTitle } from "../../forms/schema/blocking-text";
import { annotationValueLabel } from "../../forms/schema/labels";
import { counted } from "../../foundation/plural";
import { listOf, recordOf, textOf } from "../../foundation/values";
import { formatCurrencyAmount, formatFxRate, truncateIban } from "../../ledger/records/amounts";
import { settlesPiece } from "../../ledger/records/presentation";
import {
  statementAccountingProgress,
  statementApprovedReversalHeaderIds,
  statementReconciliationProgress,
} from "../../ledger/records/statement";
import { formatAmount } from "../../tables/amount";
import { blockingsOfLeaf } from "./blockings";
import type { LeafId } from "./navigation";
import { awaitsPayment } from "./open-questions";
import { documentReconciliation } from "./piece-navigation";

/**
 * Empty values stand for "nothing to say", so an entry can write a condition and its text with &&
 * and leave the rest to leafSummary.
 */
type Line = string | null | undefined | false;

const days = frenchDays({ day: "numeric", month: "short" });
/**
 * With a time and no zone the text is read as local midnight. A bare date would be read as
 * midnight UTC, which is still the day before in zones west of it. Null and empty text pass
 * through.
 */
const shortDay = (day: string | null) => day && days(new Date(`${day.slice(0, 10)}T00:00`));

const sum = (amounts: readonly (number | null)[]) =>
  amounts.reduce<number>((total, amount) => total + (amount ?? 0), 0);
/** The currency of a piece that isn't in euros. */
const abroad = ({ original_currency: code }: DocumentDetail["document"]) =>
  code === "EUR" ? null : code;

/** Without the traces of binary fractions. */
const cents = (value: number) => Math.round(value * 100) / 100;
/**
 * Zero and negative sums give false, so their line disappears instead of showing an empty amount.
 */
const amountOver0 = (amount: number, unit = "") =>
  amount > 0 && [formatAmount(amount), unit].filter(Boolean).join(" ");

/** What a closed row says: its open questions, else what stands in it, in three lines at most. */
export function leafSummary(
  detail: DocumentDetail,
  blockings: readonly Blocking[],
  leaf: LeafId,
  today: Day,
): readonly string[] {
  const open = blockingsOfLeaf(blockings, leaf);
  const lines =
    open.length > 0
      ? open.map((one) => blockingPrimaryDetail(one) ?? blockingDisplayTitle(one))
      : summaries[leaf](detail, today);
  // Sifted before it is cut: a missing line gives its place to the next one, so the order within
  // an entry is its order of importance.
  return lines.filter((line) => typeof line === "string" && line !== "").slice(0, 3) as string[];
}

/**
 * Keyed by LeafId, so a new leaf without an entry here doesn't compile.
 */
const summaries: Readonly<Record<LeafId, (detail: DocumentDetail, today: Day) => readonly Line[]>> =
  {
    "annotation-document": ({ document, source_file }) => {
      const data = recordOf(source_file?.extract_json);
      const { ttc, detail_ht } = recordOf(data.montants);
      const net = sum(listOf(detail_ht).map((line) => numberOrNull(recordOf(line).montant_ht)));
      const category = data.expense_category ?? data.accounting_category;
      // The total with tax wins whenever it was read. Otherwise the net lines are added up, and a
      // sum of 0 counts as not read and falls back to the amount of the document.
      return [
        shortDay(document.doc_date),
        numberOrNull(ttc) !== null
          ? `${[formatAmount(ttc), abroad(document)].filter(Boolean).join(" ")} TTC`
          : net
            ? `${formatAmount(net)} HT`
            : document.amount !== null && formatAmount(document.amount),
        category ? annotationValueLabel(category) : null,
        document.stage === "pending" && "Pas encore lue par l'agent",
      ];
    },
    "annotation-operations": ({ bank_transactions, source_file }) => {
      // Movements without a date are dropped before sorting, so the first and last items are the
      // bounds of the period.
      const dates = bank_transactions.flatMap(({ operation_date }) => operation_date ?? []).sort();
      // A statement that was put aside has no movements in the books, but what was read of it.
      const read = listOf(recordOf(source_file?.extract_json).operations).filter(
        (line) => recordOf(line).type !== "SOLDE",
      );
      const count = bank_transactions.length || read.length;
      // The set merges equal ends: movements of a single day show one date without an arrow.
      // Without dates the text is empty and is sifted out.
      return [
        count > 0 && counted(count, "opération"),
        [...new Set([dates[0] ?? "", dates.at(-1) ?? ""].map(shortDay))].join(" → "),
      ];
    },
    "annotation-banque": ({ source_file, bank_account }) => {
      const data = recordOf(source_file?.extract_json);
      const iban = bank_account?.iban || textOf(data.iban).trim();
      // The name on the paper comes before that of the bank account, while for the IBAN the
      // account comes first.
      return [textOf(data.banque).trim() || bank_account?.bank_name, iban && truncateIban(iban)];
    },
    "annotation-tiers": ({ document, third_party: party }) => [
      party?.name,
      party && (document.nature === "BULLETIN_PAIE" ? "Salarié" : roleLabels[party.role]),
      party?.registration_number ?? party?.vat_number,
    ],
    "annotation-engagements": ({ commitments }) => [
      commitments.length > 0 && counted(commitments.length, "engagement"),
      amountOver0(sum(commitments.map(({ total_amount }) => total_amount))),
    ],
    "qualification-deductibilite": ({ document }) => {
      const known = document.metadata.qualification;
      if (!known) return [];
      // The rate that was settled comes before the suggested one, and so does the rule. A rate
      // between 0 and 1 is taken as a fraction: 0.2 shows as 20, while 20 stays as it is.
      const rate = known.rate ?? known.suggested_rate;
      const rule = known.rule_label ?? known.suggested_rule_label;
      return [
        known.tva_deductible ? "TVA déductible" : "TVA non déductible",
        rate !== null &&
          `Taux ${String(rate > 0 && rate < 1 ? cents(rate * 100) : rate).replace(".", ",")}\u00a0%`,
        rule && `Règle ${rule}`,
      ];
    },
    "qualification-immobilisation": ({ document, fixed_assets: assets, sold_assets: sold }) => [
      sold.length > 0 && `Vente\u00a0: ${sold.map(({ label }) => label).join(", ")}`,
      assets.length > 0 && counted(assets.length, "actif"),
      amountOver0(
        sum(assets.map(({ acquisition_amount }) => acquisition_amount)),
        // VAT that doesn't come back is a part of the price.
        document.metadata.qualification?.tva_deductible === false ? "" : "HT",
      ),
      assets.length > 0 && formatDuration(Math.max(...assets.map((one) => one.useful_life_months))),
    ],
    "reconciliation-overview": (detail, today) =>
      isStatement(detail.document.nature) ? movementsMatched(detail) : paid(detail, today),
    "comptabilisation-entries": (detail) => {
      const { document, bank_transactions, journal_entries: entries, linked_ods } = detail;
      if (isStatement(document.nature)) {
        // Each count is measured against the step before it: with 10 movements, 8 posted and 5
        // approved, the lines say 8/10 and 5/8.
        const { total, posted, approved } = statementAccountingProgress(bank_transactions);
        return [
          total > 0 &&
            `${posted}/${counted(total, "opération")} comptabilisée${posted > 1 ? "s" : ""}`,
          posted > 0 && `${approved}/${posted} validée${approved > 1 ? "s" : ""}`,
        ];
      }
      // Only approved reversals make an entry drop out of the amount below.
      const reversed = statementApprovedReversalHeaderIds(linked_ods.children);
      const standing = entries.filter(({ header }) => !reversed.has(header.id));
      const gone = entries.length - standing.length;
      // Journals are taken from all entries, reversed ones included, whereas the amount adds up
      // just those that stand. With three entries and one reversed, the count says three, "dont"
      // one. Three journals or more aren't named.
      const journals = [...new Set(entries.map(({ header }) => header.journal_code))];
      return [
        entries.length > 0 &&
          (standing.length === 0
            ? counted(gone, "écriture contrepassée")
            : counted(entries.length, "écriture") +
              (gone > 0 ? `, dont ${counted(gone, "contrepassée")}` : "")),
        journals.length <= 2 && journals.join(", "),
        amountOver0(sum(standing.map(paperAmount))),
      ];
    },
    "ecritures-liees-list": ({
      linked_ods: { parents, children },
      source_attachments: sources,
    }) => [
      parents.length > 0 && counted(parents.length, "pièce parente"),
      children.length > 0 && counted(children.length, "pièce liée"),
      sources.length > 0 && counted(sources.length, "source liée"),
    ],
  };

/** What its paper asks for: neither deposits that it takes off count, nor VAT that a buyer owes and deducts at once. */
function paperAmount({ header, lines }: JournalEntry): number {
  // In other journals the total debit is taken as it is.
  if (!/^(AC|VE|PA)$/.test(header.journal_code)) return header.total_debit;
  // Only the lines of these third-party accounts count. With 1200 in total debit, 900 credited to
  // 401 and 300 to 4091, the paper asks for 900.
  const owed = lines.filter(({ account_code }) => /^(40[14]|411|421)/.test(account_code));
  // Rounding comes before the fallback: a trace such as 0.0000001 becomes 0 and so gives way to
  // the total debit, as does an entry without such lines. The sign is dropped, so purchases and
  // sales both give positive amounts.
  return (
    Math.abs(cents(sum(owed.map(({ debit, credit }) => debit - credit)))) || header.total_debit
  );
}

function movementsMatched({
  bank_transactions,
  reconciliation_groups: groups,
}: DocumentDetail): Line[] {
  const { totalTransactions, reconciledTransactions, reconciledAmount } =
    statementReconciliationProgress(bank_transactions, groups);
  // No movements means no lines at all, rather than a count of 0/0.
  if (totalTransactions === 0) return [];
  return [
    groups.length > 0 && counted(groups.length, "rapprochement"),
    `${reconciledTransactions}/${counted(totalTransactions, "opération rapprochée")}`,
    amountOver0(reconciledAmount),
  ];
}

/** What was paid of a piece in another currency, and by which rate. */
function paidAbroad(
  { document, reconciliation_groups }: DocumentDetail,
  reconciled: number,
): Line[] | undefined {
  // Payments of this piece from all groups, proposed ones too, except those in euros or without an
  // original amount.
  const foreign = reconciliation_groups
    .flatMap(({ items }) => items)
    .filter((item) => settlesPiece(item, document.id) && item.original_currency !== "EUR")
    .filter(({ original_amount }) => original_amount);
  const currency = foreign[0]?.original_currency ?? document.original_currency;
  // Signs are dropped, as a payment may be noted as negative. Without foreign payments the
  // original amount of the piece stands in.
  const amount =
    sum(foreign.map(({ original_amount }) => Math.abs(original_amount ?? 0))) ||
    Math.abs(document.original_amount ?? 0);
  // Undefined makes the caller fall back to its plain line in euros.
  if (!reconciled || !amount || !currency || currency === "EUR") return undefined;
  // From the most exact rate to the least: that of a payment, of the settlement, of the booking,
  // and last the one that the amounts imply. 88 euros matched for 100 dollars give 0.88.
  const rate =
    foreign.find(({ exchange_rate }) => exchange_rate)?.exchange_rate ??
    document.settlement_rate ??
    document.booking_rate ??
    reconciled / amount;
  // What was paid: the piece may stand in the books at another rate.
  const euros = foreign.length > 0 ? cents(amount * rate) : reconciled;
  return [
    `${formatCurrencyAmount(euros, "EUR")} / ${formatCurrencyAmount(amount, currency)}`,
    `taux ${formatFxRate(rate)}`,
  ];
}

/**
 * Gives the state of the groups, then the amounts, then the balance. For a payment abroad, the
 * amounts and the rate take two lines, so the balance comes fourth and leafSummary cuts it off.
 */
function paid(detail: DocumentDetail, today: Day): Line[] {
  const { document, reconciliation_groups: groups } = detail;
  if (groups.length === 0) {
    return [
      awaitsPayment(document, today)
        ? `Règlement attendu d’ici au ${shortDay(document.due_date)}`
        : "Aucun règlement",
    ];
  }
  // The delta is negative while something is left: 80 matched of 120 gives -40, shown as "Reste"
  // 40. Above zero, too much was paid.
  const { reconciled, expected, delta } = documentReconciliation(detail);
  const approved = groups.filter(({ decision }) => decision === "APPROVED").length;
  // Used only when the groups are all approved or all proposed; a mix gets the short form with
  // both counts.
  const states = approved === 0 ? "rapprochement proposé" : "rapprochement validé";
  const left = delta > 0 ? `Excédent ${formatAmount(delta)}` : `Reste ${formatAmount(-delta)}`;
  return [
    approved > 0 && approved < groups.length
      ? `${groups.length} rapprochements ${approved} val. ${groups.length - approved} prop.`
      : counted(groups.length, states),
    ...(paidAbroad(detail, reconciled) ?? [
      reconciled > 0 && [reconciled, expected].filter(Boolean).map(formatAmount).join(" / "),
    ]),
    reconciled > 0 &&
      (expected > 0 || document.stage === "reversed") &&
      (delta === 0 ? "Soldé" : left),
  ];
}
