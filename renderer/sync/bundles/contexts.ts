import { untrack } from "solid-js";
import { useLanguage } from "../../foundation/language/context";
import { createSimpleContext } from "../../kit/context";
import type { ServerConnection } from "../connections/connection";
import { useServer } from "../connections/context";
import { createDirSdkContext } from "./directory-sdk";
import { useGlobal } from "./global";
import { createRefCountMap } from "./keyed";
import type { ServerBundle } from "./server-bundle";

interface ServerChoice {
  /** The window's current server when absent. */
  readonly server?: ServerConnection;
}

function useBundle({ server: chosen }: ServerChoice): ServerBundle {
  const server = useServer();
  const global = useGlobal();
  const { t } = useLanguage();
  const connection = chosen ?? untrack(() => server.current);
  if (!connection) throw new Error(t("error.serverSDK.noServerAvailable"));
  return global.createServerCtx(connection);
}

/** The client and events of the server that a part of the window works with. */
export const { provider: ServerSDKProvider, use: useServerSDK } = createSimpleContext({
  name: "ServerSDK",
  init: (props: ServerChoice) => {
    const { sdk } = useBundle(props);
    return {
      ...sdk,
      createDirSdkContext: createRefCountMap((directory: string) =>
        createDirSdkContext(directory, sdk),
      ),
    };
  },
});

/** The stores that mirror that server. */
export const { provider: ServerSyncProvider, use: useServerSync } = createSimpleContext({
  name: "ServerSync",
  gate: false,
  init: (props: ServerChoice) => useBundle(props).sync,
});

/** The working folder that a route serves. */
export const { provider: SDKProvider, use: useSDK } = createSimpleContext({
  name: "SDK",
  init: (props: { directory: string }) => useServerSDK().createDirSdkContext(props.directory),
});

/** The same, by the names that the frame around the routes has for them. */
export const useGlobalSDK = useServerSDK;
export const useGlobalSync = useServerSync;

export const useSync = () => useServerSync().createDirSyncContext(useSDK().directory);
