/*
 * Keeps the switches for automatic answers and responds to permission requests that they cover.
 * Requests arrive in three ways: as events, in the synced state of the folder on screen, and in a
 * list fetched when a switch is turned on. All three end in respondOnce, whose memory of answered
 * ids keeps one request from being answered twice. Switches are persisted and sent to the other
 * windows of the same scope, and a folder whose configuration allows everything gets its switch
 * turned on unless one was set already.
 */
import { useParams } from "@solidjs/router";
import { createEffect, onCleanup, untrack } from "solid-js";
import { createStore } from "solid-js/store";
import type { ArgsOf, PermissionRequest } from "../../../platform/agent-server/client";
import { decode64 } from "../../foundation/base64";
import { persisted } from "../../foundation/storage/persisted";
import { Persist } from "../../foundation/storage/targets";
import { createSimpleContext } from "../../kit/context";
import { useServerSDK, useServerSync } from "../../sync/bundles/contexts";
import { createAnsweredRequests } from "./answered";
import {
  type AutoAccept,
  acceptKey,
  autoRespondsPermission,
  directoryAcceptKey,
  hasPermissionPromptRules,
  isDirectoryAutoAccepting,
  migratePermissions,
} from "./rules";

type Answer = ArgsOf<"permission.respond"> & { directory?: string };

/** Answers the agent's requests for the user, where the user wants that. */
export const { provider: PermissionProvider, use: usePermission } = createSimpleContext({
  name: "Permission",
  gate: false,
  init: () => {
    const { client, event, scope } = useServerSDK();
    const sync = useServerSync();
    const params = useParams<{ dir?: string }>();
    const [store, setStore, , ready] = persisted(
      {
        ...Persist.serverGlobal(scope, "permission", ["permission.v3"]),
        migrate: migratePermissions,
      },
      createStore<{ autoAccept: AutoAccept }>({ autoAccept: {} }),
    );
    /** Each window answers by itself, so it must know of a switch that another one turned off. */
    const otherWindows = new BroadcastChannel(`permissions of ${scope}`);
    // Goes straight to the store and not through turn, which would post the switches again and
    // have the windows answer each other without end.
    otherWindows.onmessage = ({ data }) => setStore("autoAccept", data);
    onCleanup(() => otherWindows.close());
    function turn(switches: AutoAccept) {
      // The store merges: switches that aren't named keep their value, and one given as undefined
      // is removed.
      setStore("autoAccept", switches);
      otherWindows.postMessage(switches);
    }

    const answered = createAnsweredRequests();
    /** Raised by each change of a session's switch: a late list must not answer for an earlier one. */
    const changes = new Map<string, number>();

    const folder = (directory: string) => sync.peek(directory, { bootstrap: false })[0];
    const autoResponds = (permission: { readonly sessionID: string }, directory?: string) => {
      // Without a folder there are no sessions to consult, and the rules get an empty list.
      const sessions = directory ? folder(directory).session : [];
      return autoRespondsPermission(store.autoAccept, sessions, permission, directory);
    };
    const isAutoAccepting = (sessionID: string, directory?: string) =>
      autoResponds({ sessionID }, directory);
    const isAutoAcceptingDirectory = (directory: string) =>
      isDirectoryAutoAccepting(store.autoAccept, directory);

    // What is answered through this directly isn't recorded in answered; only respondOnce does
    // that.
    const respond = (answer: Answer) => client.permission.respond(answer);

    function respondOnce({ id, sessionID }: PermissionRequest, directory?: string) {
      // The id is taken before the response is sent, so a second sighting meanwhile does nothing.
      // A failed response gives it back, and the request can be answered when it is met again.
      if (!answered.take(id)) return;
      respond({ sessionID, permissionID: id, response: "once", directory }).catch(() =>
        answered.forget(id),
      );
    }

    /** Answers what waited already when a switch was turned on, if it still is. */
    async function answerPending(directory: string | undefined, stillOn: () => boolean) {
      const answer = await client.permission.list({ directory }).catch(() => undefined);
      // The switch may have been turned off while the list was under way, so it is asked again
      // here.
      if (!answer || !untrack(stillOn)) return;
      for (const permission of answer.data) {
        // The list isn't limited to the session whose switch was turned, so each request is
        // checked against the switches by itself.
        if (permission.id && untrack(() => autoResponds(permission, directory))) {
          respondOnce(permission, directory);
        }
      }
    }

    function switchSession(sessionID: string, directory: string | undefined, on: boolean) {
      const key = acceptKey(sessionID, directory);
      // Turned on, off and on again, a session reaches 3; the list fetched for change 1 then finds
      // a different number and answers nothing, although the switch is on.
      const change = (changes.get(key) ?? 0) + 1;
      changes.set(key, change);
      // An entry under the bare session id is dropped in favour of the one that names the folder
      // too, so that the two can't disagree.
      turn({ ...(directory && { [sessionID]: undefined }), [key]: on });
      if (!on) return;
      void answerPending(
        directory,
        () => changes.get(key) === change && isAutoAccepting(sessionID, directory),
      );
    }
    function enableAutoAccept(sessionID: string, directory?: string) {
      // If a folder's switch covers the session already, no entry of its own is written and no
      // list is fetched.
      if (!isAutoAccepting(sessionID, directory)) switchSession(sessionID, directory, true);
    }
    const disableAutoAccept = (sessionID: string, directory?: string) =>
      switchSession(sessionID, directory, false);

    onCleanup(
      event.listen(({ name, details }) => {
        if (details.type !== "permission.asked") return;
        if (autoResponds(details.properties, name)) respondOnce(details.properties, name);
      }),
    );

    // No event tells of what was asked while the window heard none: the folder shown holds it too.
    // Switches count as they are then, since turning one on answers by itself.
    createEffect(() => {
      // Runs again when the folder's requests or sessions change; those answered before are held
      // back by respondOnce.
      const directory = decode64(params.dir);
      if (!ready() || !directory) return;
      const { permission, session } = folder(directory);
      const switches = untrack(() => ({ ...store.autoAccept }));
      for (const request of Object.values(permission).flat()) {
        if (autoRespondsPermission(switches, session, request, directory)) {
          respondOnce(request, directory);
        }
      }
    });

    const rulesOf = (directory: string) => folder(directory).config.permission;
    const isPermissionAllowAll = (directory: string) => rulesOf(directory) === "allow";

    createEffect(() => {
      const directory = decode64(params.dir);
      if (!ready() || !directory || !isPermissionAllowAll(directory)) return;
      const key = directoryAcceptKey(directory);
      // Only a switch that was never set is turned on. A false from the user stays, and the true
      // written here ends the matter when the effect runs again.
      if (store.autoAccept[key] === undefined) turn({ [key]: true });
    });

    return {
      ready,
      autoResponds,
      isAutoAccepting,
      isAutoAcceptingDirectory,
      enableAutoAccept,
      disableAutoAccept,
      toggleAutoAccept: (sessionID: string, directory?: string) =>
        isAutoAccepting(sessionID, directory)
          ? disableAutoAccept(sessionID, directory)
          : enableAutoAccept(sessionID, directory),
      toggleAutoAcceptDirectory(directory: string) {
        // Read before turn changes the store; afterwards it would give the opposite.
        const on = !isAutoAcceptingDirectory(directory);
        turn({ [directoryAcceptKey(directory)]: on });
        if (on) void answerPending(directory, () => isAutoAcceptingDirectory(directory));
      },
      respond,
      permissionsEnabled() {
        const directory = decode64(params.dir);
        return directory !== undefined && hasPermissionPromptRules(rulesOf(directory));
      },
      isPermissionAllowAll,
    };
  },
});
