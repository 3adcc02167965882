/*
 * Shows what is left of a piece that a movement pays only in part, with the likeliest explanation
 * of that rest. For vouchers and discounts it closes the dialog and announces a prepared entry as
 * a window event; an insurer's part goes back to the caller through a callback. Nothing is saved
 * here.
 */
import { Match, Show, Switch } from "solid-js";
import { type Movement, pieceName } from "../../../platform/accounting/proposals/known";
import { mayBeDiscount } from "../../../platform/accounting/records/given-up";
import { isOfTill } from "../../../platform/accounting/records/settling";
import { useDatabase } from "../../data/context";
import { announce } from "../../foundation/window-events";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { useDialog } from "../../kit/dialog/stack";
import { formatAmount } from "../../tables/amount";
import { vatWithinSql } from "./reconciliation-sql";
import {
  discountOn,
  mayBeInsured,
  type NamedPiece,
  type PartPaid,
  tillRest,
  vouchersOn,
} from "./unexplained";

/** What may be the rest of an invoice that isn't paid as a whole: a fee, a discount, an insurer's part, or vouchers at a till. */
export function ShortPayment(props: {
  readonly part: PartPaid;
  readonly movement: Movement;
  readonly sellsVouchers: boolean;
  /**
   * Gets what the movement leaves open, not what it paid: 1000 where 200 of 1200 moved.
   */
  readonly onInsured: (rest: number) => void;
}) {
  const dialog = useDialog();
  /** Fees would count once more beside their bill. */
  const whatKeptIt = () =>
    props.part.ownBill
      ? `Gardés pour «\u00a0${pieceName(props.part.ownBill)}\u00a0», ou pour une facture payée pour vous\u00a0? Ajoutez-la par «\u00a0Pièce\u00a0». `
      : "Gardés par le client ou une plateforme\u00a0? Ajoutez «\u00a0Frais\u00a0». Une retenue de garantie reste à encaisser. ";
  const writeVouchers = () => {
    dialog.close();
    announce("tolvo-write-entry", vouchersOn(props.part.piece, props.movement));
  };
  // The first case that fits wins, so the order matters: a till's rest of 24 on 1200 would
  // otherwise pass for a discount. The discount is measured against open plus paid, the whole
  // piece, not just what was still open. Money going out that fits no case shows only the sentence
  // about the rest.
  return (
    <div class="settlement-suggestion">
      <span>
        Il restera {formatAmount(props.part.left)}&nbsp;€ à{" "}
        {props.movement.amount > 0 ? "encaisser" : "payer"}
      </span>
      <Switch>
        <Match when={isOfTill(props.part.piece.party)}>
          <small>
            {tillRest(props.part, props.movement)}
            {props.sellsVouchers && " Des bons cadeaux utilisés\u00a0? Passez leur écriture."}
          </small>
          <Show when={props.sellsVouchers}>
            <TolvoButton size="small" onClick={writeVouchers}>
              Saisir les bons cadeaux
            </TolvoButton>
          </Show>
        </Match>
        <Match when={mayBeDiscount(props.part.left, props.part.piece.open + props.part.piece.paid)}>
          <small>
            {props.movement.amount > 0 && whatKeptIt()}
            Un escompte&nbsp;? Passez d'abord son écriture.
          </small>
          <DiscountButton
            {...props.part}
            day={props.movement.operation_date}
            onLeave={() => dialog.close()}
          />
        </Match>
        <Match when={mayBeInsured(props.part)}>
          <small>L'assurance l'a payé au réparateur&nbsp;?</small>
          <TolvoButton size="small" onClick={() => props.onInsured(props.part.left)}>
            Payé par l'assurance
          </TolvoButton>
        </Match>
        <Match when={props.movement.amount > 0}>
          <small>{whatKeptIt()}</small>
        </Match>
      </Switch>
    </div>
  );
}

/** Leads to the entry of a discount: without what it ends, the payment is that of the whole invoice. */
export function DiscountButton(props: {
  readonly piece: NamedPiece;
  readonly left: number;
  /** Of the payment. */
  readonly day: string | null | undefined;
  /**
   * Runs once the entry is built and before it is announced.
   */
  readonly onLeave: () => void;
}) {
  // The query is passed as a function, so it can follow the props; its value stays undefined until
  // the rows arrive.
  const vat = useDatabase().rows(() => vatWithinSql(props));
  const write = () => {
    // Built before leaving, while the props and the VAT rows are still those of the open dialog.
    const entry = discountOn(props.piece, props.left, vat.value() ?? [], props.day);
    props.onLeave();
    announce("tolvo-write-entry", entry);
  };
  // Waits for the VAT rows, since the entry is made from them. An empty answer enables the button
  // too, because an empty array is truthy.
  return (
    <TolvoButton size="small" disabled={!vat.value()} onClick={write}>
      Passer l'escompte
    </TolvoButton>
  );
}
