/*
 * Lets the user tell how one piece was paid, change a payment that is stored, or delete it. The
 * piece's groups and rest are held as a snapshot, from which the payment being replaced is taken
 * out; what then remains open drives the expected sum, the amounts filled in and the order of the
 * movements. Open movements and the candidates found for the piece are merged into one list of
 * choices. Submitting sends all lines in a single call together with the ids of the items the form
 * was built on, and an outdated state leads to both snapshots being taken again.
 */
import { createMemo, Show } from "solid-js";
import { OPEN_MOVEMENTS_SQL } from "../../../platform/accounting/proposals/facts-sql";
import type { OpenMovement } from "../../../platform/accounting/proposals/known";
import { toldWords } from "../../../platform/accounting/proposals/proposal";
import { todayIso } from "../../../platform/accounting/records/days";
import type { DocumentDetail } from "../../../platform/accounting/records/document-detail";
import { mayBeDiscount } from "../../../platform/accounting/records/given-up";
import { effectOf, isOfTill, isPaidAtOnce } from "../../../platform/accounting/records/settling";
import { answerOrThrow, remarksOf } from "../../data/calls/answers";
import { useDatabase } from "../../data/context";
import { formatDate } from "../../forms/document-values";
import { tellUndoable } from "../../forms/tell-answered";
import { joined, textOf } from "../../foundation/values";
import { showToast } from "../../kit/toast/toast";
import { formatAmount, parseTypedAmount } from "../../tables/amount";
import { amountToReconciliationInput } from "../records/amounts";
import { payableWithout, paymentsOf, shareIn } from "./payable";
import { OUTSIDE_BALANCES_SQL, paymentSignSql } from "./reconciliation-sql";
import { createSeen, createSettling } from "./settle-once";
import { SettlementForm } from "./settlement-form";
import {
  managersBalance,
  refundsIn,
  refundText,
  restOf,
  type SettlementChoice,
  type SettlementKind,
  type SettlementLine,
} from "./settlement-lines";
import { DiscountButton } from "./short-payment";
import type { Suggestion } from "./suggestion";

/**
 * From the source of a stored group to the kind of line that edits it. paymentOf goes the other
 * way when the lines are sent, so a new source needs a place in both.
 */
const sources = { BANK: "TXN", CASH: "CASH", CCA: "PERSO", INSURER: "INSURER" } as const;

const CREDIT = "Versé en trop";

/**
 * The shape shared by open movements, the stored movement of a replaced payment and the
 * candidates. The optional marks come from only some of these and are merely shown.
 */
type Movement = Pick<OpenMovement, "id" | "date" | "label" | "amount"> & {
  readonly waits?: boolean;
  readonly isCredit?: boolean;
};

/**
 * An amount that can't be read is sent as 0. A bank line sends its movement's id and no date; the
 * others send a date only if one is filled in, never an empty string. Each kind besides TXN, CASH
 * and INSURER goes out as PERSO.
 */
const paymentOf = ({ kind, choice, amount: typed, date }: SettlementLine) => {
  const amount = parseTypedAmount(typed) ?? 0;
  if (kind === "TXN") return { type: "TXN" as const, txn_id: choice, amount };
  const type = kind === "CASH" || kind === "INSURER" ? kind : "PERSO";
  return { type, amount, ...(date && { date }) } as const;
};

/** Says what paid a piece: one change of the books, which is made as a whole or not at all. */
export function PaymentsForm(props: {
  readonly detail: DocumentDetail;
  /** Below zero when too much was paid. */
  readonly left: number;
  /** Id of the payment that is told anew. */
  readonly replaced?: string | undefined;
  readonly onClose: () => void;
}) {
  const database = useDatabase();
  const { id } = props.detail.document;
  const party = props.detail.third_party?.name ?? null;
  const number = textOf(props.detail.source_file?.extract_json?.numero_facture);
  // Rest and groups are taken together because payableWithout adds shares of the groups back to
  // the rest: values from two different moments would give a wrong open sum.
  const [seen, look] = createSeen(() => ({
    left: props.left,
    groups: props.detail.reconciliation_groups,
  }));
  const groups = () => seen()?.groups ?? [];
  // Undefined for a new payment, but also when the id isn't among the groups of the snapshot. The
  // form then acts as for a new payment, down to the call that submit makes.
  const replaced = () => groups().find((group) => group.id === props.replaced);
  const side = database.rows(paymentSignSql(id));
  // Until the side is read the sign is 0, which fits no direction of money. The choices wait for
  // the side for this reason.
  const piece = createMemo(() => ({
    date: props.detail.document.doc_date,
    ...payableWithout(props.replaced, {
      id,
      groups: groups(),
      left: seen()?.left ?? 0,
      amount: props.detail.document.amount ?? 0,
      sign: side.value()?.[0]?.sign ?? 0,
    }),
  }));
  // What the replaced payment brought, filled into its line again. payableWithout has added the
  // same share back to what is open, so an unchanged line still fits.
  const share = () => shareIn(replaced(), id);
  const expected = () => piece().open;
  /** A discount leaves less of it, too. */
  const isRest = () =>
    piece().paid > 0 ||
    (expected() > 0 && expected() < Math.abs(props.detail.document.amount ?? 0));

  /** A movement may pay other pieces too. What a foreign one comes to is only known from its payment. */
  const takesAll = () => expected() === 0 || props.detail.document.original_currency !== null;
  // Limits a movement to what it can settle here. With 120 open, a payment of 200 is filled in as
  // 120 and one of 50 as 50; a refund is limited by what was paid before. When takesAll holds, the
  // full amount goes in without its sign.
  const shareOf = (amount: number) => {
    const most = effectOf(piece(), amount) === "refund" ? piece().paid : expected();
    return takesAll() ? Math.abs(amount) : Math.min(Math.abs(amount), most);
  };

  const open = database.rows(OPEN_MOVEMENTS_SQL);
  const [movements, lookAtMovements] = createSeen(open.value);
  const balances = database.rows(OUTSIDE_BALANCES_SQL);
  // Account 455 is named until the balances have been read.
  const ownAccount = () => balances.value()?.[0]?.account ?? "455";
  const candidates = database.reading(
    `payments of ${id}`,
    async () =>
      answerOrThrow(
        await database.callAction("reconciliation_action", "FIND_TRANSACTIONS_FOR_DOC", {
          doc_id: id,
        }),
      ).candidates,
  );
  // Undefined while the candidates are loading, which is not the same as an empty set: paymentsOf
  // then takes no movement for a stranger's, whereas an empty set marks each one of exactly the
  // open sum.
  const likely = () => {
    const found = candidates.value();
    return found && new Set(found.map(({ txn_id }) => txn_id));
  };
  // A payment that is told anew gets no suggestions, since its own line is filled in already. A
  // candidate counts as sure only if its sum is exact and its evidence holds; the gap is written
  // out only where the sum isn't exact and no credit is involved.
  const suggestions = (): readonly Suggestion[] =>
    (replaced() ? [] : (candidates.value() ?? [])).map((one) => ({
      label: one.label,
      lines: [
        {
          kind: "TXN",
          choice: one.txn_id,
          amount: amountToReconciliationInput(shareOf(one.amount_eur)),
        },
      ],
      state: one.exact && one.evidence_ok ? "sure" : "likely",
      description: joined(
        formatDate(one.value_date),
        `${formatAmount(one.amount_eur)}\u00a0€`,
        one.credit_items && CREDIT,
        one.exact ? "Montant exact" : !one.credit_items && `Écart ${formatAmount(one.diff)}\u00a0€`,
        one.told_by && toldWords[one.told_by],
        one.names_another && "À un autre nom",
      ),
    }));
  const choiceOf = ({ id, date, label, amount, waits, isCredit }: Movement): SettlementChoice => {
    // A credit note is taken off what its movement paid besides.
    const isTakenOff =
      id === replaced()?.txn_id &&
      replaced()?.items.some((item) => item.is_current_document && item.is_taken_off);
    // Money against the piece's side is a refund: with sign -1, a movement of 50 gives -50 and so
    // gives back. The stored movement of a credit note that was taken off is exempt, though its
    // direction looks the same.
    const givesBack = !isTakenOff && piece().sign * amount < 0;
    // The figure keeps the whole signed movement while the amount is only the share filled in. The
    // remark compares the two to see whether part of the movement stays open.
    return {
      value: id,
      label,
      figure: amount,
      amount: shareOf(amount),
      givesBack,
      detail: date ? formatDate(date) : undefined,
      state: joined(
        givesBack && "remboursement",
        waits && "en attente de sa pièce",
        isCredit && CREDIT.toLowerCase(),
      ),
    };
  };
  const choices = createMemo((): readonly SettlementChoice[] => {
    // The movement of the replaced payment is put at the head without passing the filter of
    // paymentsOf, so it can still be chosen whatever is open now. It is left out of the free ones
    // below, or it would be listed twice.
    const { txn_id, transaction } = replaced() ?? {};
    const stored = txn_id && transaction && { ...transaction, id: txn_id };
    // Without the side nothing can be told apart as payment or refund, so the open movements stay
    // out until it is known.
    const known: readonly Movement[] = (side.value() && movements()) || [];
    // A statement that comes while the form is open brings suggestions too.
    const news = (candidates.value() ?? [])
      .filter(({ txn_id: id }) => !known.some((one) => one.id === id))
      .map(({ txn_id: id, value_date: date, label, amount_eur: amount, credit_items }) => ({
        id,
        date,
        label,
        amount,
        isCredit: credit_items !== undefined,
      }));
    // The likely ones are withheld when a payment is told anew, so no movement is moved back as a
    // stranger's then.
    const free = paymentsOf(
      piece(),
      [...known, ...news].filter(({ id }) => id !== txn_id),
      replaced() ? undefined : likely(),
    );
    return (stored ? [stored, ...free] : free).map(choiceOf);
  });
  // The date filled in for cash, personal and insurer lines. It stays empty for a piece that is
  // paid at once, and then paymentOf sends no date.
  const day = () => {
    const { document, third_party } = props.detail;
    const { doc_date: date, due_date: due } = document;
    const isAtOnce = isPaidAtOnce({ sign: piece().sign, date, due, party: third_party?.name });
    return isAtOnce ? "" : todayIso();
  };
  const isRepair = () =>
    piece().sign < 0 &&
    props.detail.source_file?.extract_json?.accounting_category === "entretien_reparation";
  // The insurer is offered for repairs on the paying side, and also whenever the replaced payment
  // came from one; otherwise the stored line would have a kind that isn't in the list.
  const kinds = (): readonly SettlementKind[] => [
    {
      value: "TXN",
      label: "Transaction bancaire",
      addLabel: "Transaction",
      choices: choices(),
      placeholder: movements() ? "Choisir un mouvement" : "Chargement...",
    },
    { value: "CASH", label: "Caisse (530)", addLabel: "Caisse", day: day() },
    {
      value: "PERSO",
      label: `Compte personnel (${ownAccount()})`,
      addLabel: "Compte personnel",
      day: day(),
    },
    // He pays damage to the garage, often without its VAT.
    ...(isRepair() || replaced()?.source_kind === "INSURER"
      ? [{ value: "INSURER", label: "Payé par l’assurance", addLabel: "Assurance", day: day() }]
      : []),
  ];
  // There is one line to start with. A new payment gets an empty bank line, as the missing source
  // falls back to BANK; a stored one gets its kind, movement, share and date.
  const initialLines = createMemo((): readonly SettlementLine[] => {
    const { source_kind, txn_id, metadata } = replaced() ?? {};
    const amount = source_kind ? amountToReconciliationInput(share()) : "";
    const date = metadata?.paid_on ?? "";
    return [{ kind: sources[source_kind ?? "BANK"], choice: txn_id ?? "", amount, date }];
  });
  const Remark = (lines: readonly SettlementLine[]) => {
    const has = (kind: string) => lines.some((line) => line.kind === kind);
    // True when the replaced movement also paid other pieces and no line chooses it any more:
    // dropping it here takes their share away as well, which the warning announces.
    const isLeft = () =>
      replaced()?.items.some(({ doc_id }) => doc_id && doc_id !== id) &&
      !lines.some(({ choice }) => choice === replaced()?.txn_id);
    const isPart = () =>
      lines.some(({ choice, amount }) => {
        // A line without a movement has the figure 0 and can never count as a part. Telling 80 of
        // a movement of -200 does, since 80 is less than 200.
        const moved = choices().find(({ value }) => value === choice)?.figure ?? 0;
        return (parseTypedAmount(amount) ?? 0) < Math.abs(moved);
      });
    /** The invoice, where one movement pays all of it but for a few percent. */
    const discounted = () => {
      const { nature, amount, original_currency } = props.detail.document;
      const [line, ...others] = lines;
      const payment = choices().find(({ value }) => value === line?.choice);
      const left = restOf(kinds(), lines, expected());
      // A discount is considered only for a new payment with a single line that isn't a refund.
      // With a second line the rest might be settled otherwise, and a stored payment is only being
      // changed.
      const isPaid = payment && !payment.givesBack && others.length === 0 && !replaced();
      // Foreign invoices are left out because their gap can come from the exchange rate, and those
      // of the till because they aren't billed to a customer by name.
      const isBilled = nature.startsWith("FACTURE") && !original_currency && !isOfTill(party);
      return isPaid && isBilled && left > 0 && mayBeDiscount(left, amount ?? 0)
        ? { left, day: movements()?.find((one) => one.id === payment.value)?.date }
        : undefined;
    };
    // Lines whose choice has no known figure fall out, as the empty list is flattened away. Only
    // the first figure is used, for the wording of the remark.
    const refunded = () =>
      refundsIn(kinds(), lines).flatMap(
        ({ choice }) => choices().find(({ value }) => value === choice)?.figure ?? [],
      );
    return (
      <>
        <Show when={refunded()[0]}>
          {(moved) => <small>{refundText(restOf(kinds(), lines, expected()), moved())}</small>}
        </Show>
        <Show when={discounted()}>
          {(short) => (
            <div class="settlement-suggestion">
              <span>Il restera {formatAmount(short().left)}&nbsp;€</span>
              <small>Un escompte&nbsp;? Passez d'abord son écriture.</small>
              <DiscountButton
                piece={{ id, sign: piece().sign, party, number, file: null }}
                left={short().left}
                day={short().day}
                onLeave={props.onClose}
              />
            </div>
          )}
        </Show>
        <Show when={!replaced() && isPart()}>
          <small>Le reste du mouvement restera ouvert au compte du tiers.</small>
        </Show>
        <Show when={balances.value()?.[0]}>
          {(known) => (
            <>
              <Show when={has("CASH")}>
                <small>Solde caisse (530)&nbsp;: {formatAmount(known().cash)}&nbsp;€</small>
              </Show>
              <Show when={has("PERSO")}>
                <small>{managersBalance(known())}</small>
              </Show>
            </>
          )}
        </Show>
        <Show when={isLeft()}>
          <p class="tolvo-canon-message" data-tone="warning">
            Ce mouvement règle aussi d'autres pièces&nbsp;: leur rapprochement sera supprimé.
          </p>
        </Show>
      </>
    );
  };

  const settle = createSettling({
    onOutdated() {
      look();
      lookAtMovements();
    },
    leave: props.onClose,
  });
  async function submit(lines: readonly SettlementLine[], typed: string) {
    const group_id = replaced()?.id;
    // Candidates that some line has chosen. Their credit items belong to what the user saw, so the
    // ids are sent along with those of the piece's own groups.
    const credits = (candidates.value() ?? []).filter(({ txn_id }) =>
      lines.some(({ choice }) => choice === txn_id),
    );
    const known_items = [
      ...groups().flatMap(({ items }) => items.map(({ id }) => id)),
      ...credits.flatMap(({ credit_items = [] }) => credit_items),
    ];
    // Three outcomes: a stored payment without lines is cancelled, one with lines is replaced in
    // the same call that stores the new ones, and without a stored payment the lines are added.
    // Cancelling always has a reason, with a fixed text when none is typed, whereas an empty
    // justification is left out.
    const answer = await settle(async ({ callAction }) =>
      group_id && lines.length === 0
        ? callAction("reconciliation_action", "CANCEL_GROUP", {
            group_id,
            known_items,
            reason: typed || "Rapprochement supprimé depuis la pièce",
          })
        : callAction("reconciliation_action", "RECONCILE_DOC", {
            doc_id: id,
            lignes: lines.map(paymentOf),
            known_items,
            ...(group_id && { replaced_group_id: group_id }),
            ...(typed && { justification: typed }),
          }),
    );
    // Without an answer the form stays as it is: no message, and the typed lines are kept for
    // another try.
    if (!answer) return;
    // Only a deletion is announced as something to undo; a stored payment shows the remarks that
    // came with the answer.
    if (lines.length === 0) tellUndoable(database, answer, "Rapprochement supprimé");
    else
      showToast({
        variant: "success",
        title: `Rapprochement ${group_id ? "mis à jour" : "créé"}`,
        description: remarksOf(answer),
      });
    props.onClose();
  }
  return (
    <SettlementForm
      subject={id}
      kinds={kinds()}
      initialLines={initialLines()}
      isStored={replaced() !== undefined}
      expected={expected()}
      expectedLabel={isRest() ? "Reste à régler" : "Document"}
      suggestions={suggestions()}
      readings={[open, candidates, side]}
      remark={Remark}
      onSubmit={submit}
      onBack={props.onClose}
    />
  );
}
