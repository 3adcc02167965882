import type { Session } from "../../../platform/agent-server/client";

interface RootSessions {
  readonly data: Session[];
  readonly limit: number;
  readonly limited: boolean;
}

/** Asks for the latest root sessions, and for all of them where a limit is refused. */
export async function loadRootSessionsWithFallback(input: {
  directory: string;
  limit: number;
  list: (query: { directory: string; roots: true; limit?: number }) => Promise<Session[]>;
}): Promise<RootSessions> {
  const { directory, limit, list } = input;
  try {
    return { data: await list({ directory, roots: true, limit }), limit, limited: true };
  } catch {
    return { data: await list({ directory, roots: true }), limit, limited: false };
  }
}

/** One more than listed when the answer was cut, so that screens offer more. */
export function estimateRootSessionTotal(input: {
  count: number;
  limit: number;
  limited: boolean;
}): number {
  const { count, limit, limited } = input;
  return limited && count >= limit ? count + 1 : count;
}
