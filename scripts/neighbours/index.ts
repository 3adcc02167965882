/*
 * Opens one owner and plays cases on it by name, so all plays share that owner until close. Pairs
 * are searched before groups, so a name found in both plays the pair; an unknown name throws.
 */
import { groups } from "./groups";
import { pairs, playPair } from "./measure";
import { playGroup } from "./measure-groups";
import { openOwner } from "./owner";

export { listOf, tableOfGroups, tablesOf } from "./table";
export { groups, pairs };

/** A company that plays one after the other, by their names. */
export async function openPlayer() {
  const owner = await openOwner();
  return {
    close: owner.close,
    play(name: string) {
      const pair = pairs.find((one) => one.name === name);
      if (pair) return playPair(owner, pair);
      const group = groups.find((one) => one.name === name);
      if (!group) throw new Error(`Nothing is called "${name}"`);
      return playGroup(owner, group);
    },
  };
}
