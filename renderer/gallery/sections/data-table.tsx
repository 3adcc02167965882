/*
 * Tries the data tables at several sizes: accounts grouped with their entries, a table of 1,284
 * entries, a narrow one, an empty one that is loading, and one of 100,000 rows. All entries come
 * from makeEntries, which computes them from their index, so the same count gives the same rows.
 * TolvoLocalDataTable is given rows and little else, whereas LongTable keeps sort and filters
 * itself and feeds TolvoDataTable the result.
 */
import { createMemo, createSignal, Show } from "solid-js";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { formatAmount } from "../../tables/amount";
import type { DataTableColumn } from "../../tables/data-table/columns";
import { TolvoDataTable } from "../../tables/data-table/data-table";
import type { DataTableGroup } from "../../tables/data-table/groups";
import { formatDisplay } from "../../tables/date-field/days";
import { applyColumnFilters, type ColumnFilters } from "../../tables/filters/filters";
import { TolvoLocalDataTable } from "../../tables/local-table/local-table";
import { type SortOrder, sortRows } from "../../tables/sort";
import type { Section } from "../section";
import "./data-table.css";

/**
 * An entry made here has either a debit or a credit, with null on the other side. The date is an
 * ISO day.
 */
type Entry = {
  date: string;
  piece: string | null;
  account: string;
  label: string;
  debit: number | null;
  credit: number | null;
};

const names = [
  "Moulins de Kerouzic, farine T65 tradition",
  "Coopérative des meuniers et semouliers du Trégor, blé noir",
  "Laiterie du Léguer, beurre et crème",
  "SCI de la place du Marché-au-Blé, loyer",
  "Téléphonie de l’Ouest",
  "Remise de chèques",
];
const accounts = [
  ["401000", "Fournisseurs"],
  ["512000", "Banque, compte courant professionnel"],
  ["601100", "Achats stockés, farines et céréales"],
  ["613200", "Locations immobilières"],
  ["626000", "Frais postaux et de télécommunications"],
] as const;

/** The same entries at each start, spread over the year. */
function makeEntries(count: number): Entry[] {
  return Array.from({ length: count }, (_, index) => {
    // The multiplier and the modulus share no factor, so up to 100,003 entries each get a
    // different spread. Index 1 gives 7919 and index 13 wraps round to 2944, which scatters
    // neighbouring rows over the year.
    const spread = (index * 7919) % 100_003;
    // Date.UTC carries surplus days into later months: 7919 % 364 is 275, so day 276 of January
    // becomes 3 October. At most day 364 is reached, so dates stay within 2026. Working in UTC
    // keeps toISOString from slipping to a neighbouring day.
    const day = new Date(Date.UTC(2026, 0, 1 + (spread % 364))).toISOString().slice(0, 10);
    // For a spread of 7919 this is 79.19 + 3 = 82.19. The added 3 keeps the amount above zero.
    const amount = (spread % 250_000) / 100 + 3;
    // Remainders of the one number choose the other fields. Since 5 decides both the missing piece
    // and the account, it is the entries of 401000 that have no piece. Multiples of 3 go to
    // credit, the rest to debit.
    return {
      date: day,
      piece: spread % 5 === 0 ? null : `FA-2026-${10_000 + spread}`,
      account: accounts[spread % accounts.length]?.[0] ?? "",
      label: names[spread % names.length] ?? "",
      debit: spread % 3 === 0 ? null : amount,
      credit: spread % 3 === 0 ? amount : null,
    };
  });
}

/**
 * Builds the debit and credit columns alike, the key being both the field read and the column’s
 * name.
 */
const amount = (key: "debit" | "credit", label: string): DataTableColumn<Entry> => ({
  key,
  label,
  align: "right",
  filter: { type: "number", min: 0 },
  // Compares with null instead of testing for truth, so an amount of 0 would still be printed as a
  // number.
  render: (row) =>
    row[key] === null ? <span class="tolvo-table-none">—</span> : formatAmount(row[key]),
});
const columns: DataTableColumn<Entry>[] = [
  {
    key: "date",
    label: "Date",
    filter: { type: "date" },
    render: (row) => formatDisplay(row.date),
  },
  { key: "piece", label: "Pièce", filter: { type: "text" } },
  { key: "account", label: "Compte", filter: { type: "select-auto" } },
  { key: "label", label: "Libellé", grow: true, filter: { type: "text" } },
  amount("debit", "Débit"),
  amount("credit", "Crédit"),
];

type Account = { account: string; title: string; debit: number; credit: number };

/**
 * The columns of the parent rows. The balance has no field in Account: it is worked out when the
 * cell is drawn, and comes out negative if credits exceed debits.
 */
const accountColumns: DataTableColumn<Account>[] = [
  { key: "account", label: "Compte" },
  { key: "title", label: "Intitulé", grow: true },
  { key: "debit", label: "Débit", align: "right", render: (row) => formatAmount(row.debit) },
  { key: "credit", label: "Crédit", align: "right", render: (row) => formatAmount(row.credit) },
  {
    key: "balance",
    label: "Solde",
    align: "right",
    render: (row) => formatAmount(row.debit - row.credit),
  },
];

function Ledger() {
  const entries = makeEntries(60);
  // A null side counts as 0, so the total stays a number even for an account without entries.
  const sum = (rows: Entry[], key: "debit" | "credit") =>
    rows.reduce((total, row) => total + (row[key] ?? 0), 0);
  // One group per account, in the order of the list, with the totals of its entries on the parent
  // row.
  const groups = accounts.map(([account, title]): DataTableGroup<Account, Entry> => {
    const children = entries.filter((entry) => entry.account === account);
    const parent = {
      account,
      title,
      debit: sum(children, "debit"),
      credit: sum(children, "credit"),
    };
    return { key: account, parent, children, level: 0 };
  });
  // Groups are found again by object identity, so the rows handed to groupedRows must be the very
  // parent objects, not copies; a copy would match nothing and drop out. The child columns leave
  // out the account, which the parent already shows, and the column that grows is also marked to
  // shrink.
  return (
    <TolvoLocalDataTable
      rows={groups.map((group) => group.parent)}
      columns={accountColumns}
      countLabel="compte"
      defaultSort="account"
      groupedRows={(rows) => rows.flatMap((row) => groups.filter((group) => group.parent === row))}
      childColumns={[
        columns
          .filter(({ key }) => key !== "account")
          .map((column) => ({ ...column, shrink: column.grow })),
      ]}
    />
  );
}

/** The 100,000 rows of a busy year on one page. */
function LongTable() {
  const entries = makeEntries(100_000);
  // An empty key means no sort, and the entries then keep the order in which they were made.
  const [sort, setSort] = createSignal<{ key: string; order: SortOrder }>({
    key: "",
    order: "asc",
  });
  const [filters, setFilters] = createSignal<ColumnFilters>({});
  // Sorting comes before filtering and has its own memo, so a change of filter does not sort the
  // 100,000 rows again.
  const sorted = createMemo(() =>
    sort().key ? sortRows(entries, sort().key, sort().order) : entries,
  );
  const rows = createMemo(() => applyColumnFilters(sorted(), filters(), columns));
  // A click on a new column sorts it ascending, a second click descending, a third ascending
  // again. The table gets the filtered rows as well as all entries, the latter unaffected by the
  // filters.
  return (
    <TolvoDataTable
      columns={columns}
      rows={rows()}
      allRows={entries}
      sort={sort().key}
      order={sort().order}
      onSort={(key) =>
        setSort({ key, order: sort().key === key && sort().order === "asc" ? "desc" : "asc" })
      }
      columnFilters={filters()}
      onColumnFilter={(key, value) => {
        // Takes the column’s old filter out into a new object, which the signal sees as a change.
        // An empty value then leaves the column without a filter; any other is put back under its
        // key.
        const { [key]: _, ...others } = filters();
        setFilters(value ? { ...others, [key]: value } : others);
      }}
    />
  );
}

function DataTables() {
  // The large table is created on request, so opening the section does not build its 100,000 rows.
  // Nothing sets this back to false, so the table stays until the section is left.
  const [isLong, setIsLong] = createSignal(false);
  return (
    <>
      <h2>Grouped, with its entries</h2>
      <div class="data-table-pane">
        <Ledger />
      </div>
      <h2>Entries, with filters and pages</h2>
      <div class="data-table-pane">
        <TolvoLocalDataTable
          rows={makeEntries(1284)}
          columns={columns}
          countLabel="écriture"
          onRowClick={() => {}}
        />
      </div>
      <h2>Narrow, and nothing to show</h2>
      <div class="data-table-pair">
        <TolvoDataTable columns={columns} rows={makeEntries(8)} />
        <TolvoDataTable columns={columns} rows={[]} loading />
      </div>
      <h2>100,000 rows</h2>
      <Show
        when={isLong()}
        fallback={
          <button type="button" class="tolvo-canon-btn" onClick={() => setIsLong(true)}>
            <OutlineIcon name="table" /> Show them
          </button>
        }
      >
        <div class="data-table-pane" id="long-table">
          <LongTable />
        </div>
      </Show>
    </>
  );
}

export default { title: "Data table", component: DataTables } satisfies Section;
