/*
 * Offers a button that turns the terms typed into a contract form into a list of instalments. The
 * terms are read anew from the form's values, and the button exists only while they are complete.
 * A click joins the paid lines with those still due and hands the whole list to `onGenerate`;
 * nothing is stored here.
 */
import { Show } from "solid-js";
import type {
  CommitmentRecord,
  Instalment,
} from "../../../platform/accounting/records/commitments";
import { isDay } from "../../../platform/accounting/records/days";
import {
  type CommitmentTerms,
  type DueInstalment,
  regularInstalments,
  stillDue,
} from "../../../platform/accounting/records/instalments";
import { type Fields, listOf, textOf } from "../../foundation/values";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { parseTypedAmount } from "../../tables/amount";

type Frequency = NonNullable<CommitmentRecord["frequency"]>;

/**
 * `ONE_TIME` has a key without a unit: it must pass as a known frequency, though there is no
 * period to name.
 */
const units: Readonly<Record<Frequency, string | undefined>> = {
  MONTHLY: "mois",
  QUARTERLY: "trim.",
  SEMIANNUAL: "semestre",
  ANNUAL: "an",
  ONE_TIME: undefined,
};
const french = new Intl.NumberFormat("fr-FR");

/** Writes the due dates of a contract that is paid regularly. */
export function InstalmentsGenerator(props: {
  readonly values: Fields;
  readonly onGenerate: (lines: readonly DueInstalment[]) => void;
}) {
  /** What was paid stays, and isn't due again. */
  function generate(known: CommitmentTerms) {
    // Lines without `paid_at` are left out, so earlier unpaid ones aren't carried into the new
    // list.
    const paid = listOf<Instalment>(props.values.echeances).filter(({ paid_at }) => paid_at);
    const due = stillDue(regularInstalments(known), paid);
    // The sort works on a new array, and on equal dates a paid line stays before a due one.
    props.onGenerate([...paid, ...due].sort((a, b) => a.due_date.localeCompare(b.due_date)));
  }
  const terms = () => {
    const { start_date, end_date, frequency, period_amount } = props.values;
    const amount = parseTypedAmount(textOf(period_amount)) ?? 0;
    // `hasOwn` rather than `in`, which would also accept inherited names such as "toString".
    const isKnown = typeof frequency === "string" && Object.hasOwn(units, frequency);
    // An amount that can't be read became 0 above, so it hides the button just as a missing start
    // does. A missing end doesn't: it becomes null.
    if (!isDay(textOf(start_date)) || !isKnown || amount <= 0) return undefined;
    return {
      start_date: textOf(start_date),
      end_date: isDay(textOf(end_date)) ? textOf(end_date) : null,
      frequency: frequency as Frequency,
      period_amount: amount,
    };
  };
  return (
    <Show when={terms()}>
      {(known) => {
        const unit = () => units[known().frequency];
        // 850 with `MONTHLY` reads "850 € / mois"; without a unit the label is "1 échéance".
        const detail = () =>
          unit() ? `${french.format(known().period_amount)}\u00a0€ / ${unit()}` : "1 échéance";
        return (
          <TolvoButton
            variant="secondary"
            size="small"
            class="entity-generate"
            onClick={() => generate(known())}
          >
            Générer les échéances ({detail()})
          </TolvoButton>
        );
      }}
    </Show>
  );
}
