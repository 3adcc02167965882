import { pause } from "../../foundation/pause";
import type { ServerConnection } from "../../sync/connections/connection";
import type { ServerHealth } from "../../sync/connections/health";

/** A blocking check holds the splash; a background one leaves the screen as it is. */
export type CheckMode = "blocking" | "background";

const MINIMUM_DISPLAY = 1_200;
const CHECK_LIMIT = 10_000;
const PAUSE_BETWEEN_ANSWERS = 50;

/** Whether the server answers; the servers that we start get the time to come up. */
export async function checkConnection(
  connection: ServerConnection | undefined,
  mode: CheckMode,
  check: (server: ServerConnection["http"]) => Promise<ServerHealth>,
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

  const answered = Promise.all([ask(), pause(mode === "blocking" ? MINIMUM_DISPLAY : 0)]).then(
    ([healthy]) => healthy,
    () => false,
  );
  const limit = pause(CHECK_LIMIT).then(() => false);
  const healthy = await Promise.race([answered, limit]);
  givenUp = true;
  return healthy;
}
