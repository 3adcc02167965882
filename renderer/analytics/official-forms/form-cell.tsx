/*
 * Draws one table cell for one column of a line: an empty marked cell where the box does not
 * apply, else its text, else its amount. The first case that holds wins, so an amount beside a
 * text is not shown. Only an amount that is to be reported and is not zero gets a code that can be
 * copied.
 */
import { type JSX, Match, Show, Switch } from "solid-js";
import { columnLabel, writtenAmount } from "../../../platform/accounting/records/form-columns";
import { Tooltip } from "../../kit/tooltip/tooltip";
import { BoxCode } from "./box-code";
import { type FormCell, isRate } from "./rows";

interface FormCellBoxProps {
  readonly cell: FormCell | undefined;
  readonly column: string;
  /** What its line says. */
  readonly label: string;
  /** None where the box before it has the same. */
  readonly code: string | null;
  /** Whether the form is read to be filed. */
  readonly showsBoxes: boolean;
  readonly hasAmounts: boolean;
}

/** "(449 032)" and more signs need smaller type to fit beside the code of their box. */
const longAmount = 9;

/** A box in the column of its amount. */
export function FormCellBox(props: FormCellBoxProps) {
  // A missing cell and a form without amounts both give 0, which is drawn as a dash and not
  // offered for copying.
  const amount = () => (props.hasAmounts && props.cell?.amount) || 0;
  const written = () => writtenAmount(amount(), isRate(props.column, props.cell));
  const isToReport = () => props.showsBoxes && Boolean(props.cell?.isToReport) && amount() !== 0;
  const isComputed = () => Boolean(props.cell?.isComputed);
  // Names the box for the copy button. Where the code prop is null because an earlier box has told
  // it, the cell's own code is used together with its column; a box without any code goes by the
  // label of its line.
  const place = () => {
    if (props.code) return `la case ${props.code}`;
    const code = props.cell?.code;
    return code ? `la case ${code} (${columnLabel(props.column)})` : `«\u00a0${props.label}\u00a0»`;
  };
  return (
    <Switch>
      <Match when={props.cell?.isNotApplicable}>
        <td data-form-not-applicable-cell />
      </Match>
      <Match when={props.cell?.text?.trim()}>
        {(text) => (
          <td data-form-column-text-value-cell>
            <Show when={props.code}>{(code) => <BoxCode code={code()} />}</Show>
            <span data-form-column-text-value>{text()}</span>
          </td>
        )}
      </Match>
      <Match when={true}>
        <td
          data-form-amount-cell
          data-to-report={isToReport() || undefined}
          data-computed={isComputed() || undefined}
          data-long={written().length >= longAmount || undefined}
        >
          <Show when={props.code || isToReport()}>
            <BoxCode
              code={props.code}
              copies={isToReport() ? { text: written(), place: place() } : undefined}
            />
          </Show>
          <Explained when={isComputed() && amount() !== 0}>
            <span data-form-amount-value data-empty={amount() === 0 || undefined}>
              {amount() === 0 ? "—" : written()}
            </span>
          </Explained>
        </td>
      </Match>
    </Switch>
  );
}

/**
 * The tooltip stays around the amount and is only made inactive, so the amount is drawn the same
 * way in both cases.
 */
const Explained = (props: { readonly when: boolean; readonly children: JSX.Element }) => (
  <Tooltip value="montant calculé, pas à reporter" placement="top" inactive={!props.when}>
    {props.children}
  </Tooltip>
);
