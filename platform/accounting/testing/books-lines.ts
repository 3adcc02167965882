/*
 * Turns a company's books into sorted lines of text, so that two states can be compared as plain
 * lists of strings. Each SQL constant yields a single text column, and `select` strings them
 * together and sorts what comes back. `balancesOf` stops at balances and records, while `linesOf`
 * also splits the entries by day and journal, adds documents and periods, and appends what the
 * workflow status still asks for.
 */
import type { WorkflowPresentation } from "../records/workflow";
import type { TestBooks } from "./books";

/** What the entries come to, by the given columns. */
const entriesBy = (columns: string) => `
  SELECT concat_ws(' ', ${columns}, trim_scale(sum(debit - credit))) AS line
  FROM journal_entry_line line JOIN journal_entry_header header ON header.id = header_id
  LEFT JOIN third_party party ON party.id = third_party_id WHERE decision <> 'REJECTED'
  GROUP BY ${columns} HAVING sum(debit - credit) <> 0`;
/**
 * The key by which entries add up. `base_ht` is taken out of the metadata because entries that
 * differ only there would otherwise fall into separate groups. A debit of 120 and a credit of 120
 * under one key come to 0 and leave no line.
 */
const account = "account_code, party.name, fiscal_metadata - 'base_ht'";

/**
 * `concat_ws` skips nulls, so a movement without any reconciliation still gives its line. The
 * inner lists carry their own ORDER BY, since the same content must give the same text. Groups
 * without a `txn_id` can't be reached from a movement, hence the second branch.
 */
const records = `
  SELECT concat_ws(' ', 'movement', value_date, txn.label, txn.amount, account.label, (
    SELECT string_agg(concat_ws(' ', role, item.amount, nature, doc_date,
      item.metadata->>'direct_category'), ', ' ORDER BY item_no)
    FROM reconciliation_group recon JOIN reconciliation_item item ON group_id = recon.id
    LEFT JOIN document ON document.id = doc_id WHERE txn_id = txn.id))
  FROM bank_transaction txn LEFT JOIN bank_account account ON account.id = bank_account_id
  UNION ALL
  SELECT concat_ws(' ', 'paid outside the bank', source_kind, nature, doc_date, item.amount)
  FROM reconciliation_group recon JOIN reconciliation_item item ON group_id = recon.id
  JOIN document ON document.id = doc_id WHERE txn_id IS NULL
  UNION ALL
  SELECT concat_ws(' ', 'asset', label, account_code, acquisition_date, acquisition_amount, status,
    disposal_date, disposal_amount, (SELECT string_agg(concat_ws(' ', period_end, amount), ', '
      ORDER BY period_end) FROM depreciation_schedule WHERE fixed_asset_id = asset.id))
  FROM fixed_asset asset
  UNION ALL
  SELECT concat_ws(' ', 'contract', type, label, party.name, start_date, end_date, frequency,
    (SELECT string_agg(concat_ws(' ', due_date, amount), ', ' ORDER BY due_date)
     FROM commitment_schedule WHERE commitment_id = contract.id))
  FROM commitment contract LEFT JOIN third_party party ON party.id = third_party_id
  UNION ALL
  SELECT concat_ws(' ', 'account', label, iban, is_active) FROM bank_account
  UNION ALL
  SELECT concat_ws(' ', 'third party', role, name, registration_number, vat_number, country_code,
    address) FROM third_party
  UNION ALL
  SELECT concat_ws(' ', 'remembered', supplier, category, rule_key, rate) FROM qualification_pattern`;

/**
 * The file name is cut from the storage path and its folder kept: "a/b/x.pdf" becomes "a/b/".
 * Question codes are sorted, so the order in which they were raised makes no difference.
 */
const pieces = `
  SELECT concat_ws(' ', nature, doc_date, party.name, amount, stage, (
    SELECT string_agg(question->>'code', ' ' ORDER BY question->>'code')
    FROM jsonb_array_elements(blocking_reasons) AS question), regexp_replace(storage_url, '[^/]*$', ''))
  FROM document LEFT JOIN third_party party ON party.id = third_party_id
  JOIN source_file file ON file.id = source_file_id  UNION ALL
  SELECT concat_ws(' ', 'period', type, start_date, end_date, stage, managed_externally, (
    SELECT string_agg(concat_ws(' ', form_code, due_date, status), ', ' ORDER BY form_code, due_date)
    FROM fiscal_obligation WHERE period_id = period.id))
  FROM period`;

/**
 * The first part must name its column `line`, as `entriesBy` does, because a union takes its
 * column names from there. UNION ALL keeps duplicates, so something recorded twice shows up as two
 * lines.
 */
async function select(books: TestBooks, ...parts: readonly string[]): Promise<string[]> {
  const found = await books.rows<{ line: string }>(parts.join(" UNION ALL "));
  return found.map(({ line }) => line).sort();
}

/** Where the accounts and records stand, whatever was approved and taken back on the way. */
export const balancesOf = (books: TestBooks) => select(books, entriesBy(account), records);

/** All that a way through the books may leave behind, in lines that hold neither ids nor moments. */
export async function linesOf(books: TestBooks): Promise<string[]> {
  const day = "to_char(entry_date, 'MM-DD')";
  const found = await select(books, entriesBy(`${day}, journal_code, ${account}`), records, pieces);
  const { presentation } = await books.done("workflow_status", { scope: "global" });
  const { quick_actions, soon, later, watch, blocked } = (presentation as WorkflowPresentation)
    .action_plan;
  const plan = new Map<string, string[]>();
  // The five lists are merged, so an action that only moves from one to another changes nothing.
  // Equal titles share one line, with "company" standing in for a missing label.
  for (const action of [...quick_actions, ...soon, ...later, ...watch, ...blocked]) {
    const periods = plan.get(action.title) ?? [];
    plan.set(action.title, [...periods, action.business_scope.label ?? "company"]);
  }
  const toDo = [...plan].map(
    ([title, periods]) => `to do: ${title} (${periods.sort().join(", ")})`,
  );
  return [...found, ...toDo.sort()];
}
