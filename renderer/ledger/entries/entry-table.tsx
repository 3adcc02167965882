/*
 * Lays the lines out as a compact table with one row per line, in the order that
 * `sortLinesForDisplay` gives them. Both amounts pass through `sideAmount`, so what an empty side
 * looks like is settled there and not here.
 */
import { For } from "solid-js";
import type { EntryLine } from "../../../platform/accounting/records/entries";
import { sideAmount } from "../records/amounts";
import { sortLinesForDisplay } from "./entry-lines";
import "./entry-table.css";

/**
 * The account's label is optional because it serves only as the tooltip of the code: a line
 * without it just has no tooltip.
 */
type ShownLine = Pick<EntryLine, "account_code" | "label" | "debit" | "credit"> &
  Partial<Pick<EntryLine, "account_label">>;

/** The lines of one entry. */
export const EntryTable = (props: { readonly lines: readonly ShownLine[] }) => (
  <table class="tolvo-table entry-table" data-density="compact">
    <thead>
      <tr>
        <th>Compte</th>
        <th>Libellé</th>
        <th data-align="right">Débit</th>
        <th data-align="right">Crédit</th>
      </tr>
    </thead>
    <tbody>
      <For each={sortLinesForDisplay(props.lines)}>
        {(line) => (
          <tr>
            <td title={line.account_label}>{line.account_code}</td>
            <td class="entry-table-label" title={line.label}>
              {line.label}
            </td>
            <td data-align="right">{sideAmount(line.debit)}</td>
            <td data-align="right">{sideAmount(line.credit)}</td>
          </tr>
        )}
      </For>
    </tbody>
  </table>
);
