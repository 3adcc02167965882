import { For, Show } from "solid-js";
import { saysRent } from "../../../platform/accounting/proposals/category-words";
import type { Movement } from "../../../platform/accounting/proposals/known";
import { isDoubtful, wholeLine } from "../../../platform/accounting/proposals/proposal";
import {
  isOfService,
  isOfTerminal,
  isRemittance,
  meansOf,
  saysAdvance,
} from "../../../platform/accounting/records/bank-texts";
import type { Payer } from "../../../platform/accounting/records/takings";
import { announce } from "../../foundation/window-events";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { useDialog } from "../../kit/dialog/stack";
import type { LastInvoices } from "./reconciliation-sql";
import { type Suggestion, suggestionOf } from "./suggestion";
import { invoiceFor } from "./unexplained";

/**
 * Asks where money comes from that nothing explains. What a till or a platform counts would count twice on an
 * invoice, so that this way never stands there alone.
 */
export function InflowOrigins(props: {
  readonly movement: Movement;
  readonly payer: Payer | undefined;
  /** Open closings that it may be a part of, one way for each till or platform; "above" where they are proposed. */
  readonly closings: readonly Suggestion[] | "above" | undefined;
  /** Invoices of this customer that were paid some weeks ago, and hardly once more. */
  readonly paidBefore: readonly Suggestion[];
  /** Customers owe invoices that they may have paid by card. */
  readonly hasInvoices?: boolean;
  /** One that is there, and asks something before it can be paid. */
  readonly unfinishedClosing?: string | undefined;
  readonly vatRate: number | undefined;
  readonly lastInvoices: LastInvoices | undefined;
  /** Partners lend to their company, also those who don't manage it. */
  readonly hasPartners: boolean;
  /** What customers of before are told as, while they still pay. */
  readonly soldBefore?: { readonly meaning?: string | undefined } | undefined;
  readonly onTake: (closings: Suggestion) => void;
}) {
  const dialog = useDialog();
  const { movement } = props;
  /** Guests book ahead by card, and no till counts that yet. */
  const isTerminal = isOfTerminal(movement.label);
  const isAdvance = isTerminal || saysAdvance(movement.label);
  const isCheque = meansOf(movement.label) === "cheque";
  /** Practices have no till: their program lists what each month brought. */
  const isInsurer = meansOf(movement.label) === "insurer";
  const mayBeCustomer = () => props.payer?.told !== "takings" && !isRemittance(movement.label);
  /** He was one the last time, or pays his rent. */
  const isCustomer = () =>
    mayBeCustomer() && (props.payer?.told === "other" || saysRent(movement.label));
  const found = () => (props.closings === "above" ? [] : (props.closings ?? []));
  function writeInvoice() {
    const { vatRate, lastInvoices } = props;
    if (vatRate === undefined || !lastInvoices) return;
    dialog.close();
    announce("tolvo-write-invoice", invoiceFor(movement, vatRate, lastInvoices, isAdvance));
  }
  function addReport() {
    dialog.close();
    announce("tolvo-attach-files", {});
  }
  const Found = (found: { readonly text: string; readonly suggestion: Suggestion }) => (
    <div class="settlement-suggestion">
      <span>{found.text}</span>
      <small>{found.suggestion.description}</small>
      <TolvoButton size="small" onClick={() => props.onTake(found.suggestion)}>
        Ajouter
      </TolvoButton>
    </div>
  );
  /** Those of this payer or of nobody known, or else those of others. */
  const Counted = (those: { readonly areDoubtful: boolean }) => (
    <For each={found().filter((one) => isDoubtful(one) === those.areDoubtful)}>
      {(closings) => (
        <Found
          text={`De ventes comptées par «\u00a0${closings.label}\u00a0»`}
          suggestion={closings}
        />
      )}
    </For>
  );
  const howToTell = () => {
    if (props.closings === "above") return "Ajoutez leur récapitulatif, proposé ci-dessus.";
    return props.unfinishedClosing
      ? `«\u00a0${props.unfinishedClosing}\u00a0» les compte peut-être\u00a0: répondez d'abord à sa question.`
      : `Leur récapitulatif n'est pas encore là\u00a0? Ajoutez aux pièces ${isInsurer ? "la liste des recettes du mois, que donne votre logiciel" : "celui de la caisse, ou le relevé de ventes de la plateforme"}.`;
  };
  /** A web shop's or a platform's sales are counted by no till. */
  const Sales = () => (
    <>
      <Counted areDoubtful={false} />
      <Show when={props.hasInvoices}>
        <div class="settlement-suggestion">
          <span>De factures payées par {isCheque ? "chèque" : "carte"}</span>
          <small>
            Choisissez-les ci-dessus
            {isCheque ? "." : ", puis ajoutez «\u00a0Frais\u00a0» pour ce que le service a gardé."}
          </small>
        </div>
      </Show>
      <div class="settlement-suggestion">
        <span>
          {isInsurer
            ? "De soins ou de ventes que paie une caisse ou une mutuelle"
            : found().some((one) => !isDoubtful(one))
              ? "D'autres ventes, comme celles d'une boutique en ligne ou d'une plateforme"
              : "De ventes en caisse, par carte ou sur une plateforme"}
        </span>
        <small>{howToTell()}</small>
        <Show when={props.closings !== "above" && !props.unfinishedClosing}>
          <TolvoButton size="small" onClick={addReport}>
            Choisir des fichiers
          </TolvoButton>
        </Show>
      </div>
      <Counted areDoubtful />
    </>
  );
  const Customer = () => (
    <>
      <div class="settlement-suggestion">
        <span>{isAdvance ? "De l'acompte" : "Du paiement"} d'un client</span>
        <small>
          {isOfService(movement.label)
            ? "Établissez sa facture pour tout ce qu'il a payé, frais du service compris, puis rapprochez-la de ce mouvement. Pour un acompte, cochez «\u00a0Facture d'acompte\u00a0»."
            : `Établissez sa facture${isAdvance ? " d'acompte" : ""}, puis rapprochez-la de ce mouvement.`}
        </small>
        <TolvoButton
          size="small"
          disabled={props.vatRate === undefined || !props.lastInvoices}
          onClick={writeInvoice}
        >
          Établir la facture
        </TolvoButton>
      </div>
      <For each={props.paidBefore}>{(paid) => <Found text={paid.label} suggestion={paid} />}</For>
    </>
  );
  return (
    <>
      <b class="settlement-question">D'où vient cet argent&nbsp;?</b>
      <Show when={isCustomer()} fallback={<Sales />}>
        <Customer />
      </Show>
      <Show when={isCustomer()} fallback={(mayBeCustomer() || isTerminal) && <Customer />}>
        <Sales />
      </Show>
      <Show when={props.soldBefore}>
        {(category) => (
          <Found
            text="D'une vente d'avant la reprise de vos comptes"
            suggestion={suggestionOf({
              label: "Vente d'avant",
              description: category().meaning ?? "",
              lines: wholeLine("DIRECT", "avant_reprise", movement),
              state: "likely",
            })}
          />
        )}
      </Show>
      <Show when={props.hasPartners && !isRemittance(movement.label)}>
        <Found
          text="D'un associé"
          suggestion={suggestionOf({
            label: "D'un associé",
            description: "Prêté à la société, qui le lui rendra",
            lines: wholeLine("DIRECT", "versement_cca", movement),
            state: "likely",
          })}
        />
      </Show>
      <div class="settlement-suggestion">
        <span>D'une aide, d'une indemnité ou d'un remboursement</span>
        <small>Ajoutez «&nbsp;Sans pièce&nbsp;» ci-dessus, puis sa catégorie.</small>
      </div>
    </>
  );
}
