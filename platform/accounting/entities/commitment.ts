/*
 * Keeps commitments such as leases and loans, together with the schedule of their instalments.
 * Creation and change check the references and the order of the dates, write the terms, then let
 * planInstalments rebuild what is unpaid. Instalments come either from a list that the caller
 * gives or from the terms (start, end, frequency and amount). Paid instalments survive each
 * rebuild and count in the total.
 */
import { z } from "zod";
import type { Transaction } from "../core/database";
import { choice, clearable, day, optional, positiveAmount, text } from "../core/fields";
import { Refusal } from "../core/refusal";
import type { Day } from "../records/days";
import {
  type CommitmentTerms,
  type DueInstalment,
  regularInstalments,
  stillDue,
} from "../records/instalments";
import { toEuros, total } from "../records/money";
import { toldContract } from "../records/told-contract";
import { entityKind, refuseUnknown, unknownRecord } from "./kind";

const type = choice(["LEASE", "LOAN", "GUARANTEE", "OTHER"]);
const frequency = choice(["MONTHLY", "QUARTERLY", "SEMIANNUAL", "ANNUAL", "ONE_TIME"]);
const status = choice(["ACTIVE", "COMPLETED", "CANCELLED"]);
const instalments = z.array(z.object({ due_date: day, amount: positiveAmount }));

const createFields = z.object({
  type,
  label: text,
  start_date: day,
  end_date: optional(day),
  third_party_id: optional(text),
  source_doc_id: optional(text),
  frequency: optional(frequency),
  period_amount: optional(positiveAmount),
  status: optional(status),
  echeances: optional(instalments),
});

export const commitment = entityKind({
  createFields,
  patchFields: z.object({
    type: type.optional(),
    label: text.optional(),
    start_date: day.optional(),
    end_date: clearable(day),
    third_party_id: clearable(text),
    source_doc_id: clearable(text),
    frequency: clearable(frequency),
    period_amount: clearable(positiveAmount),
    status: status.optional(),
    echeances: clearable(instalments),
  }),
  create: async ({ echeances, ...given }, { tx, caller }) => {
    await check(tx, given);
    // The paper fills gaps for an "LLM" caller alone. For others a field left empty stays empty.
    const fields = caller.actor === "LLM" ? await withTold(tx, given) : given;
    refuseReversed(fields.start_date, fields.end_date);
    // That of a loan is there as soon as its contract was read: whoever records it completes that one.
    const known = await tx.first<{ id: string }>(
      `SELECT id FROM commitment WHERE source_doc_id = $1 AND type = $2 AND metadata ? 'automatic'`,
      [fields.source_doc_id, fields.type],
    );
    // Completing the known row rather than adding one avoids two commitments for one contract. Its
    // metadata is emptied, which takes the "automatic" mark away, so a later creation doesn't find
    // it here again.
    const id = known?.id ?? (await tx.insert("commitment", fields));
    if (known) await tx.update("commitment", id, { ...fields, metadata: {} });
    // A form that lists none leaves them to the terms.
    await planInstalments(tx, id, echeances?.length ? echeances : undefined);
    return id;
  },
  patch: async (id, { echeances, ...fields }, { tx }) => {
    await check(tx, fields);
    // Read before the update, both to refuse an unknown id and to compare the terms afterwards.
    const before = await termsOf(tx, id);
    // Undefined means the end date wasn't sent and the stored one holds; null clears it. The check
    // thus sees the dates as they will be, even when only one of them changes.
    const end = fields.end_date === undefined ? before.end_date : fields.end_date;
    refuseReversed(fields.start_date ?? before.start_date, end);
    await tx.update("commitment", id, fields);
    // From now on it says what someone typed, whatever its paper does.
    await tx.run("UPDATE commitment SET metadata = metadata - 'automatic' WHERE id = $1", [id]);
    const after = await termsOf(tx, id);
    // Both come from the same query with the same order of columns, so equal terms give equal
    // text.
    const changed = JSON.stringify(before) !== JSON.stringify(after);
    // Where the terms told none, and still don't, the instalments that are there were listed.
    const told = [before, after].some((terms) => regularInstalments(terms).length > 0);
    // A loan listed as 510 and 505 keeps its list while a frequency and then an end date are
    // added, as without an amount the terms tell no instalments. Taking the amount away from a
    // lease that had one does replan. An explicit null for the list goes back to the terms.
    if (echeances !== undefined || (changed && told)) {
      await planInstalments(tx, id, echeances ?? undefined);
    }
  },
  remove: async (id, { tx }) => {
    if (!(await tx.run("DELETE FROM commitment WHERE id = $1", [id]))) throw unknownRecord();
  },
});

type Given = Omit<z.output<typeof createFields>, "echeances">;

/** Forms begin with what the paper of a contract says. */
async function withTold(tx: Transaction, given: Given): Promise<Given> {
  const piece = await tx.first<Parameters<typeof toldContract>[0]>(
    `SELECT nature, third_party_id, coalesce(extract_json, '{}') AS data
     FROM document LEFT JOIN source_file file ON file.id = source_file_id WHERE document.id = $1`,
    [given.source_doc_id],
  );
  // Where there is no piece, or what its paper says doesn't fit the fields, told is undefined and
  // the given values stand alone.
  const told = piece && createFields.partial().safeParse(toldContract(piece)).data;
  // What the caller gave goes before what the paper says.
  return {
    ...given,
    third_party_id: given.third_party_id ?? told?.third_party_id,
    end_date: given.end_date ?? told?.end_date,
    frequency: given.frequency ?? told?.frequency,
    period_amount: given.period_amount ?? told?.period_amount,
  };
}

interface References {
  readonly third_party_id?: string | null | undefined;
  readonly source_doc_id?: string | null | undefined;
}

/** Refuses references to nothing. */
async function check(tx: Transaction, fields: References): Promise<void> {
  await refuseUnknown(tx, "third_party", fields.third_party_id, "third_party_id");
  await refuseUnknown(tx, "document", fields.source_doc_id, "source_doc_id");
}

function refuseReversed(start: Day, end: Day | null | undefined): void {
  // Start and end may be the same day. The comparison works on days as text, year first.
  if (!end || start <= end) return;
  throw new Refusal("La date de fin précède la date de début.", {
    validation_errors: [{ loc: ["end_date"], msg: "Avant la date de début" }],
  });
}

async function termsOf(tx: Transaction, id: string): Promise<CommitmentTerms> {
  const terms = await tx.first<CommitmentTerms>(
    "SELECT start_date, end_date, frequency, period_amount FROM commitment WHERE id = $1",
    [id],
  );
  if (!terms) throw unknownRecord();
  return terms;
}

/** Replaces what is still to pay; without a list it follows from the terms. */
async function planInstalments(
  tx: Transaction,
  id: string,
  given: readonly DueInstalment[] | undefined,
): Promise<void> {
  // An empty list given here plans nothing, unlike undefined, which asks the terms.
  const wanted = given ?? regularInstalments(await termsOf(tx, id));
  const paid = await tx.all<DueInstalment>(
    `SELECT due_date, amount FROM commitment_schedule
     WHERE commitment_id = $1 AND paid_at IS NOT NULL`,
    [id],
  );
  // Paid instalments are taken into account so that they aren't planned twice: with January paid
  // at 800.50 and a new amount of 900 until February, February alone is due.
  const due = stillDue(wanted, paid);
  // Only unpaid rows go. The paid ones carry their payment and are never written here.
  await tx.run("DELETE FROM commitment_schedule WHERE commitment_id = $1 AND paid_at IS NULL", [
    id,
  ]);
  await tx.run(
    `INSERT INTO commitment_schedule (commitment_id, due_date, amount)
     SELECT $1, due_date, amount FROM unnest($2::date[], $3::numeric[]) AS due (due_date, amount)`,
    [id, due.map(({ due_date }) => due_date), due.map((instalment) => instalment.amount)],
  );
  // The total covers paid and due alike: 800.50 + 900 gives 1700.50 in the example above.
  const sum = total([...paid, ...due].map((instalment) => instalment.amount));
  await tx.update("commitment", id, { total_amount: toEuros(sum) });
}
