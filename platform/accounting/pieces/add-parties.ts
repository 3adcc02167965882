/*
 * Matches the party names of entry lines to stored third parties, inserts the ones that lack, and
 * returns a function that gives a line's party id or null.
 */
import { isKeptByThirdParty } from "../core/accounts";
import type { Transaction } from "../core/database";
import { plainName } from "../records/names";

interface WithParty {
  readonly account: string;
  readonly party: string;
}

/** Third parties by name, new ones included; none on accounts that aren't kept by third party. */
export async function addParties(tx: Transaction, lines: readonly WithParty[]) {
  const stored = await tx.all<{ id: string; name: string }>(
    "SELECT id, name FROM third_party ORDER BY created_at DESC, id",
  );
  // Rows come newest first and a later key overwrites an earlier one, so of two parties with the
  // same plain name the oldest wins.
  const ids = new Map(stored.map(({ id, name }) => [plainName(name), id]));
  for (const { account, party } of lines) {
    const name = plainName(party);
    if (!name || !isKeptByThirdParty(account) || ids.has(name)) continue;
    const role = account.startsWith("41") ? "CLIENT" : "SUPPLIER";
    // Remembered at once, so a name that comes again in `lines` isn't inserted twice; its first
    // line decides the role.
    ids.set(name, await tx.insert("third_party", { name: party, role }));
  }
  return ({ account, party }: WithParty): string | null =>
    isKeptByThirdParty(account) && party ? (ids.get(plainName(party)) ?? null) : null;
}
