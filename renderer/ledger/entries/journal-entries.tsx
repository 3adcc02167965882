/*
 * Shows a piece's entries one section after the other, with a single switch between lists and T
 * accounts. The switch sets one signal that every section reads. A section hands its lines either
 * to `EntryTable` or through `groupLinesByAccount` to one `TAccount` per account. Nothing is
 * written to the books from here.
 */
import { createSignal, For, Show } from "solid-js";
import type { JournalEntry } from "../../../platform/accounting/records/entries";
import { toEuros, total } from "../../../platform/accounting/records/money";
import { Switch } from "../../kit/switch/switch";
import { TolvoTag } from "../../kit/tag/tag";
import { sideAmount } from "../records/amounts";
import { groupLinesByAccount } from "./entry-lines";
import { EntryTable } from "./entry-table";
import "./journal-entries.css";

/** The entries of a piece, as lists or as T accounts. */
export function JournalEntriesSection(props: {
  /**
   * When this is empty, a sentence takes the place of the switch.
   */
  readonly entries: readonly JournalEntry[];
  /** Ids of those that another entry took back. */
  readonly reversed: ReadonlySet<string>;
}) {
  // Gives the tag's text and its variant. Whatever isn't "APPROVED" reads as rejected, so the
  // caller must first check that there is a decision at all; the `Show` around the tag does.
  const decisionOf = ({ id, decision }: JournalEntry["header"]) => {
    // Comes before the decision, or an approved entry that was taken back would still read
    // "Approuvé".
    if (props.reversed.has(id)) return ["Contrepassée", "neutral"] as const;
    return decision === "APPROVED"
      ? (["Approuvé", "success"] as const)
      : (["Rejeté", "critical"] as const);
  };
  // Held by the section and not by an entry, so all entries change their form together. It starts
  // with lists.
  const [isT, setT] = createSignal(false);
  return (
    <div class="journal-entries">
      <Show when={props.entries.length > 0} fallback={<p>Aucune écriture.</p>}>
        <Switch class="journal-entries-switch" checked={isT()} onChange={setT}>
          Comptes en T
        </Switch>
      </Show>
      <div class="journal-entries-card">
        <For each={props.entries}>
          {({ header, lines }) => (
            <section>
              <header>
                <TolvoTag class="journal-entries-code">{header.journal_code}</TolvoTag>
                <span>{header.label}</span>
                <Show when={header.decision}>
                  <TolvoTag variant={decisionOf(header)[1]}>{decisionOf(header)[0]}</TolvoTag>
                </Show>
              </header>
              <Show when={isT()} fallback={<EntryTable lines={lines} />}>
                <div class="journal-entries-accounts">
                  <For each={groupLinesByAccount(lines)}>
                    {(account) => <TAccount {...account} />}
                  </For>
                </div>
              </Show>
            </section>
          )}
        </For>
      </div>
    </div>
  );
}

/**
 * Debits and credits are two separate lists that are merely set side by side: amounts that share a
 * row have nothing else in common.
 */
function TAccount(props: ReturnType<typeof groupLinesByAccount>[number]) {
  // The longer side decides: three debits and one credit make three rows, two of them without a
  // credit. At least one row remains for an account without amounts. The totals need more than one
  // row, since a single row is its own total.
  const rows = () => Math.max(props.debits.length, props.credits.length, 1);
  return (
    <table class="tolvo-table" data-density="compact">
      <caption title={props.label}>
        {props.code} {props.label}
      </caption>
      <thead>
        <tr>
          <th data-align="right">Débit</th>
          <th data-align="right">Crédit</th>
        </tr>
      </thead>
      <tbody>
        <For each={Array.from({ length: rows() }, (_, index) => index)}>
          {(index) => (
            <tr>
              <td data-align="right">{sideAmount(props.debits[index])}</td>
              <td data-align="right">{sideAmount(props.credits[index])}</td>
            </tr>
          )}
        </For>
      </tbody>
      <Show when={rows() > 1}>
        <tfoot>
          <tr>
            <td data-align="right">{sideAmount(toEuros(total(props.debits)))}</td>
            <td data-align="right">{sideAmount(toEuros(total(props.credits)))}</td>
          </tr>
        </tfoot>
      </Show>
    </table>
  );
}
