import { uuid } from "../records/identifier";

/**
 * Changes of the books that this page follows up itself, and whether the server told of them
 * already: reading again on its news would read everything twice.
 */
const followed = new Map<string, boolean>();

/** Names a change, for the call that makes it. */
export function followOwnChange(): string {
  const change = uuid();
  followed.set(change, false);
  return change;
}

/** For a change that couldn't be followed up. Says whether its news was passed over. */
export function leaveOwnChange(change: string): boolean {
  const passedOver = followed.get(change) === true;
  followed.delete(change);
  return passedOver;
}

/** Whether the news tells nothing but changes that this page follows up. */
export function isOwnNews(changes: readonly string[] | undefined): boolean {
  if (!changes?.every((change) => followed.has(change))) return false;
  for (const change of changes) followed.set(change, true);
  return true;
}
