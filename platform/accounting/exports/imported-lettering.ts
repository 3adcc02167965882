/*
 * Stores the letterings of imported entry lines as groups in `lettering_group` and their lines in
 * `lettering_item`. Lines are grouped by account, party and code, each group gets a code that its
 * account doesn't hold yet, and one statement writes groups and items together. It reads the
 * stored codes before it hands out new ones, inside the caller's transaction.
 */
import { randomUUID } from "node:crypto";
import { json, type Transaction } from "../core/database";
import type { Day } from "../records/days";
import { groupBy } from "../records/group";

interface LetteredRow {
  readonly id: string;
  readonly account: string;
  readonly party: string | null;
  readonly lettering: string;
  readonly lettered_on: Day;
  readonly debit: number;
  readonly credit: number;
}

/**
 * What the other program had lettered stays so: its "AA" on 401 of 2024, and that of 2025, which becomes "AA-2". A group
 * may go on in another exercise, and needs no balance here.
 */
export async function keepLettering(tx: Transaction, rows: readonly LetteredRow[]): Promise<void> {
  const groups = groupBy(
    rows.filter(({ lettering }) => lettering),
    ({ account, party, lettering }) => `${account}\n${party}\n${lettering}`,
  );
  const known = await tx.all<{ account: string; code: string }>(
    "SELECT account_code AS account, code FROM lettering_group WHERE account_code = ANY ($1)",
    [[...new Set(rows.map(({ account }) => account))]],
  );
  const taken = new Set(known.map(({ account, code }) => `${account} ${code}`));
  const turns = new Map<string, number>();
  // Other programs give each third party codes of its own, and begin anew each year; ours are those of an account.
  const freeCode = (account: string, lettering: string): string => {
    // The turn goes up on each call, also when the code is taken, so the recursion moves on. With
    // "AA" stored on 401, the first group gets "AA-2" and that of another party "AA-3".
    const turn = (turns.get(`${account} ${lettering}`) ?? 0) + 1;
    turns.set(`${account} ${lettering}`, turn);
    const code = turn > 1 ? `${lettering}-${turn}` : lettering;
    return taken.has(`${account} ${code}`) ? freeCode(account, lettering) : code;
  };
  const listed = [...groups.values()].map((group) => {
    const [{ account = "", party = null, lettering = "" } = {}] = group;
    // Rounded to whole cents line by line: sums of euros in floating point could miss zero by a
    // hair.
    const rest = group.reduce(
      (sum, { debit, credit }) => sum + Math.round((debit - credit) * 100),
      0,
    );
    return {
      id: `lg_${randomUUID().replaceAll("-", "")}`,
      account,
      party,
      code: freeCode(account, lettering),
      balanced: rest === 0,
      day: group
        .map(({ lettered_on }) => lettered_on)
        .sort()
        .at(-1),
      lines: group.map(({ id, debit, credit }) => ({ id, amount: debit + credit })),
    };
  });
  // Items join what `made` returns, since PostgreSQL doesn't show a statement the rows that it is
  // inserting itself.
  await tx.run(
    `WITH given AS (
       SELECT * FROM jsonb_to_recordset($1) AS lettered (id text, account text, party text, code text,
         balanced boolean, day date, lines jsonb)
     ), made AS (
       INSERT INTO lettering_group (id, account_code, third_party_id, code, is_balanced, lettered_at)
       SELECT id, account, party, code, balanced, day FROM given RETURNING id
     )
     INSERT INTO lettering_item (group_id, entry_line_id, amount)
     SELECT given.id, line->>'id', (line->>'amount')::numeric
     FROM made JOIN given USING (id), jsonb_array_elements(lines) AS line`,
    [json(listed)],
  );
}
