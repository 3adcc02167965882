import { onCleanup } from "solid-js";
import {
  collectNewSessionDeepLinks,
  collectOpenProjectDeepLinks,
  drainPendingDeepLinks,
} from "../../chrome/deep-links";
import { tolvoGlobal } from "../../foundation/platform/local-server";
import { listen } from "../../foundation/window-events";
import { buildProjectSessionHref } from "../../state/sessions/remembered-routes";
import { useServer } from "../../sync/connections/context";
import type { ProjectNavigation } from "./open-project";

/** Follows links from outside. Any program can send one: a prompt is only put before the user. */
export function followDeepLinks({ openProject, navigateWithSidebarReset }: ProjectNavigation) {
  const server = useServer();

  function follow(urls: readonly string[]) {
    // The waiting list keeps what this screen has already heard.
    tolvoGlobal().deepLinks = [];
    if (!server.isLocal()) return;
    for (const directory of collectOpenProjectDeepLinks(urls)) void openProject(directory);
    for (const { directory, prompt } of collectNewSessionDeepLinks(urls)) {
      void openProject(directory, false);
      const query = prompt ? `?prompt=${encodeURIComponent(prompt)}` : "";
      navigateWithSidebarReset(buildProjectSessionHref({ directory }) + query);
    }
  }

  follow(drainPendingDeepLinks(window));
  onCleanup(listen("tolvo:deep-link", ({ urls }) => follow(urls)));
}
