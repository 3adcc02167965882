/*
 * Gathers everything known of one piece into a single answer. The document row is read first,
 * since it refuses an unknown id and holds the keys of file, party and bank account by which other
 * rows are found. Entries, movements and settlements come from their own loaders, and the rest
 * from queries here. Missing single rows become null and missing lists stay empty, so that readers
 * find the same fields for any piece.
 */
import type { Reader } from "../core/database";
import { notFound } from "../core/refusal";
import type { Answer } from "../core/tool";
import { chargedVatOn, loadCompany } from "../pieces/company-facts";
import { loadPieces } from "../pieces/load";
import type { Day } from "../records/days";
import { groupBy } from "../records/group";
import { loadEntries } from "./entries";
import { loadMovements } from "./movements";
import { loadReconciliations } from "./reconciliations";

/**
 * The query returns all columns of the document and the answer passes them on; only those that the
 * code here reads are typed.
 */
interface DocumentRow {
  readonly source_file_id: string | null;
  readonly third_party_id: string | null;
  readonly amount: number | null;
  readonly blocking_reasons: readonly unknown[] | null;
  readonly sections: unknown;
  readonly doc_date: Day | null;
  readonly metadata: {
    readonly qualification?: { readonly tva_deductible: boolean };
    /**
     * Only its presence matters here: it decides whether the piece is loaded a second time with
     * its answers applied.
     */
    readonly answers?: unknown;
    readonly bank_account_id?: string;
  };
}

/** Everything that the pages show of one piece. Each field is there, even when it is empty. */
export async function loadDetail(tx: Reader, id: string): Promise<Answer> {
  // The balance view has the first word on what is left to pay. Otherwise the open balance of a
  // counted invoice is used with the sign of its amount: an amount of -120 with 50 open gives -50.
  // A piece in neither view gets null.
  const document = await tx.first<DocumentRow>(
    `SELECT document.*, coalesce(balance.left_to_pay, sign(counted.amount) * counted.open_balance) AS left_to_pay,
       counts_elsewhere(document)
     FROM document LEFT JOIN v_open_doc_balance balance ON balance.id = document.id
     LEFT JOIN v_counted_invoice counted ON counted.id = document.id WHERE document.id = $1`,
    [id],
  );
  if (!document) throw notFound("Document introuvable");
  const { source_file_id, third_party_id, amount } = document;
  const file = await rowOrNull(tx, "SELECT * FROM source_file WHERE id = $1", source_file_id);
  // What was answered stands among the data, where it can be put right.
  const [answered] = document.metadata.answers ? await loadPieces(tx, [id]) : [];
  // The stored extract is replaced only when there is a file and the answers produced data;
  // otherwise it is shown as read. Metadata is passed through unless the company charged no VAT on
  // the day of the piece.
  return {
    document: {
      ...document,
      amount_eur: amount,
      amount_currency: "EUR",
      blocking_reasons: document.blocking_reasons ?? [],
      metadata: (await chargedVat(tx, document))
        ? document.metadata
        : withoutVat(document.metadata),
    },
    source_file: file && { ...file, ...(answered?.data && { extract_json: answered.data }) },
    third_party: await rowOrNull(
      tx,
      `SELECT *, (SELECT count(*)::int FROM document WHERE third_party_id = $1) AS piece_count
       FROM third_party WHERE id = $1`,
      third_party_id,
    ),
    bank_account: await rowOrNull(
      tx,
      "SELECT id, label, bank_name, iban FROM bank_account WHERE id = $1",
      document.metadata.bank_account_id ?? null,
    ),
    journal_entries: await loadEntries(tx, id),
    bank_transactions: await loadMovements(tx, id),
    commitments: await loadCommitments(tx, id),
    fixed_assets: await loadFixedAssets(tx, id),
    sold_assets: await tx.all(
      "SELECT id, label FROM fixed_asset WHERE metadata->>'sold_by' = $1 ORDER BY label, id",
      [id],
    ),
    reconciliation_groups: await loadReconciliations(tx, id),
    source_attachments: await tx.all(
      `SELECT original.filename, original.storage_url, 'ATTACHMENT' AS kind, original.type,
         original.created_at
       FROM source_file file JOIN source_file original ON original.id = file.parent_id
       WHERE file.id = $1`,
      [source_file_id],
    ),
    linked_ods: {
      parents: await loadLinked(tx, id, "parent_id", "child_id"),
      children: [
        ...(await loadLinked(tx, id, "child_id", "parent_id")),
        ...(await loadClearing(tx, id)),
      ],
    },
    sections: document.sections,
  };
}

/**
 * The day matters because the same company may charge VAT at one time and not at another. A piece
 * without a date passes undefined.
 */
async function chargedVat(tx: Reader, { doc_date }: DocumentRow): Promise<boolean> {
  return chargedVatOn(await loadCompany(tx), doc_date ?? undefined);
}

/** Rules on VAT say nothing of a company that gets none back. */
function withoutVat({ qualification, ...others }: DocumentRow["metadata"]) {
  // Works on copies and forces only tva_deductible to false; the other fields of the qualification
  // stay. Without a qualification none is made up.
  return qualification
    ? { ...others, qualification: { ...qualification, tva_deductible: false } }
    : others;
}

/**
 * A null id skips the query. A row that isn't found becomes null rather than undefined, because
 * JSON would drop an undefined field.
 */
async function rowOrNull(tx: Reader, sql: string, id: string | null): Promise<object | null> {
  return id === null ? null : ((await tx.first(sql, [id])) ?? null);
}

async function loadCommitments(tx: Reader, documentId: string) {
  const commitments = await tx.all<{ id: string }>(
    "SELECT * FROM commitment WHERE source_doc_id = $1 ORDER BY start_date, id",
    [documentId],
  );
  // One query fetches the instalments of all commitments; with no commitment the list of ids is
  // empty and matches nothing.
  const schedule = groupBy(
    await tx.all<{ commitment_id: string }>(
      `SELECT commitment_id, due_date, amount, paid_at FROM commitment_schedule
       WHERE commitment_id = ANY ($1) ORDER BY due_date, id`,
      [commitments.map(({ id }) => id)],
    ),
    (instalment) => instalment.commitment_id,
  );
  return commitments.map((commitment) => {
    const instalments = schedule.get(commitment.id) ?? [];
    // Both names share one array, so a change to one would show in the other.
    return { ...commitment, schedule: instalments, echeances: instalments };
  });
}

async function loadFixedAssets(tx: Reader, documentId: string) {
  const assets = await tx.all<{ id: string }>(
    "SELECT * FROM fixed_asset WHERE source_doc_id = $1 ORDER BY acquisition_date, id",
    [documentId],
  );
  // As with commitments, the yearly or shorter parts of all assets come in one query and are then
  // handed out by asset id; an asset without any gets an empty list.
  const schedule = groupBy(
    await tx.all<{ fixed_asset_id: string }>(
      `SELECT fixed_asset_id, period_start, period_end, amount, posted_header_id
       FROM depreciation_schedule WHERE fixed_asset_id = ANY ($1) ORDER BY period_start`,
      [assets.map(({ id }) => id)],
    ),
    (part) => part.fixed_asset_id,
  );
  return assets.map((asset) => ({ ...asset, schedule: schedule.get(asset.id) ?? [] }));
}

/**
 * Column names can't be bound as parameters and are written into the SQL text, so this type limits
 * them to the two ends of a link.
 */
type End = "parent_id" | "child_id";

/** Pieces at the other end of this one's links, with the decision on their entries. */
function loadLinked(tx: Reader, documentId: string, other: End, own: End): Promise<object[]> {
  // One rejected entry makes the whole piece REJECTED, and APPROVED needs all of them. One
  // approved and one pending give null, as does a piece without entries. To get parents, the other
  // end is parent_id and the own end child_id; children are read the other way round.
  return tx.all(
    `SELECT document.id, nature, kind, stage, doc_date, amount, reversal_of_header_id,
       (SELECT CASE WHEN bool_or(decision = 'REJECTED') THEN 'REJECTED'
                    WHEN bool_and(decision = 'APPROVED') THEN 'APPROVED' END
        FROM journal_entry_header WHERE source_doc_id = document.id) AS decision
     FROM document_link JOIN document ON document.id = ${other}
     WHERE ${own} = $1 ORDER BY doc_date, document_link.id`,
    [documentId],
  );
}

/** Entries that ended some of an invoice without a payment: a discount, or what nobody will pay. */
function loadClearing(tx: Reader, documentId: string): Promise<object[]> {
  // Starts from the lines that settle this piece and gives one row for each piece that wrote them.
  // Debits and credits are netted before the sign is dropped, so 120 debited and 20 credited show
  // as 100. The decision is APPROVED only when it holds for all these lines, else null.
  return tx.all(
    `SELECT document.id, nature, 'CLEARING' AS kind, stage, doc_date,
       abs(sum(debit - credit)) AS amount, NULL AS reversal_of_header_id,
       CASE WHEN bool_and(decision = 'APPROVED') THEN 'APPROVED' END AS decision
     FROM journal_entry_line JOIN standing_entries() entry ON entry.id = header_id
     JOIN document ON document.id = source_doc_id
     WHERE settled_doc_id = $1 GROUP BY document.id ORDER BY doc_date, document.id`,
    [documentId],
  );
}
