/*
 * Shows how a document was paid as one card per reconciliation group, and swaps that whole list
 * for a payments form while something is being told. The `edited` signal decides between the two:
 * undefined shows the cards, `{}` opens the form for a new payment, and `{ group: id }` opens it
 * to replace that group. A group with `booked` set offers a reversal instead of the form, and
 * reserved direct modes offer neither.
 */
import { createSignal, For, Show } from "solid-js";
import type { DocumentDetail } from "../../../platform/accounting/records/document-detail";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { SectionActionBar } from "../../kit/section/section";
import { createEntryReversal, REVERSE_PAYMENT } from "../entry-reversal";
import { amountCents } from "../records/amounts";
import { isReservedDirectMode } from "../records/presentation";
import { PaymentsForm } from "./payments-form";
import { ReconciliationCard } from "./reconciliation-card";

/** How a piece was paid, and the ways to tell it. */
export function ReconciliationSection(props: {
  readonly detail: DocumentDetail;
  readonly reconciled: number;
  readonly expected: number;
  /**
   * Also silences the empty list: the fallback `props.isEditable || <p>` gives `true`, which
   * renders nothing, so the sentence appears only to those who can't add a payment.
   */
  readonly isEditable: boolean;
}) {
  const groups = () => props.detail.reconciliation_groups;
  // Counted in cents so that a settled piece gives exactly 0 and the `left() > 0` test hides the
  // add button. In plain decimals 0.1 + 0.2 less 0.3 stays just above zero.
  const left = () => (amountCents(props.expected) - amountCents(props.reconciled)) / 100;
  /** What is being told: a new payment, or the one of the group with this id. */
  const [edited, edit] = createSignal<{ readonly group?: string }>();
  const close = () => edit(undefined);
  // Shared by all cards: while one reversal runs, the button of each booked group is disabled.
  const reversal = createEntryReversal();
  return (
    <Show
      when={edited()}
      keyed
      fallback={
        <>
          <For each={groups()} fallback={props.isEditable || <p>Aucun rapprochement.</p>}>
            {(group) => (
              <ReconciliationCard
                group={group}
                document={props.detail.document}
                reconciled={props.reconciled}
                expected={props.expected}
              >
                <Show when={props.isEditable && !isReservedDirectMode(group)}>
                  <Show
                    when={group.booked}
                    fallback={
                      <TolvoButton
                        variant="ghost"
                        size="small"
                        onClick={() => edit({ group: group.id })}
                      >
                        Gérer le rapprochement
                      </TolvoButton>
                    }
                  >
                    {(booked) => (
                      <TolvoButton
                        variant="ghost"
                        size="small"
                        disabled={reversal.isRunning()}
                        onClick={() => reversal.ask(REVERSE_PAYMENT, { ...group, ...booked() })}
                      >
                        {REVERSE_PAYMENT}
                      </TolvoButton>
                    )}
                  </Show>
                </Show>
              </ReconciliationCard>
            )}
          </For>
          <Show when={props.isEditable && (groups().length === 0 || left() > 0)}>
            <SectionActionBar
              left={
                <TolvoButton size="small" icon="plus-small" onClick={() => edit({})}>
                  Rapprocher un règlement
                </TolvoButton>
              }
            />
          </Show>
        </>
      }
    >
      {({ group }) => (
        <PaymentsForm detail={props.detail} left={left()} replaced={group} onClose={close} />
      )}
    </Show>
  );
}
