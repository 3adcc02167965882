import type { Reader } from "../core/database";
import { Refusal } from "../core/refusal";
import type { TiesOf } from "../core/ties";
import { closedPeriod, isFiled, isInClosedExercise, ofDay, refuseClosed } from "../periods/locks";
import { type CompanyFacts, companyOn } from "../pieces/company-facts";
import type { Piece } from "../pieces/facts";
import type { Day } from "../records/days";
import { groupBy } from "../records/group";
import { plainName } from "../records/names";
import { isOfFormerBooks } from "../records/pieces";
import { loadChart, meaningsFor } from "./load-chart";
import { employerOf, loadStaff } from "./load-employer";
import { bearsVat, type Entry } from "./rules/entry";
import type { Books } from "./rules/piece";

/** What the rules need to know to book these pieces. */
export async function loadBooks(
  tx: Reader,
  pieces: readonly Piece[],
  company: CompanyFacts | undefined,
): Promise<Books> {
  const written = pieces.flatMap(({ facts }) => (facts.kind === "entry" ? facts.lines : []));
  const settled = written.flatMap(({ settles }) => settles ?? []);
  const owners = new Map(
    (settled.length > 0
      ? await tx.all<{ id: string; party: string | null }>(
          "SELECT id, third_party_id AS party FROM document WHERE id = ANY ($1)",
          [settled],
        )
      : []
    ).map(({ id, party }) => [id, party]),
  );
  const parties = await tx.all<{ id: string; name: string }>(
    `SELECT id, name FROM third_party WHERE id = ANY ($1) OR $2 ORDER BY created_at, id`,
    [
      pieces.flatMap(({ thirdPartyId }) => thirdPartyId ?? []),
      written.some(({ thirdParty }) => thirdParty) ||
        pieces.some(({ nature }) => isOfFormerBooks(nature)),
    ],
  );
  const names = new Map(parties.map(({ id, name }) => [id, name]));
  const ids = new Map(parties.toReversed().map(({ id, name }) => [plainName(name), id]));
  const assets = groupBy(
    await tx.all<{ piece: string; account: string; lines: readonly number[] | null }>(
      `SELECT source_doc_id AS piece, account_code AS account, metadata #> '{bill,lines}' AS lines
       FROM fixed_asset WHERE source_doc_id = ANY ($1) ORDER BY created_at, id`,
      [pieces.map(({ id }) => id)],
    ),
    ({ piece }) => piece,
  );
  const named = pieces.flatMap(({ answers }) => answers.advance_to_deduct?.about ?? []);
  const deposits = named.length > 0 ? await loadDeposits(tx, named) : [];
  const staff = await loadStaff(tx, company);
  const chart = await loadChart(tx);
  const exercises = await tx.all<{ start: Day }>(
    `SELECT start_date AS start FROM period WHERE type = 'EXERCICE'`,
  );
  const founding = await tx.first<{ day: Day | null }>("SELECT founding_day() AS day");
  const first = founding?.day;
  const lasting = {
    dayOf: (day: Day) => (first && day < first ? first : day),
    firstDays: new Set(exercises.map(({ start }) => start)),
    nameOf: (id: string | null) => names.get(id ?? ""),
    idOf: (name: string | undefined) => ids.get(plainName(name ?? "")) ?? null,
    partyOf: (pieceId: string | undefined) => owners.get(pieceId ?? ""),
    assetsOf: (id: string) => assets.get(id) ?? [],
    deductedBefore: ({ answers }: Piece) =>
      deposits.find(({ id }) => answers.advance_to_deduct?.about?.includes(id))?.share,
  };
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

const loadDeposits = (tx: Reader, ids: readonly string[]) =>
  tx.all<{ id: string; share: number }>(
    `SELECT id, CASE WHEN (metadata #>> '{qualification,tva_deductible}')::boolean IS FALSE THEN 0
       ELSE coalesce((metadata #>> '{qualification,vat_share}')::numeric, 100) END AS share
     FROM document WHERE id = ANY ($1) AND nature = 'ACOMPTE_FOURNISSEUR' ORDER BY doc_date, id`,
    [ids],
  );

/** The exercise of an entry; refuses days without one and closed periods. */
export async function exerciseFor(tx: Reader, { date, lines }: Entry): Promise<string> {
  const found = await exerciseOf(tx, date);
  if (!found) throw new Refusal("Aucun exercice ne contient la date de cette écriture.");
  if (found.locked) await refuseClosed(tx, date, bearsVat(lines));
  return found.id;
}

const exerciseOf = ofDay("exercise", (tx, date) =>
  tx.first<{ id: string; locked: boolean }>(
    `SELECT id, EXISTS (SELECT 1 FROM period closed WHERE closed.stage = 'closed'
       AND $1 BETWEEN closed.start_date AND closed.end_date) AS locked
     FROM period WHERE type = 'EXERCICE' AND $1 BETWEEN start_date AND end_date`,
    [date],
  ),
);

/** Moves an entry out of a closed period: what is learnt later is booked later. */
export async function onOpenDay(tx: Reader, entry: Entry, later?: Day | null): Promise<Entry> {
  const isLate =
    (await closedPeriod(tx, entry.date, bearsVat(entry.lines))) ||
    (await isInClosedExercise(tx, entry.date));
  if (!isLate) return entry;
  const today = await tx.first<{ day: Day }>("SELECT current_date AS day");
  return { ...entry, date: later ?? today?.day ?? entry.date };
}

/**
 * The day of what takes back or corrects an entry. One of a month that isn't declared, or of an earlier year
 * that is still open, is better corrected on its own day: else that month or year would go on counting it.
 */
export const dayWithinReach = ofDay(
  "within reach",
  async (tx, day, hasVat: boolean, later: Day): Promise<Day> => {
    // What stands in a coming month or year is taken back there.
    if (day >= later) return day;
    if (await closedPeriod(tx, day, hasVat)) return later;
    if (!hasVat) return day;
    const declared = await tx.first(
      `SELECT 1 FROM period exercise
     JOIN period vat ON vat.type = 'TVA' AND $1 BETWEEN vat.start_date AND vat.end_date
       AND ${isFiled("vat.id")}
     WHERE exercise.type = 'EXERCICE' AND $1 BETWEEN exercise.start_date AND exercise.end_date
       AND $2 <= exercise.end_date LIMIT 1`,
      [day, later],
    );
    return declared ? later : day;
  },
);
