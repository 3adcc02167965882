import { Match, Show, Switch } from "solid-js";
import { todayIso } from "../../../platform/accounting/records/days";
import type { ReconciliationGroup } from "../../../platform/accounting/records/reconciliation";
import { isOfTill } from "../../../platform/accounting/records/settling";
import type { Payer } from "../../../platform/accounting/records/takings";
import { useDatabase } from "../../data/context";
import { announce } from "../../foundation/window-events";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { useDialog } from "../../kit/dialog/stack";
import { formatAmount, parseTypedAmount } from "../../tables/amount";
import { amountCents } from "../records/amounts";
import { leftAfter } from "./counterpart-lines";
import type { Movement } from "./counterparts";
import { InflowOrigins } from "./inflow-origins";
import {
  booksSql,
  lastInvoicesSql,
  type PayablePiece,
  unfinishedPiecesSql,
  vatWithinSql,
} from "./reconciliation-sql";
import {
  kindOf,
  refundsIn,
  refundText,
  restOf,
  type SettlementKind,
  type SettlementLine,
} from "./settlement-lines";
import type { Suggestion } from "./suggestions/suggestion";
import { discountOn, saysAdvance, saysMileage, vouchersOn, wayOn } from "./unexplained";

/** What follows from the lines; before there are any, what to do where no choice is right. */
export function MovementRemarks(props: {
  readonly movement: Movement;
  readonly lines: readonly SettlementLine[];
  readonly kinds: readonly SettlementKind[];
  readonly pieces: readonly PayablePiece[] | undefined;
  readonly group: ReconciliationGroup | undefined;
  /** Nothing that is known explains the movement. */
  readonly isUnexplained: boolean;
  readonly payer: Payer | undefined;
  readonly closings: readonly Suggestion[] | "above" | undefined;
  readonly onTake: (suggestion: Suggestion) => void;
}) {
  const database = useDatabase();
  const dialog = useDialog();
  const { movement } = props;
  const unfinished = database.rows(unfinishedPiecesSql(movement));
  const books = database.rows(booksSql(movement.operation_date ?? todayIso()));
  const told = () => props.lines.filter(({ choice }) => choice);
  const refunds = () => refundsIn(props.kinds, props.lines);
  /** Wages and taxes that came back are still due, and nobody writes a credit note for them. */
  const isOwed = () =>
    refunds().every(({ choice }) =>
      props.pieces?.some(
        ({ id, nature }) => id === choice && ["BULLETIN_PAIE", "AVIS_FISCAL"].includes(nature),
      ),
    );
  const isLoan = () =>
    movement.amount < 0 && told().length === 1 && told()[0]?.choice === "emprunt_versement";
  const isGivenUp = () =>
    props.pieces?.some(
      ({ id, is_given_up }) => is_given_up && told().some(({ choice }) => choice === id),
    );
  const isOpen = () =>
    told().length > 0 && restOf(props.kinds, props.lines, Math.abs(movement.amount)) > 0;
  /** An invoice that this movement alone pays, and not all of it. */
  const short = () => {
    const [line, ...others] = told();
    const piece = props.pieces?.find(({ id }) => id === line?.choice);
    if (!line || !piece || others.length > 0 || props.group || isOpen()) return undefined;
    const isPayment = piece.sign * movement.amount > 0 && !piece.is_foreign;
    const left = (amountCents(piece.open) - amountCents(parseTypedAmount(line.amount) ?? 0)) / 100;
    return isPayment && piece.nature.startsWith("FACTURE") && left > 0
      ? { piece, left }
      : undefined;
  };
  const place = () =>
    told().some(({ kind }) => kind === "PIECE")
      ? "au compte du tiers"
      : "sur le compte d'attente 471";
  const isBlank = () => told().length === 0 && !props.group;
  /** Its other side stands in a statement that isn't there yet. */
  const isHalfTransfer = () =>
    isBlank() &&
    props.lines.some(({ kind }) => kind === "TXN_TO_TXN") &&
    kindOf(props.kinds, { kind: "TXN_TO_TXN" })?.choices?.length === 0;
  const hint = () => (isBlank() && props.isUnexplained ? wayOn(movement) : undefined);
  const asksOrigin = () =>
    isBlank() && movement.amount > 0 && (props.isUnexplained || saysAdvance(movement.label));
  const lastInvoices = database.rows(() =>
    asksOrigin() ? lastInvoicesSql(movement.operation_date ?? todayIso()) : undefined,
  );
  const vat = database.rows(() => {
    const part = short();
    return part && vatWithinSql(part);
  });
  const writeDiscount = ({ piece, left }: NonNullable<ReturnType<typeof short>>) => {
    dialog.close();
    announce("tolvo-write-entry", discountOn(piece, left, vat.value() ?? [], movement));
  };
  const sellsVouchers = () => books.value()?.[0]?.sells_vouchers === true;
  const writeVouchers = ({ piece }: NonNullable<ReturnType<typeof short>>) => {
    dialog.close();
    announce("tolvo-write-entry", vouchersOn(piece, movement));
  };
  const openMileage = () => {
    dialog.close();
    announce("tolvo-open-view", { name: "ik" });
  };
  return (
    <>
      <Switch>
        <Match when={told().length === 0 && unfinished.value()?.[0]}>
          {(piece) => (
            <small>
              « {piece().name} » a ce montant. Complétez cette pièce pour la rapprocher.
            </small>
          )}
        </Match>
        <Match when={isHalfTransfer()}>
          <small>
            Aucun relevé n'a l'autre côté de ce virement. Ajoutez celui de l'autre compte.
          </small>
        </Match>
        <Match when={hint()}>{(text) => <small>{text()}</small>}</Match>
        <Match when={asksOrigin()}>
          <InflowOrigins
            movement={movement}
            payer={props.payer}
            closings={props.closings}
            vatRate={books.value()?.[0]?.vat_rate}
            lastInvoices={lastInvoices.value()?.[0]}
            onTake={props.onTake}
          />
        </Match>
      </Switch>
      <Show when={short()}>
        {(part) => (
          <div class="settlement-suggestion">
            <span>
              Il restera {formatAmount(part().left)} à {movement.amount > 0 ? "encaisser" : "payer"}
            </span>
            <Show
              when={isOfTill(part().piece.party)}
              fallback={
                <>
                  <small>
                    {movement.amount > 0 && "Gardés par une plateforme ? Ajoutez « Frais ». "}
                    Un escompte ? Passez d'abord son écriture.
                  </small>
                  <TolvoButton
                    size="small"
                    disabled={!vat.value()}
                    onClick={() => writeDiscount(part())}
                  >
                    Passer l'escompte
                  </TolvoButton>
                </>
              }
            >
              <small>
                Des frais gardés ? Ajoutez « Frais ».
                {sellsVouchers() && " Des bons cadeaux utilisés ? Passez leur écriture."}
              </small>
              <Show when={sellsVouchers()}>
                <TolvoButton size="small" onClick={() => writeVouchers(part())}>
                  Saisir les bons cadeaux
                </TolvoButton>
              </Show>
            </Show>
          </div>
        )}
      </Show>
      <Show when={movement.amount < 0 && saysMileage(movement.label)}>
        <div class="settlement-suggestion">
          <span>Des frais kilométriques ?</span>
          <small>Déclarez aussi les kilomètres : ils en font une charge.</small>
          <TolvoButton size="small" onClick={openMileage}>
            Déclarer les kilomètres
          </TolvoButton>
        </div>
      </Show>
      <Show when={isLoan() && books.value()?.[0]?.has_loan_table === false}>
        <small>
          Sans le tableau de ce prêt, tout réduit le capital dû. Ajoutez le tableau aux pièces, ou
          ici une ligne « Intérêts » pour leur part.
        </small>
      </Show>
      <Show when={refunds().length > 0}>
        <small>
          {refundText(leftAfter(refunds(), props.pieces ?? [], props.group), movement.amount)}{" "}
          <Show when={!isOwed()}>
            {movement.amount > 0
              ? "Si l’achat est annulé, ajoutez l’avoir du fournisseur."
              : "Si la vente est annulée, contrepassez ensuite sa facture ; pour une partie, rapprochez plutôt son avoir."}
          </Show>
        </small>
      </Show>
      <Show when={isGivenUp()}>
        <small>
          Une écriture l'avait soldée sans paiement, comme une perte ou un escompte. Annulez-la,
          puis refaites-la pour ce qui reste impayé : la TVA de ce paiement est due.
        </small>
      </Show>
      <Show when={isOpen()}>
        <small>L'écart restera ouvert {place()}.</small>
      </Show>
    </>
  );
}
