import type { ShellApi } from "../../../bridge/api";
import { tolvoGlobal } from "../../foundation/platform/local-server";
import { announce } from "../../foundation/window-events";

/** Tells the screens of new links; a screen that mounts later finds them in the queue. */
function emitDeepLinks(urls: readonly string[]) {
  if (urls.length === 0) return;
  const page = tolvoGlobal();
  page.deepLinks = [...(page.deepLinks ?? []), ...urls];
  announce("tolvo:deep-link", { urls });
}

export function listenForDeepLinks(api: Pick<ShellApi, "consumeInitialDeepLinks" | "onDeepLink">) {
  // A link waits in the main process until it is taken: left there, a reloaded page would follow it again.
  const take = () => void api.consumeInitialDeepLinks().then(emitDeepLinks, () => {});
  take();
  api.onDeepLink(take);
}
