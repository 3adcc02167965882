import { usePlatform } from "../foundation/platform/context";
import { createSimpleContext } from "../kit/context";
import { useSDK } from "../sync/bundles/contexts";
import { useAuthFetcher } from "./calls/auth-fetcher";
import { createDatabase } from "./database";

/** The books of the route's company, for all screens of a session. */
export const { provider: DatabaseProvider, use: useDatabase } = createSimpleContext({
  name: "Database",
  gate: false,
  init: () => createDatabase({ sdk: useSDK(), platform: usePlatform(), fetch: useAuthFetcher() }),
});
