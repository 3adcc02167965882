/*
 * Turns the server's idle and error events into stored notifications, sounds and notices. An event
 * first leads to a lookup of its session, since sub-sessions are left out; then the sound plays,
 * an entry joins the persisted list, and a notice goes out if the settings want it. An index
 * derived from that list answers the queries by session and by folder, and marking something as
 * viewed rewrites the list, from which the index follows.
 */
import { useParams } from "@solidjs/router";
import { createEffect, createMemo, onCleanup, untrack } from "solid-js";
import { createStore } from "solid-js/store";
import type { Session } from "../../../platform/agent-server/client";
import { base64Encode, decode64 } from "../../foundation/base64";
import { useLanguage } from "../../foundation/language/context";
import { usePlatform } from "../../foundation/platform/context";
import { useSettings } from "../../foundation/settings/context";
import { persisted } from "../../foundation/storage/persisted";
import { Persist } from "../../foundation/storage/targets";
import { createSimpleContext } from "../../kit/context";
import { useServerSDK, useServerSync } from "../../sync/bundles/contexts";
import { searchById } from "../../sync/records/sorted";
import { sessionTitle } from "../sessions/appearance";
import {
  buildNotificationIndex,
  type NotificationSummary,
  nothingNew,
  pruneNotifications,
  type SessionNotification,
  withoutTwins,
} from "./list";
import { playSoundById } from "./sounds";

/** Tells the user what sessions did meanwhile: by sound, by a notice, by a mark in the sidebar. */
export const { provider: NotificationProvider, use: useNotification } = createSimpleContext({
  name: "Notification",
  gate: false,
  init: () => {
    const platform = usePlatform();
    const { sounds, notifications } = useSettings();
    const { t } = useLanguage();
    const sdk = useServerSDK();
    const sync = useServerSync();
    const params = useParams<{ dir?: string; id?: string }>();
    const [store, setStore, , ready] = persisted(
      Persist.serverGlobal(sdk.scope, "notification", ["notification.v1"]),
      createStore<{ list: readonly SessionNotification[] }>({ list: [] }),
    );
    const index = createMemo(() => buildNotificationIndex(store.list));
    let ended = false;

    // Twins are merged before pruning; the other way round, doubles would use up places among the
    // 500 that are kept.
    createEffect(() => {
      if (ready()) setStore("list", (list) => pruneNotifications(withoutTwins(list)));
    });

    // The synced sessions are searched first and the server is asked only for one that isn't among
    // them. A failed request gives undefined, just as a missing id does.
    async function findSession(
      directory: string,
      sessionID?: string,
    ): Promise<Session | undefined> {
      if (!sessionID) return undefined;
      const [{ session }] = sync.peek(directory, { bootstrap: false });
      // This index is a place in the session list and hides the memo of the same name.
      const { found, index } = untrack(() => searchById(session, sessionID));
      if (found) return untrack(() => session[index]);
      const answer = await sdk.client.session.get({ directory, sessionID }).catch(() => undefined);
      return answer?.data;
    }

    // The route holds the folder in base64, hence the decoding; the same id under another folder
    // doesn't count as shown.
    const isShown = (directory: string, sessionID: string | undefined) =>
      sessionID !== undefined && params.id === sessionID && decode64(params.dir) === directory;

    // Whether it was viewed is settled when the entry is stored, after the lookup, and not when
    // the event came.
    function append(notification: Omit<SessionNotification, "viewed">) {
      const viewed = isShown(notification.directory, notification.session);
      setStore("list", (list) => pruneNotifications([...list, { ...notification, viewed }]));
    }

    function notify(title: string, description: string, directory: string, sessionID?: string) {
      const link = `/${base64Encode(directory)}${sessionID ? `/session/${sessionID}` : ""}`;
      platform.notify(title, description, link).catch(() => {});
    }

    async function onIdle(directory: string, sessionID: string) {
      // Taken before the lookup, which may wait for the server: withoutTwins compares the times
      // that windows stored, and a slow answer would push them apart.
      const time = Date.now();
      const session = await findSession(directory, sessionID);
      // The provider may have ended during the lookup, so this is asked only after it.
      if (ended || !session || session.parentID) return;
      if (sounds.agentEnabled()) void playSoundById(sounds.agent());
      append({ directory, time, type: "turn-complete", session: sessionID });
      // The settings govern sound and notice only; the entry is stored in either case.
      if (!notifications.agent()) return;
      const title = t("notification.session.responseReady.title");
      notify(title, sessionTitle(session.title, t) || sessionID, directory, sessionID);
    }

    async function onError(directory: string, failure: { sessionID?: string; error?: unknown }) {
      const time = Date.now();
      const { sessionID, error } = failure;
      const session = await findSession(directory, sessionID);
      // Unlike in onIdle, an unknown session doesn't stop this: a failure without an id, or whose
      // lookup failed, is still told.
      if (ended || session?.parentID) return;
      if (sounds.errorsEnabled()) void playSoundById(sounds.errors());
      append({ directory, time, type: "error", session: sessionID ?? "global", error });
      if (!notifications.errors()) return;
      // Only text can be shown as the reason; an error object without a session title leads to the
      // fallback description.
      const reason = typeof error === "string" ? error : undefined;
      notify(
        t("notification.session.error.title"),
        sessionTitle(session?.title, t) ||
          reason ||
          t("notification.session.error.fallbackDescription"),
        directory,
        sessionID,
      );
    }

    const stopListening = sdk.event.listen(({ name, details }) => {
      if (details.type === "session.idle") void onIdle(name, details.properties.sessionID);
      if (details.type === "session.error") void onError(name, details.properties);
    });
    // Ending the listener keeps new events away, while the flag stops handlers that still wait in
    // findSession.
    onCleanup(() => {
      ended = true;
      stopListening();
    });

    const half = (
      summaryOf: (key: string) => NotificationSummary | undefined,
      field: "session" | "directory",
    ) => ({
      all: (key: string) => (summaryOf(key) ?? nothingNew).all,
      unseen: (key: string) => (summaryOf(key) ?? nothingNew).unseen,
      unseenCount: (key: string) => (summaryOf(key) ?? nothingNew).unseenCount,
      unseenHasError: (key: string) => (summaryOf(key) ?? nothingNew).unseenHasError,
      markViewed(key: string) {
        // With nothing unseen the list isn't rewritten. The count is read untracked, so an effect
        // that calls this doesn't run again because of it.
        if (!untrack(() => summaryOf(key)?.unseenCount)) return;
        setStore("list", (list) =>
          list.map((each) => (each[field] === key ? { ...each, viewed: true } : each)),
        );
      },
    });

    return {
      ready,
      session: half((id) => index().session.get(id), "session"),
      project: half((directory) => index().project.get(directory), "directory"),
    };
  },
});
