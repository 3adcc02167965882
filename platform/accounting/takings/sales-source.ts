import { anyOf, json, type Transaction } from "../core/database";
import type { Piece } from "../pieces/facts";
import type { Day } from "../records/days";
import { type SourceAnswer, type SourceKind, withAnswer } from "../records/sales-sources";
import { isOfTill } from "../records/settling";
import { type ReadSource, readSource, wordsThatTell } from "./read-source";

interface KnownSource {
  readonly id: string;
  readonly name: string;
  readonly kind: SourceKind;
  readonly known_as: readonly string[];
  readonly known_kinds: readonly SourceKind[];
}

const isOfKind = ({ kind, known_kinds }: KnownSource, read: ReadSource) =>
  kind === read.kind || known_kinds.includes(read.kind);

const wordsOf = ({ known_as }: KnownSource) => known_as.map(wordsThatTell);

/** A till without a number is the first. */
const numberIn = (words: readonly string[]) => words.find((word) => /^[2-9]$/.test(word));
const withoutFirst = (words: readonly string[]) => words.filter((word) => word !== "1");

/** Two that share a bank or a word are two: a terminal, and the shop on the net. */
function isSame(source: KnownSource, read: ReadSource): boolean {
  if (!isOfKind(source, read)) return false;
  // Who reads its papers is told how the books call it.
  if (source.name && source.name === read.name) return true;
  const named = withoutFirst(read.words);
  return wordsOf(source).some((known) => {
    const words = withoutFirst(known);
    const shared = words.filter((word) => named.includes(word)).length;
    return (
      numberIn(words) === numberIn(named) &&
      (2 * shared > Math.max(words.length, named.length) || words.length + named.length === 0)
    );
  });
}

/**
 * The only one of its kind goes on, though its papers call it a little otherwise: unless it has another name, or tells of
 * these days already.
 */
async function findGoingOn(
  tx: Transaction,
  known: readonly KnownSource[],
  { id, read }: { readonly id: string; readonly read: ReadSource },
): Promise<KnownSource | undefined> {
  const [only, another] = known.filter((source) => isOfKind(source, read));
  const isOther =
    only &&
    wordsOf(only).every(
      (words) =>
        numberIn(words) !== numberIn(read.words) ||
        // Who reads "Caisse 1" after a till with a name means the same one, but not who reads "Terrasse" after "Caisse 1".
        (words.length > 0 &&
          withoutFirst(read.words).length > 0 &&
          !words.some((word) => read.words.includes(word))),
    );
  if (!only || another || isOther) return undefined;
  const told = await tx.first<{ readonly goes_on: boolean | null }>(
    `SELECT NOT bool_or(sold_until >= coalesce($3::date, $4) AND coalesce(sold_from, sold_until) <= $4) AS goes_on
     FROM document WHERE sales_source_id = $1 AND id <> $2 AND counts(document)`,
    [only.id, id, read.from ?? null, read.until ?? null],
  );
  if (!told?.goes_on) return undefined;
  const known_as = [...only.known_as, read.words.join(" ")];
  await tx.update("sales_source", only.id, { known_as });
  return { ...only, known_as };
}

interface Named {
  readonly id: string;
  readonly source: string;
  readonly from: Day | null;
  readonly until: Day | null;
}

/** Papers that add up sales name what they come from, and the days that they tell of. */
export async function nameSources(tx: Transaction, pieces: readonly Piece[]): Promise<void> {
  const papers = pieces.flatMap(({ id, nature, facts }) =>
    nature === "FACTURE_CLIENT" && facts.kind === "invoice" && isOfTill(facts.receiver?.name)
      ? [{ id, read: readSource(facts) }]
      : [],
  );
  await tx.run(
    `UPDATE document SET sales_source_id = NULL, sold_from = NULL, sold_until = NULL
     WHERE id = ${anyOf("$1")} AND sales_source_id IS NOT NULL`,
    [pieces.flatMap(({ id }) => (papers.some((one) => one.id === id) ? [] : id))],
  );
  if (papers.length === 0) return;
  let known = await tx.all<KnownSource>(
    "SELECT id, kind, name, known_as, known_kinds FROM sales_source ORDER BY created_at, id",
  );
  const named: Named[] = [];
  for (const { id, read } of papers) {
    const found =
      known.find((one) => isSame(one, read)) ??
      (await findGoingOn(tx, known, { id, read })) ??
      (await createSource(tx, read));
    known = [...known.filter((one) => one.id !== found.id), found];
    named.push({ id, source: found.id, from: read.from ?? null, until: read.until ?? null });
  }
  await tx.run(
    `UPDATE document SET sales_source_id = source, sold_from = named."from", sold_until = named.until
     FROM jsonb_to_recordset($1) AS named (id text, source text, "from" date, until date)
     WHERE document.id = named.id AND (sales_source_id, sold_from, sold_until) IS DISTINCT FROM (source, named."from", named.until)
       -- What Tolvo wrote itself to a passer-by is an invoice.
       AND NOT document.metadata ? 'sequence'`,
    [json(named)],
  );
}

async function createSource(tx: Transaction, read: ReadSource): Promise<KnownSource> {
  const { kind, name, words } = read;
  const known_as = [words.join(" ")];
  const id = await tx.insert("sales_source", { kind, name, known_as });
  return { id, kind, name, known_as, known_kinds: [] };
}

type Answers = readonly SourceAnswer[];

/** Keeps what its owner said of a till, a service or a shop: all later papers follow it. */
export async function tellSource(tx: Transaction, id: string, ...said: Answers): Promise<void> {
  const stored = await tx.first<{ readonly answers: Answers }>(
    "SELECT answers FROM sales_source WHERE id = $1",
    [id],
  );
  if (!stored) return;
  await tx.update("sales_source", id, { answers: json(said.reduce(withAnswer, stored.answers)) });
}

/** Its name and kind as its owner knows them. Its next papers are still read as the former ones were. */
export async function correctSource(
  tx: Transaction,
  id: string,
  { name, kind }: { readonly name?: string | undefined; readonly kind?: SourceKind | undefined },
): Promise<boolean> {
  await tx.run(
    "UPDATE sales_source SET known_kinds = known_kinds || kind WHERE id = $1 AND kind <> $2",
    [id, kind ?? null],
  );
  return tx.update("sales_source", id, { name, kind });
}

/** Two that are one: its papers, its names and what was said of it go to the other one. */
export async function joinSources(tx: Transaction, id: string, to: string): Promise<boolean> {
  const all = await tx.all<{ readonly id: string; readonly answers: Answers }>(
    "SELECT id, answers FROM sales_source",
  );
  const gone = all.find((one) => one.id === id);
  if (id === to || !gone || !all.some((one) => one.id === to)) return false;
  await tx.run("UPDATE document SET sales_source_id = $2 WHERE sales_source_id = $1", [id, to]);
  await tx.run(
    `UPDATE sales_source SET known_as = sales_source.known_as || gone.known_as,
       known_kinds = sales_source.known_kinds || gone.known_kinds || gone.kind
     FROM sales_source gone WHERE gone.id = $1 AND sales_source.id = $2`,
    [id, to],
  );
  for (const other of all) {
    if (other === gone) continue;
    const told = other.id === to ? addedTo(other.answers, gone.answers) : other.answers;
    const ofGone = told.filter(({ about }) => about === id);
    const answers = addedTo(
      told.filter(({ about }) => about !== id),
      ofGone.map((one) => ({ ...one, about: to })),
    );
    await tx.update("sales_source", other.id, { answers: json(answers) });
  }
  await tx.run("DELETE FROM sales_source WHERE id = $1", [id]);
  return true;
}

/** What was said of both holds as it was said of the first. */
const addedTo = (first: Answers, second: Answers): Answers => [
  ...first,
  ...second.filter(({ about }) => !first.some((one) => one.about === about)),
];
