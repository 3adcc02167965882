/*
 * Shows one payment of a piece as a card: its status, the bank movement behind it, each share with
 * a link to where it belongs, and the total. It holds no state and derives all of it from the
 * props. Rows and total use the same signed amounts, so they agree, while the line on currency
 * conversion is worked out separately from the foreign amounts of the shares.
 */
import { For, type JSX, Show } from "solid-js";
import { toEuros, total } from "../../../platform/accounting/records/money";
import type { DocumentRecord } from "../../../platform/accounting/records/pieces";
import type {
  ReconciliationGroup,
  ReconciliationItem,
} from "../../../platform/accounting/records/reconciliation";
import { formatDate } from "../../forms/document-values";
import { joined } from "../../foundation/values";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { TolvoTag } from "../../kit/tag/tag";
import { formatAmount } from "../../tables/amount";
import { PieceLink } from "../piece-link";
import {
  amountCents,
  formatCurrencyAmount,
  formatFxRate,
  normalizeCurrency,
  truncateIban,
} from "../records/amounts";
import {
  itemText,
  reconciliationModePresentation,
  settlementStatus,
  settlesPiece,
} from "../records/presentation";
import { ClearingEntry } from "./clearing-entry";
import "./reconciliation-card.css";

interface ReconciliationCardProps {
  readonly group: ReconciliationGroup;
  /**
   * The piece the card is shown for. Links that would lead back to it are left out.
   */
  readonly document: DocumentRecord;
  /** What all its payments cover of the piece, and what they should. */
  readonly reconciled: number;
  readonly expected: number;
  /** Ways to change it. */
  readonly children?: JSX.Element;
}

/** How one movement settles a piece, and what else it paid. */
export function ReconciliationCard(props: ReconciliationCardProps) {
  const mode = () => reconciliationModePresentation(props.group);
  // The props themselves are handed over as the third argument, since they carry reconciled and
  // expected. Renaming either one changes what the status gets.
  const status = () => settlementStatus(props.group, props.document.id, props);
  const movement = () => props.group.transaction;
  const bank = () => {
    const account = props.group.bank_account;
    // Compared with undefined further down, not tested for truth, so a movement of 0 is still
    // written out, as an "Entrée". The direction is put in words and the amount loses its sign:
    // -50 reads as "Sortie" with 50.
    const amount = movement()?.amount;
    return joined(
      amount !== undefined &&
        `${amount < 0 ? "Sortie" : "Entrée"} ${formatAmount(Math.abs(amount))}`,
      account?.bank_name,
      account?.iban && truncateIban(account.iban),
    );
  };
  const said = () => {
    const { date, label, reference } = movement() ?? {};
    return joined(date && formatDate(date), label, reference && `Réf. ${reference}`);
  };
  const items = () => props.group.items;
  // The total is taken over the signed shares and shown only if there are several; with one share
  // it would repeat the row.
  const settled = () => toEuros(total(items().map(paidBy)));
  return (
    <article class="reconciliation-card">
      <header>
        <TolvoTag variant={status().tone}>{status().label}</TolvoTag>
        <TolvoTag variant={mode().tone}>{joined(mode().label, mode().detail)}</TolvoTag>
      </header>
      <small>{bank()}</small>
      <Show when={said()}>
        <p>{said()}</p>
      </Show>
      <Show when={conversion(props.group, props.document)}>
        {(text) => <small>Conversion {text()}</small>}
      </Show>
      <ul>
        <For each={items()}>
          {(item) => (
            <li>
              <span>{itemText(item, props.group)}</span>
              <span>{formatAmount(paidBy(item))}</span>
              <ItemLink item={item} group={props.group} docId={props.document.id} />
            </li>
          )}
        </For>
        <Show when={items().length > 1}>
          <li class="reconciliation-card-total">
            <span>Total</span>
            <span>{formatAmount(settled())}</span>
          </li>
        </Show>
      </ul>
      <Show when={props.group.clearing_doc}>
        {(clearing) => <ClearingEntry document={clearing()} />}
      </Show>
      <Show when={!props.group.clearing_doc && props.group.adjustment_doc_id}>
        {(id) => (
          <small>
            <PieceLink docId={id()}>Ajustement</PieceLink>
          </small>
        )}
      </Show>
      {props.children}
    </article>
  );
}

/**
 * A share that is taken off lowers the total: an invoice of 100 with a credit note of 20 taken off
 * shows 100 and -20, in total 80.
 */
const paidBy = ({ amount, is_taken_off }: ReconciliationItem) => (is_taken_off ? -amount : amount);

/** Leads to the other piece that a share belongs to, else to the statement. */
function ItemLink(props: {
  readonly item: ReconciliationItem;
  readonly group: ReconciliationGroup;
  readonly docId: string;
}) {
  const target = () => {
    const { doc_id, doc_label } = props.item;
    // Another piece takes precedence over the statement, and a missing label gets a general one.
    if (doc_id && doc_id !== props.docId) return { id: doc_id, label: doc_label || "Pièce liée" };
    const { statement_id: id, statement_label } = props.group.transaction ?? {};
    // No link without a statement, nor when the card is shown on the statement itself.
    return id && id !== props.docId
      ? { id, label: statement_label || "Relevé bancaire" }
      : undefined;
  };
  return (
    <Show when={target()}>
      {(piece) => (
        <PieceLink docId={piece().id}>
          <OutlineIcon name="corner-down-right" />
          {piece().label}
        </PieceLink>
      )}
    </Show>
  );
}

/** "1 000,00 USD = 920,00 EUR · taux 0,92"; nothing for what was paid in euros. */
function conversion(group: ReconciliationGroup, document: DocumentRecord): string | undefined {
  // Only shares that settle this piece count, and only with a foreign amount other than 0. A
  // currency that is missing or not recognised is taken for euros and so drops out.
  const foreign = group.items.filter(
    (item) =>
      settlesPiece(item, document.id) &&
      item.original_amount &&
      (normalizeCurrency(item.original_currency) ?? "EUR") !== "EUR",
  );
  // The first share gives the currency and, if it has one, the rate for the whole sum. This relies
  // on all the foreign shares of a group being in one currency.
  const [first] = foreign;
  if (!first) return undefined;
  // Signs are dropped and a missing amount counts as 0.
  const sum = (amounts: readonly (number | null)[]) =>
    amounts.reduce<number>((all, amount) => all + Math.abs(amount ?? 0), 0);
  // Can't be 0, as shares without a foreign amount were filtered out, so the division below is
  // defined.
  const source = sum(foreign.map(({ original_amount }) => original_amount));
  // The rate stored with the share comes first, then the one of the piece. Without either it
  // follows from the sums: 920 euros for 1000 in foreign money give 0.92.
  const rate =
    first.exchange_rate ??
    document.settlement_rate ??
    sum(foreign.map(({ amount }) => amount)) / source;
  // What was paid: the piece may stand in the books at another rate.
  const [from, to] = [
    formatCurrencyAmount(source, first.original_currency),
    formatCurrencyAmount(amountCents(source * rate) / 100, "EUR"),
  ];
  const told = formatFxRate(rate);
  // If one of the three can't be formatted, the text is left out as a whole instead of showing a
  // gap.
  return from && to && told && `${from} = ${to} · taux ${told}`;
}
