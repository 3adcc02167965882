import { pause } from "../../foundation/pause";
import type { ServerConnection } from "../../sync/connections/connection";
import type { ServerHealth } from "../../sync/connections/health";

/** A blocking check holds the splash; a background one leaves the screen as it is. */
export type CheckMode = "blocking" | "background";

const MINIMUM_DISPLAY = 1_200;
const CHECK_LIMIT = 10_000;
const PAUSE_BETWEEN_ANSWERS = 50;

/**
 * Whether the server answers; the servers that we start get the time to come up. The splash may have been `shown` for
 * some milliseconds already.
 */
export async function checkConnection(
  connection: ServerConnection | undefined,
  mode: CheckMode,
  check: (server: ServerConnection["http"]) => Promise<ServerHealth>,
  shown = 0,
): Promise<boolean> {
  let givenUp = false;

  async function ask(): Promise<boolean> {
    if (!connection) return true;
    while (!givenUp) {
      if ((await check(connection.http)).healthy) return true;
      if (mode === "background" || connection.type === "http") return false;
      // A failed answer is shared for a while: asking for it without pause would only slow the start.
      await pause(PAUSE_BETWEEN_ANSWERS);
    }
    return false;
  }

  const display = mode === "blocking" ? MINIMUM_DISPLAY - shown : 0;
  const answered = Promise.all([ask(), pause(display)]).then(
    ([healthy]) => healthy,
    () => false,
  );
  const limit = pause(CHECK_LIMIT).then(() => false);
  const healthy = await Promise.race([answered, limit]);
  givenUp = true;
  return healthy;
}
