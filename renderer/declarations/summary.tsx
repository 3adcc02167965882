/*
 * Lays out the returns of a period or of the whole company as a list: a banner when something
 * needs attention, three tables, and a closing notice or an empty state. A row lands in exactly
 * one table, since the three filters are built from the same two tests, isApart and isFormality.
 * The tables receive the whole props by spread, with title, hasBalance and rows set after it, so
 * the narrowed rows replace the full ones; that order must stay.
 */
import { createMemo, Show } from "solid-js";
import { isFormality } from "../../platform/accounting/records/declarations";
import { OutlineIcon } from "../kit/icons/outline-icon";
import { PlaceState } from "../kit/place-state/place-state";
import type { Attention } from "./attention";
import { balanceOf } from "./badges";
import type { LineProps } from "./declaration-line";
import { DeclarationTable } from "./declaration-table";
import { type DeclarationRow, isDone } from "./rows";
import "./summary.css";

/**
 * hasBalance is left out because it is worked out here from the rows; what remains of LineProps
 * goes on to the tables as it came.
 */
interface SummaryProps extends Omit<LineProps, "row" | "hasForms" | "hasBalance"> {
  readonly rows: readonly DeclarationRow[];
  readonly attention: Attention | undefined;
  /**
   * Without it the banner has no link, even where attention.leadsToPlan is set.
   */
  readonly onOpenActions?: (() => void) | undefined;
}

const attentionIcons = {
  critical: "lock",
  warning: "triangle-alert",
  neutral: "list-checks",
} as const;

/**
 * The click handler reads props.onOpenActions at the moment of the click, so a handler that was
 * replaced meanwhile is the one that runs.
 */
const AttentionBanner = (props: {
  readonly attention: Attention;
  readonly onOpenActions: (() => void) | undefined;
}) => (
  <div class="tolvo-canon-alert" data-tone={props.attention.tone}>
    <OutlineIcon name={attentionIcons[props.attention.tone]} />
    <div class="tolvo-canon-alert-body">
      <p class="tolvo-canon-alert-title">{props.attention.title}</p>
      <p class="tolvo-canon-alert-text">
        {props.attention.text}
        <Show when={props.attention.leadsToPlan && props.onOpenActions}>
          {" "}
          <button
            type="button"
            class="tolvo-canon-alert-link"
            onClick={() => props.onOpenActions?.()}
          >
            Voir les actions
          </button>
          .
        </Show>
      </p>
    </div>
  </div>
);

/** What there is to file, with all that can be done about it. */
export function DeclarationSummary(props: SummaryProps) {
  // Among the returns of many years only what is left to do stands in its order.
  const isApart = ({ standing }: DeclarationRow) => props.periodId === null && isDone(standing);
  // Within one period isApart is false for any row, so filed returns stay here among the others.
  const returns = createMemo(() =>
    props.rows.filter((row) => !isApart(row) && !isFormality(row.code)),
  );
  const formalities = createMemo(() =>
    props.rows.filter((row) => !isApart(row) && isFormality(row.code)),
  );
  // Looks at all rows and not at those of one table, so the three tables agree even where one of
  // them has no balance of its own.
  const hasBalance = () => props.rows.some(balanceOf);
  // Rows done in the order A, B, C are listed as C, B, A. Empty when a period is given, because
  // isApart then holds for no row.
  const done = createMemo(() => props.rows.filter(isApart).toReversed());
  return (
    <div class="declaration-summary">
      <Show when={props.attention}>
        {(attention) => (
          <AttentionBanner attention={attention()} onOpenActions={props.onOpenActions} />
        )}
      </Show>
      <DeclarationTable
        {...props}
        title="Déclarations fiscales"
        hasBalance={hasBalance()}
        rows={returns()}
      />
      <DeclarationTable
        {...props}
        title="Formalités annexes"
        hasBalance={hasBalance()}
        rows={formalities()}
      />
      <DeclarationTable {...props} title="Déjà déposées" hasBalance={hasBalance()} rows={done()} />
      <Show
        when={props.rows.length > 0}
        fallback={
          <PlaceState
            state="empty"
            title="Aucune obligation rattachée"
            message="La période est suivie, sans formulaire ni action externe enregistrée."
          />
        }
      >
        <p class="declaration-notice">
          Tolvo n’envoie rien à l’administration&nbsp;: transmettez chaque déclaration sur votre
          espace professionnel, puis notez ici son dépôt.
        </p>
      </Show>
    </div>
  );
}
