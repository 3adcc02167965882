/*
 * Puts together the notes below the lines with which a movement is reconciled. Everything is
 * derived from the lines as they stand, so the notes change with each edit, while the queries
 * supply what the lines can't tell. The Switch shows one note at most, and only while no line has
 * a choice. The remarks after it are independent of each other and speak of what the chosen lines
 * lead to. Nothing is written to the books from the lines here: taking a suggestion or an
 * insurer's rest goes out through the callbacks, and a movement can be put aside or the mileage
 * view opened.
 */
import { Match, Show, Switch } from "solid-js";
import type {
  Movement,
  NetClosing,
  PayablePiece,
} from "../../../platform/accounting/proposals/known";
import {
  unfinishedFor,
  unfinishedPiecesSql,
} from "../../../platform/accounting/proposals/unfinished-pieces";
import { isNamedBy, saysAdvance } from "../../../platform/accounting/records/bank-texts";
import { todayIso } from "../../../platform/accounting/records/days";
import type { ReconciliationGroup } from "../../../platform/accounting/records/reconciliation";
import { isOfTill } from "../../../platform/accounting/records/settling";
import type { Payer } from "../../../platform/accounting/records/takings";
import { useDatabase } from "../../data/context";
import { announce } from "../../foundation/window-events";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { useDialog } from "../../kit/dialog/stack";
import { createPutAside, PUT_ASIDE } from "../put-aside";
import { formatFxRate } from "../records/amounts";
import { leftAfter } from "./counterpart-lines";
import { InflowOrigins } from "./inflow-origins";
import { booksSql, lastInvoicesSql, unfinishedClosingsSql } from "./reconciliation-sql";
import {
  kindOf,
  refundsIn,
  refundText,
  restOf,
  type SettlementKind,
  type SettlementLine,
} from "./settlement-lines";
import { ShortPayment } from "./short-payment";
import type { Suggestion } from "./suggestion";
import { missingPiece, partPaid, saysMileage, wayOn } from "./unexplained";

/** What follows from the lines; before there are any, what to do where no choice is right. */
export function MovementRemarks(props: {
  readonly movement: Movement;
  readonly lines: readonly SettlementLine[];
  readonly kinds: readonly SettlementKind[];
  readonly pieces: readonly PayablePiece[] | undefined;
  /**
   * Once it is set, the movement no longer counts as blank, so neither a hint nor the question of
   * its origin comes up.
   */
  readonly group: ReconciliationGroup | undefined;
  /** Nothing that is known explains the movement. */
  readonly isUnexplained: boolean;
  /** Somebody left it until its piece comes. */
  readonly isWaiting: boolean;
  /** That it was counted in the former books is proposed already. */
  readonly isFormerAbove: boolean | undefined;
  readonly payer: Payer | undefined;
  readonly netClosing: NetClosing | undefined;
  /**
   * An empty list and undefined differ here: only the empty list lets an unfinished closing
   * without the payer's name be shown.
   */
  readonly closings: readonly Suggestion[] | "above" | undefined;
  readonly paidBefore: readonly Suggestion[];
  readonly onTake: (suggestion: Suggestion) => void;
  /** An insurer paid this rest of the piece. */
  readonly onInsured: (rest: number) => void;
}) {
  const database = useDatabase();
  const dialog = useDialog();
  // Read once, outside of any tracking, so an instance keeps the movement it was created with.
  // Another movement needs a new instance.
  const { movement } = props;
  const putAside = createPutAside(movement);
  const unfinished = database.rows(unfinishedPiecesSql(movement));
  const books = database.rows(booksSql(movement.operation_date ?? todayIso()));
  const unfinishedPiece = () => unfinishedFor(movement, unfinished.value() ?? []);
  // A line that was added but has no choice yet, also with an empty string, tells nothing and
  // leaves the notes for the blank state in place.
  const told = () => props.lines.filter(({ choice }) => choice);
  const refunds = () => refundsIn(props.kinds, props.lines);
  /** Wages and taxes that came back are still due, and nobody writes a credit note for them. */
  const isOwed = () =>
    refunds().every(({ choice }) =>
      props.pieces?.some(
        ({ id, nature }) => id === choice && ["BULLETIN_PAIE", "AVIS_FISCAL"].includes(nature),
      ),
    );
  // Only an outflow whose single told line is the loan instalment. A second told line, such as one
  // for the interest, ends the remark.
  const isLoan = () =>
    movement.amount < 0 && told().length === 1 && told()[0]?.choice === "emprunt_versement";
  const isGivenUp = () =>
    props.pieces?.some(
      ({ id, is_given_up }) => is_given_up && told().some(({ choice }) => choice === id),
    );
  // Lines are measured against the amount without its sign, so an outflow of -100 has to be
  // covered by 100. With nothing told there is no gap to speak of, though the whole amount is
  // open.
  const isOpen = () =>
    told().length > 0 && restOf(props.kinds, props.lines, Math.abs(movement.amount)) > 0;
  // Asked only when nothing is stored and the lines use up the movement, because then a rest lies
  // with the piece and not with the movement. This note and the one on an open gap therefore
  // exclude each other.
  const short = () =>
    props.group || isOpen() ? undefined : partPaid(told(), props.pieces ?? [], movement);
  // One line on a piece is enough for the third party's account, even if other lines beside it are
  // of another kind.
  const place = () =>
    told().some(({ kind }) => kind === "PIECE")
      ? "au compte du tiers"
      : "sur le compte d'attente 471";
  // Interest for late payment is only suggested for money that came in and was told to a
  // customer's invoice outside the till.
  const mayBearInterest = () =>
    movement.amount > 0 &&
    props.pieces?.some(
      ({ id, nature, party }) =>
        nature === "FACTURE_CLIENT" &&
        !isOfTill(party) &&
        told().some(({ choice }) => choice === id),
    );
  const isBlank = () => told().length === 0 && !props.group;
  /** Its other side stands in a statement that isn't there yet. */
  const isHalfTransfer = () =>
    isBlank() &&
    props.lines.some(({ kind }) => kind === "TXN_TO_TXN") &&
    kindOf(props.kinds, { kind: "TXN_TO_TXN" })?.choices?.length === 0;
  // Where this gives no text, the Switch goes on to the question of where the money came from.
  const hint = () =>
    isBlank() && props.isUnexplained ? wayOn(movement, props.netClosing) : undefined;
  // A label that speaks of an advance raises the question even when something known explains the
  // movement. The two queries below depend on this too.
  const asksOrigin = () =>
    isBlank() && movement.amount > 0 && (props.isUnexplained || saysAdvance(movement.label));
  // Given as a function because the answer changes with the lines: undefined stands for no query
  // as long as the origin isn't asked. A movement without a date is treated as one of today.
  const lastInvoices = database.rows(() =>
    asksOrigin()
      ? lastInvoicesSql({ ...movement, day: movement.operation_date ?? todayIso() })
      : undefined,
  );
  const unfinishedClosings = database.rows(() =>
    asksOrigin() ? unfinishedClosingsSql(movement.operation_date ?? todayIso()) : undefined,
  );
  /** The one that bears the payer's name, else any where no other is there. */
  const unfinishedClosing = () => {
    const found = unfinishedClosings.value() ?? [];
    const named = found.find(({ says }) => isNamedBy(movement.label, says));
    // The first one found stands in only for an empty list. For "above" the length is 5, and for
    // undefined there is none, so in both cases just a closing that bears the payer's name is
    // shown.
    return (named ?? (props.closings?.length === 0 ? found[0] : undefined))?.name;
  };
  // Gives undefined when the kind or the category isn't offered, so the lookup also serves as a
  // test of whether these books have the category at all.
  const categoryOf = (name: string) =>
    kindOf(props.kinds, { kind: "DIRECT" })?.choices?.find(({ value }) => value === name);
  // While the books are still being read this is undefined, so the choice appears only once they
  // are known to be new.
  const soldBefore = () =>
    books.value()?.[0]?.are_new && !props.isFormerAbove ? categoryOf("avant_reprise") : undefined;
  /** Nobody else has capital paid in. */
  const hasPartners = () => categoryOf("apport_associe") !== undefined;
  /** Several, of customers whom the bank doesn't name. */
  const mayBeOrders = () =>
    (props.pieces ?? []).filter(
      ({ nature, party, open, sign }) =>
        nature === "FACTURE_CLIENT" && sign > 0 && open > 0 && !isOfTill(party),
    ).length > 1;
  const openMileage = () => {
    dialog.close();
    announce("tolvo-open-view", { name: "ik" });
  };
  // The order of the matches is their priority. The unfinished piece comes first and looks only at
  // the lines, so it can show beside a stored group, whereas the other three need a blank
  // movement. The origins come last, as the fallback for money received without a hint.
  return (
    <>
      <Switch>
        <Match when={told().length === 0 && unfinishedPiece()}>
          {(piece) => (
            <small>
              «&nbsp;{piece().name}&nbsp;»{" "}
              {piece().rate === null
                ? "a ce montant."
                : `est en ${piece().currency}\u00a0: réglée par ce mouvement, son taux de comptabilisation est ${formatFxRate(piece().rate)}.`}{" "}
              Complétez cette pièce pour la rapprocher.
            </small>
          )}
        </Match>
        <Match when={isHalfTransfer()}>
          <small>
            Aucun relevé n'a l'autre côté de ce virement. Ajoutez celui de l'autre compte.
          </small>
        </Match>
        <Match when={hint()}>
          {(text) => (
            <>
              <small>{text()}</small>
              <Show when={text() === missingPiece && !props.isWaiting}>
                <div class="settlement-suggestion">
                  <span>Un acompte, ou un achat facturé plus tard</span>
                  <small>
                    En attente, ce paiement sera à rapprocher de sa facture dès qu'elle sera là.
                  </small>
                  <TolvoButton size="small" onClick={() => void putAside(dialog.close)}>
                    {PUT_ASIDE}
                  </TolvoButton>
                </div>
              </Show>
            </>
          )}
        </Match>
        <Match when={asksOrigin()}>
          <InflowOrigins
            movement={movement}
            payer={props.payer}
            closings={props.closings}
            paidBefore={props.paidBefore}
            hasInvoices={mayBeOrders()}
            unfinishedClosing={unfinishedClosing()}
            vatRate={books.value()?.[0]?.vat_rate}
            lastInvoices={lastInvoices.value()?.[0]}
            hasPartners={hasPartners()}
            soldBefore={soldBefore()}
            onTake={props.onTake}
          />
        </Match>
      </Switch>
      <Show when={short()}>
        {(part) => (
          <ShortPayment
            part={part()}
            movement={movement}
            sellsVouchers={books.value()?.[0]?.sells_vouchers === true}
            onInsured={props.onInsured}
          />
        )}
      </Show>
      <Show when={movement.amount < 0 && saysMileage(movement.label)}>
        <div class="settlement-suggestion">
          <span>Des frais kilométriques&nbsp;?</span>
          <small>
            Déclarez aussi les kilomètres&nbsp;: ce sont eux qui comptent comme dépense.
          </small>
          <TolvoButton size="small" onClick={openMileage}>
            Déclarer les kilomètres
          </TolvoButton>
        </div>
      </Show>
      <Show when={isLoan() && books.value()?.[0]?.has_loan_table === false}>
        <small>
          Sans le tableau de ce prêt, tout réduit le capital dû. Ajoutez le tableau aux pièces, ou
          ici, par «&nbsp;Sans pièce&nbsp;», une ligne «&nbsp;Intérêts&nbsp;» pour leur part.
        </small>
      </Show>
      <Show when={refunds().length > 0}>
        <small>
          {refundText(leftAfter(refunds(), props.pieces ?? [], props.group), movement.amount)}{" "}
          <Show when={!isOwed()}>
            {movement.amount > 0
              ? "Si l’achat est annulé, ajoutez l’avoir du fournisseur."
              : "Si la vente est annulée, contrepassez ensuite sa facture\u00a0; pour une partie, rapprochez plutôt son avoir."}
          </Show>
        </small>
      </Show>
      <Show when={isGivenUp()}>
        <small>
          Une écriture l'avait soldée sans paiement, comme une perte ou un escompte. Annulez-la,
          puis refaites-la pour ce qui reste impayé&nbsp;: la TVA de ce paiement est due.
        </small>
      </Show>
      <Show when={isOpen()}>
        <small>
          L'écart restera ouvert {place()}.
          {mayBearInterest() &&
            " Des intérêts de retard\u00a0? Ajoutez-les par «\u00a0Sans pièce\u00a0», «\u00a0Intérêts\u00a0»."}
        </small>
      </Show>
    </>
  );
}
