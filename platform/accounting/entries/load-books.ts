/*
 * Gathers in a few queries what the booking rules look up, and hands it over as plain functions
 * and sets that need no further access to the database. Parties, owners, assets and deposits are
 * loaded for the given pieces and hold for any day. Company, employer and chart depend on the day,
 * so they are worked out again from the loaded data each time another day is asked for.
 */
import type { Reader } from "../core/database";
import type { TiesOf } from "../core/ties";
import { type CompanyFacts, companyOn } from "../pieces/company-facts";
import type { Piece } from "../pieces/facts";
import type { Day } from "../records/days";
import { groupBy } from "../records/group";
import { plainName } from "../records/names";
import { isOfFormerBooks } from "../records/pieces";
import { loadChart, meaningsFor } from "./load-chart";
import { employerOf, loadStaff } from "./load-employer";
import type { Books } from "./rules/piece";

/** What the rules need to know to book these pieces. */
export async function loadBooks(
  tx: Reader,
  pieces: readonly Piece[],
  company: CompanyFacts | undefined,
): Promise<Books> {
  const staff = await loadStaff(tx, company);
  const chart = await loadChart(tx);
  const exercises = await tx.all<{ start: Day }>(
    `SELECT start_date AS start FROM period WHERE type = 'EXERCICE'`,
  );
  const founding = await tx.first<{ day: Day | null }>("SELECT founding_day() AS day");
  const first = founding?.day;
  const lasting = {
    // Days before the founding are moved to the founding day; without one, days stay as they are.
    dayOf: (day: Day) => (first && day < first ? first : day),
    firstDays: new Set(exercises.map(({ start }) => start)),
    ...(await loadParties(tx, pieces)),
    ...(await loadOwners(tx, pieces)),
    ...(await loadAssets(tx, pieces)),
    ...(await loadDeposits(tx, pieces)),
  };
  // Each result carries this function too, so the rules can go from one day to another without
  // loading again.
  const on = (day: Day | undefined): Books => {
    const then = companyOn(company, day);
    const employer = employerOf(staff, then, day);
    return {
      ...lasting,
      on,
      company: then,
      employer,
      chart: chart.meaning(meaningsFor(employer, then)),
    };
  };
  return on(undefined);
}

const writtenIn = (pieces: readonly Piece[]) =>
  pieces.flatMap(({ facts }) => (facts.kind === "entry" ? facts.lines : []));

/** Entries written by hand name third parties, and so do the texts of former books: these need all of them. */
async function loadParties(
  tx: Reader,
  pieces: readonly Piece[],
): Promise<Pick<Books, "nameOf" | "idOf">> {
  const parties = await tx.all<{ id: string; name: string }>(
    `SELECT id, name FROM third_party WHERE id = ANY ($1) OR $2 ORDER BY created_at, id`,
    [
      pieces.flatMap(({ thirdPartyId }) => thirdPartyId ?? []),
      writtenIn(pieces).some(({ thirdParty }) => thirdParty) ||
        pieces.some(({ nature }) => isOfFormerBooks(nature)),
    ],
  );
  // The second condition of the query is a plain yes or no: if true, it lets in all parties, not
  // just those of the pieces.
  const names = new Map(parties.map(({ id, name }) => [id, name]));
  // A map keeps the last of equal keys, so the order is reversed to let the oldest of several
  // parties with the same plain name win.
  const ids = new Map(parties.toReversed().map(({ id, name }) => [plainName(name), id]));
  return {
    nameOf: (id) => names.get(id ?? ""),
    idOf: (name) => ids.get(plainName(name ?? "")) ?? null,
  };
}

/** Of the invoices that entries written by hand end. */
async function loadOwners(tx: Reader, pieces: readonly Piece[]): Promise<Pick<Books, "partyOf">> {
  const settled = writtenIn(pieces).flatMap(({ settles }) => settles ?? []);
  // Without settled invoices the query is spared, and no invoice has an owner.
  if (settled.length === 0) return { partyOf: () => undefined };
  const invoices = await tx.all<{ id: string; party: string | null }>(
    "SELECT id, third_party_id AS party FROM document WHERE id = ANY ($1)",
    [settled],
  );
  const owners = new Map(invoices.map(({ id, party }) => [id, party]));
  // Null stands for an invoice without a party, undefined for one that wasn't loaded.
  return { partyOf: (id) => owners.get(id ?? "") };
}

async function loadAssets(tx: Reader, pieces: readonly Piece[]): Promise<Pick<Books, "assetsOf">> {
  const recorded = await tx.all<{
    piece: string;
    account: string;
    lines: readonly number[] | null;
  }>(
    `SELECT source_doc_id AS piece, account_code AS account, metadata #> '{bill,lines}' AS lines
     FROM fixed_asset WHERE source_doc_id = ANY ($1) ORDER BY created_at, id`,
    [pieces.map(({ id }) => id)],
  );
  // One piece may have several assets, kept in the order they were recorded.
  const assets = groupBy(recorded, ({ piece }) => piece);
  return { assetsOf: (id) => assets.get(id) ?? [] };
}

async function loadDeposits(
  tx: Reader,
  pieces: readonly Piece[],
): Promise<Pick<Books, "deductedBefore">> {
  const named = pieces.flatMap(({ answers }) => answers.advance_to_deduct?.about ?? []);
  if (named.length === 0) return { deductedBefore: () => undefined };
  // The share is a percentage: 0 where the VAT was marked as not deductible, else the stored
  // share, or 100 if there is none.
  const deposits = await tx.all<{ id: string; share: number }>(
    `SELECT id, CASE WHEN (metadata #>> '{qualification,tva_deductible}')::boolean IS FALSE THEN 0
       ELSE coalesce((metadata #>> '{qualification,vat_share}')::numeric, 100) END AS share
     FROM document WHERE id = ANY ($1) AND nature = 'ACOMPTE_FOURNISSEUR' ORDER BY doc_date, id`,
    [named],
  );
  // Where a piece names several deposits, the earliest by date gives the share. It is undefined if
  // none of those named is a supplier deposit.
  return {
    deductedBefore: ({ answers }) =>
      deposits.find(({ id }) => answers.advance_to_deduct?.about?.includes(id))?.share,
  };
}

/** An entry that ends an invoice follows its third party, and what is left of the invoice follows the entry. */
export const writtenOffTies: TiesOf = (changed) => [
  [
    changed.telling("document", "third_party_id").ids,
    `SELECT source_doc_id FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
     WHERE settled_doc_id = ANY ($) AND decision = 'PENDING'`,
  ],
  [
    changed.telling("journal_entry_header", "decision").ids,
    "SELECT settled_doc_id FROM journal_entry_line WHERE header_id = ANY ($)",
  ],
];
