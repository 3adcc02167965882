/*
 * Shows the movements of a bank statement with their accounting state, and the lines of each entry
 * beneath its movement. Rows are derived from the document detail: each movement is paired with
 * its entry, and the linked pieces decide whether it was reversed and which action is left. A
 * click either approves the entry, once nothing holds it back, or opens the question that precedes
 * a reversal. Both ways share one task, whose running state disables the action buttons of the
 * whole table.
 */
import { Show } from "solid-js";
import type { DocumentDetail } from "../../../platform/accounting/records/document-detail";
import type { EntryLine } from "../../../platform/accounting/records/entries";
import { type Nature, natureLabel } from "../../../platform/accounting/records/labels";
import { toEuros, total } from "../../../platform/accounting/records/money";
import { useDatabase } from "../../data/context";
import { tellFailure } from "../../forms/failure";
import { createTask } from "../../forms/task";
import { tellChange } from "../../forms/tell-change";
import { TolvoIconButton } from "../../kit/button/tolvo-icon-button";
import { showToast } from "../../kit/toast/toast";
import { formatAmount } from "../../tables/amount";
import { TolvoLocalDataTable } from "../../tables/local-table/local-table";
import { sortLinesForDisplay } from "../entries/entry-lines";
import { createEntryReversal, REVERSE_ENTRY } from "../entry-reversal";
import { PieceLink } from "../piece-link";
import { sideAmount } from "../records/amounts";
import {
  entriesTakenBack,
  linkedPieces,
  statementAccountingProgress,
  statementAccountingRow,
  statementBankEntryForTransaction,
  statementTransactionAccountingStatus,
} from "../records/statement";
import { createKeptRows } from "./kept-rows";
import { stateColumn, statementColumns, toldInStatement } from "./statement-columns";
import { StatementFigures } from "./statement-figures";

/**
 * The keys are the action kinds that statementAccountingRow returns; a new kind there needs a
 * label and an icon here.
 */
const actions = {
  approve: { label: "Valider l'écriture", icon: "check" },
  reverse: { label: REVERSE_ENTRY, icon: "rotate-ccw" },
} as const;

/** The entries of a statement's movements, each with its lines, to be approved or taken back alone. */
export function AccountingTable(props: {
  readonly detail: DocumentDetail;
  /** Asked before an entry becomes final: what stands against it. */
  readonly heldBackBy: () => Promise<string | undefined>;
}) {
  const database = useDatabase();
  const task = createTask();
  // Reversals run on the same task as approvals, so while one is under way the buttons for the
  // other are disabled too.
  const reversal = createEntryReversal(task);
  // A function rather than a value, so that each reader follows props.detail when it changes;
  // Solid wouldn't track a copy taken once at setup.
  const movements = () => props.detail.bank_transactions;
  const rows = createKeptRows(() => {
    const { journal_entries } = props.detail;
    // Gathered once for all rows, from parents and children alike, since a reversal may be linked
    // in either direction.
    const linked = linkedPieces(props.detail);
    return movements().map((movement) => {
      // Matched by the movement's header_id first, then by the entry's source_txn_id. It may be
      // undefined, and the row then has no lines and no journal.
      const entry = statementBankEntryForTransaction(movement, journal_entries);
      const { id, operation_date: date, label, amount, clearing_doc } = movement;
      const { unfinished_doc_id: unfinished } = movement;
      const lines = sortLinesForDisplay(entry?.lines ?? []);
      return {
        id,
        date,
        label,
        amount,
        lines,
        clearing_doc,
        unfinished,
        journal: entry?.header.journal_code,
        ...statementAccountingRow(movement, entry, linked),
      };
    });
  });
  // Taken from the builder above, so a field added there reaches the columns without a second
  // declaration.
  type Row = ReturnType<typeof rows>[number];
  type Action = NonNullable<Row["action"]>;
  // The summary sets approved against posted, not against the total: of 4 movements with 3 posted
  // and 2 approved it shows 3/4 and 2/3. With nothing posted it shows 0 instead of 0/0.
  const progress = () => statementAccountingProgress(movements());
  // Adds up movement amounts, not entry lines. Money in and money out both count as positive, so
  // -30 and 20 make 50. Rejected entries are included, as they are in the posted count.
  const posted = () => {
    const booked = movements().filter(
      (one) => statementTransactionAccountingStatus(one) !== "unposted",
    );
    return toEuros(total(booked.map(({ amount }) => Math.abs(amount))));
  };

  const approve = (header_id: string) =>
    task.start(async () => {
      // Asked at the click and awaited before the change is sent, so the answer reflects the
      // present state. A reason ends the task with a message, and APPROVE_ENTRY isn't called.
      const reason = await props.heldBackBy();
      if (reason) return tellFailure(reason);
      const answer = await tellChange(database, ({ callAction }) =>
        callAction("accounting_action", "APPROVE_ENTRY", { header_id }),
      );
      // The success message depends on a truthy answer; without one nothing is announced here.
      if (answer) showToast({ variant: "success", title: "Écriture validée" });
    });
  function act(transaction: Row, { headerId: header_id, kind }: Action) {
    // Approval goes ahead without a confirmation dialog; heldBackBy is what can stop it. void
    // drops the result, as the click has no use for it.
    if (kind === "approve") return void approve(header_id);
    // Counted before asking, so the question can say how much is undone. Two approved entries not
    // yet reversed plus a paired transfer give 3.
    const count = entriesTakenBack(transaction, props.detail);
    reversal.ask(REVERSE_ENTRY, { header_id, count, transaction });
  }
  return (
    <div class="statement-table">
      <TolvoLocalDataTable<Row, EntryLine>
        rows={rows()}
        defaultSort="state"
        countLabel="opération"
        searchPlaceholder="Rechercher dans la comptabilité..."
        emptyMessage={
          movements().length > 0 ? "Aucun résultat" : "Aucune opération bancaire sur ce relevé"
        }
        searchText={(row) =>
          [
            ...[toldInStatement(row), row.state, row.journal],
            ...row.lines.flatMap((line) => [line.account_code, line.label]),
          ].join(" ")
        }
        summary={
          <StatementFigures
            figures={[
              ["Comptabilisées", `${progress().posted}/${progress().total}`],
              [
                "Validées",
                progress().posted > 0 ? `${progress().approved}/${progress().posted}` : "0",
              ],
              ["Écritures BQ", formatAmount(posted())],
            ]}
          />
        }
        groupedRows={(shown) =>
          shown.map((row) => ({ key: row.id, parent: row, children: row.lines, level: 0 }))
        }
        childColumns={[
          [
            { key: "account_code", label: "Compte" },
            { key: "label", label: "Libellé", grow: true, shrink: true },
            {
              key: "debit",
              label: "Débit",
              align: "right",
              // Each line has a debit and a credit side, and both columns use the same formatter
              // so that they read alike.
              render: ({ debit }) => sideAmount(debit),
            },
            {
              key: "credit",
              label: "Crédit",
              align: "right",
              render: ({ credit }) => sideAmount(credit),
            },
          ],
        ]}
        columns={[
          ...statementColumns,
          {
            ...stateColumn,
            // Replaces the render spread in from stateColumn but calls it first, so the state
            // looks as it does elsewhere and the journal code follows when there is an entry.
            render: (row) => (
              <>
                {stateColumn.render(row)}
                <Show when={row.journal}>
                  {(code) => <small class="statement-quiet statement-journal">{code()}</small>}
                </Show>
              </>
            ),
          },
          {
            key: "reversalId",
            class: "statement-told",
            label: "Pièce liée",
            sortable: false,
            // The links are independent and can appear together. reversalId is also set for a
            // reversal still awaiting its decision, so its piece can be opened before it is
            // approved.
            render: ({ reversalId, clearing_doc, unfinished }) => (
              <>
                <Show when={unfinished}>
                  {(doc_id) => <PieceLink docId={doc_id()}>Pièce à compléter</PieceLink>}
                </Show>
                <Show when={clearing_doc}>
                  {(piece) => <PieceLink docId={piece().id}>{clearingLabel(piece())}</PieceLink>}
                </Show>{" "}
                <Show when={reversalId}>
                  {(doc_id) => <PieceLink docId={doc_id()}>OD contrepassation</PieceLink>}
                </Show>
              </>
            ),
          },
          {
            key: "__actions",
            class: "statement-menu",
            label: "",
            align: "center",
            sortable: false,
            // No action leaves the cell empty, for example once a reversal exists or while a
            // movement waits on 471 without an approved entry.
            render: (row) => (
              <Show when={row.action}>
                {(possible) => {
                  const { label, icon } = actions[possible().kind];
                  return (
                    <TolvoIconButton
                      icon={icon}
                      aria-label={label}
                      title={label}
                      disabled={task.running()}
                      onClick={() => act(row, possible())}
                    />
                  );
                }}
              </Show>
            ),
          },
        ]}
      />
    </div>
  );
}

/**
 * An OD in this place is named by its role of clearing the movement; other natures keep their
 * usual label. It is called at render time, after the module has loaded, so it can stand below the
 * component.
 */
const clearingLabel = ({ nature }: { readonly nature: Nature }) =>
  nature === "OD" ? "OD débouclage" : natureLabel(nature);
