import { pause } from "../pause";

const underWay = new Set<Promise<unknown>>();

/** Keeps the company's books open until a change has ended. */
export function keepBooksOpen<Result>(change: Promise<Result>): Promise<Result> {
  underWay.add(change);
  return change.finally(() => underWay.delete(change));
}

/** Waits for the changes that were begun, but no longer than the limit. */
export async function changesMade(limit: number): Promise<void> {
  await Promise.race([Promise.allSettled(underWay), pause(limit)]);
}
