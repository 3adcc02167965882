/*
 * Turns a page's port into the frozen `api` object. Plain methods come out of the channel tables
 * through `methods`, which binds each name to `request`, `send` or `subscribe`; those written out
 * here combine several channels or steps. Answers and payloads are cast to their types, not
 * checked at run time.
 */
import type { PagePort } from "../platform/shell/page-port";
import type { Api, CompanyApi, ShellApi, StoreApi, WslServersApi } from "./api";
import type { ChatDrop } from "./companies";
import {
  companyRequests,
  composedChannels,
  oneWayMessages,
  shellRequests,
  storeRequests,
  subscriptions,
  wslRequests,
} from "./methods";
import type { InitStep, LocalServerCredentials } from "./shell";
import type { WslServerEvent } from "./wsl";

/** Builds a page's `api` from the tables of methods; only what does more than forward stands here. */
export function createApi(port: PagePort): Api {
  const { request, send, subscribe } = port;

  const awaitInitialization = async (listener: (step: InitStep) => void) => {
    // Subscribing comes before the request, so no step pushed in response to it is missed.
    const stop = subscribe(composedChannels.initStep, (step) => listener(step as InitStep));
    try {
      return (await request(composedChannels.awaitInitialization)) as LocalServerCredentials;
    } finally {
      // Runs on a rejection too, so a failed start leaves no listener behind.
      stop();
    }
  };

  const saveChatDropFile = async (workdir: string, file: File) => {
    const path = await port.filePath(file);
    // An empty path counts as none, and the bytes are read only in that case.
    const saved = path
      ? request(companyRequests.saveChatDropPath, workdir, path)
      : request(
          composedChannels.saveChatDropData,
          workdir,
          file.name,
          new Uint8Array(await file.arrayBuffer()),
        );
    return (await saved) as ChatDrop;
  };

  const subscribeToWsl = (listener: (event: WslServerEvent) => void) => {
    const stop = subscribe(composedChannels.wslEvent, (event) => listener(event as WslServerEvent));
    // `subscribe` gives its caller no promise, so a failed request is swallowed here instead of
    // surfacing as an unhandled rejection.
    const tell = (channel: string) => void request(channel).catch(() => {});
    tell(composedChannels.wslSubscribe);
    return () => {
      stop();
      tell(composedChannels.wslUnsubscribe);
    };
  };

  // Freezing is shallow, hence the second freeze around `wslServers`.
  return Object.freeze({
    ...methods<ShellApi>()(shellRequests, request),
    ...methods<StoreApi>()(storeRequests, request),
    ...methods<CompanyApi>()(companyRequests, request),
    ...methods<ShellApi>()(oneWayMessages, send),
    ...methods<ShellApi & CompanyApi>()(subscriptions, subscribe),
    awaitInitialization,
    saveChatDropFile,
    wslServers: Object.freeze({
      ...methods<WslServersApi>()(wslRequests, request),
      subscribe: subscribeToWsl,
    }),
  });
}

/** One method for each entry of a table, typed as the bridge object promises it. */
function methods<Methods>() {
  // A second call, because TypeScript can't infer `Table` in a call that names `Methods`
  // explicitly.
  return <Table extends { readonly [Name in keyof Methods]?: string }>(
    table: Table,
    forward: (channel: string, ...args: never[]) => unknown,
  ) =>
    Object.fromEntries(
      Object.entries(table).map(([name, channel]) => [
        name,
        (...args: never[]) => forward(channel as string, ...args),
      ]),
    ) as unknown as Pick<Methods, keyof Table & keyof Methods>;
}
