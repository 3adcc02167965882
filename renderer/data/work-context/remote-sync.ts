import type { Books } from "../books";
import { answerOrThrow } from "../calls/answers";
import type { WorkScope } from "./work-context";

interface SyncOptions {
  readonly sessionId?: string | null;
  /** Also when the tool server was told this one last. */
  readonly force?: boolean;
}

/**
 * Tells the accounting tools what a session works on. The calls go out one after the other, whatever
 * became of the earlier ones: the one asked for last stands.
 */
export function createRemoteSync({ calls, company }: Books, boundSessionId: () => string | null) {
  return async function ensureRemoteWorkContextSynced(
    context: WorkScope,
    options: SyncOptions = {},
  ): Promise<void> {
    const session = "sessionId" in options ? (options.sessionId ?? null) : boundSessionId();
    const scope = context.kind === "period" ? `period:${context.periodId}` : "global";
    const key = `${session ?? "__no_session__"}:${scope}`;
    const asked = company.epoch;
    const checkCompany = () => {
      if (company.epoch !== asked) throw new Error("Work context sync invalidated");
    };

    const sync = company.syncing.then(async () => {
      checkCompany();
      if (!options.force && company.syncedKey === key) return;
      const answer = await calls.mcpCall(
        "set_work_context",
        {
          mode: context.kind,
          ...(context.kind === "period" && { period_id: context.periodId }),
        },
        { sessionId: session },
      );
      checkCompany();
      answerOrThrow(answer);
      company.syncedKey = key;
    });
    company.syncing = sync.catch(() => {});
    return sync;
  };
}
