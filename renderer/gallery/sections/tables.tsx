/*
 * Shows the table styles on plain markup: a ledger with sort, filter, detail, total and paging
 * parts, and a table with no rows. The look is driven by class names and data attributes. No
 * handlers are attached, so the sorted column, the active filter, the open row and the page number
 * are fixed states.
 */
import { For } from "solid-js";
import { TolvoIconButton } from "../../kit/button/tolvo-icon-button";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import type { Section } from "../section";
import "./canon.css";

/**
 * Each row is account, title, debit, credit, with amounts as ready formatted text. An undefined
 * credit is shown as a dash. The rows are in ascending account order, as the header's aria-sort
 * declares. The footer totals are literals that match these rows: the credits 26 718,55 + 59
 * 873,02 + 118,00 give 86 709,57, so a changed amount needs a changed total.
 */
const accounts = [
  ["401000", "Fournisseurs", "21 846,30", "26 718,55"],
  ["512000", "Banque, compte courant professionnel", "64 214,90", "59 873,02"],
  ["601100", "Achats stockés, farines et céréales", "3 277,65", "118,00"],
  ["601200", "Achats stockés, beurre, œufs et lait", "2 864,75", undefined],
  ["606100", "Fournitures non stockables (eau, électricité)", "1 942,18", undefined],
];

function Ledger() {
  // For passes the index as an accessor, hence index(). Place 2, account 601100, is the expanded
  // row: it gets the downward chevron and a second row beneath it. That detail row has the expand
  // cell plus one cell spanning 4, which fills the five columns; adding a column means raising the
  // colspan and adding a footer cell. Place 4 is the selected row. The attributes are left
  // undefined elsewhere, so they are not set at all.
  return (
    <div class="tolvo-table-container">
      <div class="tolvo-table-scroll">
        <table class="tolvo-table">
          <thead>
            <tr>
              <th class="tolvo-table-expand" />
              <th aria-sort="ascending">
                <div class="tolvo-table-head">
                  <button type="button" class="tolvo-table-sort">
                    <span>Compte</span>
                    <OutlineIcon name="chevron-up" />
                  </button>
                </div>
              </th>
              <th>Intitulé</th>
              <th data-align="right">
                <div class="tolvo-table-head">
                  <button type="button" class="tolvo-table-sort">
                    <span>Débit</span>
                  </button>
                  <button
                    type="button"
                    class="tolvo-table-filter"
                    data-active="true"
                    title="Filtrer cette colonne"
                  >
                    <OutlineIcon name="funnel" fill="currentColor" />
                  </button>
                </div>
              </th>
              <th data-align="right">Crédit</th>
            </tr>
          </thead>
          <tbody>
            <For each={accounts}>
              {([account, title, debit, credit], index) => (
                <>
                  <tr
                    data-clickable="true"
                    data-expanded={index() === 2 ? "true" : undefined}
                    data-selected={index() === 4 ? "true" : undefined}
                  >
                    <td class="tolvo-table-expand">
                      <OutlineIcon name={index() === 2 ? "chevron-down" : "chevron-right"} />
                    </td>
                    <td>{account}</td>
                    <td>{title}</td>
                    <td data-align="right">{debit}</td>
                    <td data-align="right">{credit ?? <span class="tolvo-table-none">—</span>}</td>
                  </tr>
                  {index() === 2 && (
                    <tr data-detail="true">
                      <td class="tolvo-table-expand" />
                      <td colspan="4">03/11/2026 · Moulins de Kerouzic, farine T65 tradition</td>
                    </tr>
                  )}
                </>
              )}
            </For>
          </tbody>
          <tfoot>
            <tr>
              <td class="tolvo-table-expand" />
              <td />
              <td>Total</td>
              <td data-align="right">94 145,78</td>
              <td data-align="right">86 709,57</td>
            </tr>
          </tfoot>
        </table>
      </div>
      <div class="tolvo-table-pages">
        <TolvoIconButton icon="arrow-left" disabled aria-label="Page précédente" />
        1/3
        <TolvoIconButton icon="arrow-right" aria-label="Page suivante" />
      </div>
    </div>
  );
}

/**
 * The table has a head and no body; the message is a sibling below it, so it needs no colspan to
 * take the full width.
 */
const Empty = () => (
  <div class="tolvo-table-container">
    <table class="tolvo-table" data-density="compact">
      <thead>
        <tr>
          <th>Date</th>
          <th>Libellé</th>
          <th data-align="right">Montant</th>
        </tr>
      </thead>
    </table>
    <div class="tolvo-table-message">Aucune donnée</div>
  </div>
);

const Tables = () => (
  <>
    <Ledger />
    <h2>Without rows</h2>
    <Empty />
  </>
);

export default { title: "Tables", component: Tables } satisfies Section;
