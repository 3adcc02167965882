import { Show } from "solid-js";
import type { CommitmentRecord } from "../../../platform/accounting/records/commitments";
import { isDay } from "../../../platform/accounting/records/days";
import {
  type DueInstalment,
  regularInstalments,
} from "../../../platform/accounting/records/instalments";
import { type Fields, textOf } from "../../foundation/values";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { parseTypedAmount } from "../../tables/amount";

type Frequency = NonNullable<CommitmentRecord["frequency"]>;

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
  const terms = () => {
    const { start_date, end_date, frequency, period_amount } = props.values;
    const amount = parseTypedAmount(textOf(period_amount)) ?? 0;
    const isKnown = typeof frequency === "string" && Object.hasOwn(units, frequency);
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
        const detail = () =>
          unit() ? `${french.format(known().period_amount)} € / ${unit()}` : "1 echeance";
        return (
          <TolvoButton
            variant="secondary"
            size="small"
            class="entity-generate"
            onClick={() => props.onGenerate(regularInstalments(known()))}
          >
            Generer les echeances ({detail()})
          </TolvoButton>
        );
      }}
    </Show>
  );
}
