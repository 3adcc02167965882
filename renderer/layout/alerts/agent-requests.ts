/*
 * Turns the permission requests and questions of agents into sounds, system notices and toasts.
 * Events from the server start or end an alert, and an effect also ends alerts when the user goes
 * to the session they are about. Both ways meet in one SessionAlerts object, under a key made of
 * folder and session. It has to be called where Solid can register cleanups and effects, since the
 * listener is removed with its owner.
 */
import { createEffect, onCleanup, untrack } from "solid-js";
import type { FolderPayload } from "../../../platform/agent-server/client";
import { useLanguage } from "../../foundation/language/context";
import { usePlatform } from "../../foundation/platform/context";
import { useSettings } from "../../foundation/settings/context";
import { pathKey } from "../../foundation/storage/keys";
import { showToast, toaster } from "../../kit/toast/toast";
import { playSoundById } from "../../state/notifications/sounds";
import { usePermission } from "../../state/permissions/context";
import { sessionTitle } from "../../state/sessions/appearance";
import { buildProjectSessionHref } from "../../state/sessions/remembered-routes";
import { useGlobalSDK, useGlobalSync } from "../../sync/bundles/contexts";
import type { CompanyList } from "../companies/company-list";
import type { ProjectNavigation } from "../navigation/open-project";
import type { Place } from "../navigation/place";
import { SessionAlerts } from "./cooldown";

type Request = Extract<FolderPayload, { type: "permission.asked" | "question.asked" }>;

/** Tells that an agent waits for the user, wherever the user is in the window or out of it. */
export function alertAgentRequests(
  { params, currentDir }: Place,
  { navigate }: ProjectNavigation,
  companies: Pick<CompanyList, "displayNameOf">,
) {
  const sdk = useGlobalSDK();
  const sync = useGlobalSync();
  const permission = usePermission();
  const platform = usePlatform();
  const { sounds, notifications } = useSettings();
  const { t } = useLanguage();
  const alerts = new SessionAlerts((toast) => toaster.dismiss(toast));
  // Every begin, replace and end goes through this key; pathKey is applied to the folder so that
  // they agree on it.
  const keyOf = (directory: string, sessionID: string) => `${pathKey(directory)}:${sessionID}`;
  // Untracked, so that the effect below runs again when the place changes and not whenever a
  // session list does.
  const sessionsOf = (directory: string) =>
    untrack(() => sync.peek(directory, { bootstrap: false })[0].session);

  /** The question stands on screen already, in its own session or in the one above it. */
  const isShown = (directory: string, sessionID: string, parentID: string | undefined) =>
    untrack(
      () =>
        pathKey(directory) === pathKey(currentDir()) &&
        params.id !== undefined &&
        [sessionID, parentID].includes(params.id),
    );

  // Asks the server instead of trusting the events seen so far. A session waits as long as either
  // list still has a request from it.
  async function isWaiting(directory: string, sessionID: string) {
    const { permission, question } = sdk.client;
    const lists = await Promise.all([permission.list({ directory }), question.list({ directory })]);
    return lists.some(({ data }) => data.some((request) => request.sessionID === sessionID));
  }

  // The order matters: requests that are answered automatically leave first, then those that
  // alerts.begin turns down, and neither makes a sound or a notice.
  function tell(directory: string, { type, properties }: Request) {
    const { sessionID } = properties;
    const isPermission = type === "permission.asked";
    if (isPermission && permission.autoResponds(properties, directory)) return;
    const key = keyOf(directory, sessionID);
    if (!alerts.begin(key)) return;

    // The session may not be in the list. The text then uses the title for a new session, and
    // without a known parent just the session itself counts as shown.
    const session = sessionsOf(directory).find(({ id }) => id === sessionID);
    const kind = isPermission ? "permission" : "question";
    const title = t(`notification.${kind}.title`);
    const description = t(`notification.${kind}.description`, {
      sessionTitle: session ? sessionTitle(session.title, t) : t("command.session.new"),
      projectName: companies.displayNameOf(directory),
    });
    const href = buildProjectSessionHref({ directory, id: sessionID });

    if (isPermission && sounds.permissionsEnabled()) void playSoundById(sounds.permissions());
    // Permissions and questions have separate settings; a question makes no sound here, whatever
    // the sound settings say.
    if (isPermission ? notifications.permissions() : notifications.agent()) {
      // A notice that fails is let go, and the toast doesn't wait for it.
      platform.notify(title, description, href).catch(() => {});
    }
    // Spares the toast alone; the sound and the notice have already gone out, as the user may be
    // in another window.
    if (isShown(directory, sessionID, session?.parentID)) return;
    const show = () =>
      showToast({
        persistent: true,
        icon: isPermission ? "checklist" : "bubble-5",
        title,
        description,
        actions: [
          { label: t("notification.action.goToSession"), onClick: () => navigate(href) },
          { label: t("common.dismiss"), onClick: "dismiss" },
        ],
      });
    // Hands over how to show the toast and how to ask whether it is still due, instead of showing
    // it right here.
    alerts.replace(key, show, () => isWaiting(directory, sessionID));
  }

  // Listening gives back the function that ends it, which is what the cleanup calls. The name of
  // an event is used as its folder.
  onCleanup(
    sdk.event.listen(({ name, details }) => {
      switch (details.type) {
        case "permission.replied":
        case "question.replied":
        case "question.rejected":
          // A reply ends the alert no matter where it was given, as it comes back as an event.
          alerts.end(keyOf(name, details.properties.sessionID));
          break;
        case "server.connected":
          void alerts.endForgotten();
          break;
        case "permission.asked":
        case "question.asked":
          tell(name, details);
      }
    }),
  );

  // Opening a session ends its own alert and those of its direct children, matching what counts as
  // shown above. With children B and C, opening A ends three keys; sessions below B or C keep
  // theirs.
  createEffect(() => {
    const directory = currentDir();
    const sessionID = params.id;
    if (!directory || !sessionID) return;
    const children = sessionsOf(directory).filter(({ parentID }) => parentID === sessionID);
    for (const id of [sessionID, ...children.map((child) => child.id)]) {
      alerts.end(keyOf(directory, id));
    }
  });
}
