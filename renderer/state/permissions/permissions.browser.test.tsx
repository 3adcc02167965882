/*
 * Exercises the permission provider in simulated windows, with a server whose pending requests,
 * refusals and configuration each test chooses. Tests turn switches, emit requests and compare the
 * ids that were sent back. Since an answer that is never given can't be waited for, several tests
 * send a last request that must be answered and then check that nothing else was.
 */
import { expect, test, vi } from "vitest";
import type { PermissionRequest } from "../../../platform/agent-server/client";
import { base64Encode } from "../../foundation/base64";
import { useServerSync } from "../../sync/bundles/contexts";
import { openState } from "../testing/open-state";
import { PermissionProvider, usePermission } from "./context";

const folder = "/w/123456789";

const request = (id: string, sessionID = "ses_1"): PermissionRequest => ({
  id,
  sessionID,
  permission: "bash",
  patterns: [],
});

async function open({ pending = [] as PermissionRequest[], refused = 0, permission = "ask" } = {}) {
  // Counts down with each response: refused: 1 makes the first one fail and lets the later ones
  // through.
  let refusals = refused;
  let isLoaded = () => false;
  const window = await openState({
    providers: [PermissionProvider],
    use() {
      // The folder's screens load its configuration.
      const [loaded] = useServerSync().child(folder);
      isLoaded = () => loaded.status === "complete";
      return usePermission();
    },
    path: `/${base64Encode(folder)}/session/ses_1`,
    answers: {
      "permission.list": () => pending,
      "permission.respond": () => {
        if (refusals-- > 0) throw new Error("lost");
        return null;
      },
      "config.get": () => ({ permission }),
      "session.get": ({ sessionID }) => ({
        id: sessionID,
        directory: folder,
        time: { created: 1 },
      }),
    },
  });
  // What the folder still loads would be answered besides what a test asks.
  await vi.waitFor(() =>
    expect([window.connected(), window.state.ready(), isLoaded()]).toEqual([true, true, true]),
  );
  return {
    ...window,
    ask: (asked: PermissionRequest) =>
      window.emit({
        directory: folder,
        payload: { type: "permission.asked", properties: asked },
      }),
    // Lists the ids of calls made, a refused one included.
    answered: () => window.callsOf("permission.respond").map(({ permissionID }) => permissionID),
  };
}

test("requests are answered once for those who want that, also the ones that wait already", async () => {
  const { state, ask, answered, callsOf, close } = await open({ pending: [request("per_1")] });
  state.enableAutoAccept("ses_1", folder);
  await vi.waitFor(() => expect(answered()).toEqual(["per_1"]));
  // per_1 was answered from the list already, and per_2 comes twice; neither may be answered
  // again.
  for (const id of ["per_1", "per_2", "per_2"]) ask(request(id));
  ask(request("per_3", "ses_other"));
  // Comes last, so that its answer shows the requests before it to have been dealt with.
  ask(request("per_4"));
  await vi.waitFor(() => expect(answered()).toEqual(["per_1", "per_2", "per_4"]));
  expect(callsOf("permission.respond")[0]).toMatchObject({ sessionID: "ses_1", response: "once" });

  state.toggleAutoAccept("ses_1", folder);
  expect(state.isAutoAccepting("ses_1", folder)).toBe(false);
  close();
});

test("what was asked while the window heard nothing is answered when it listens again", async () => {
  const pending = [request("per_1")];
  const { state, emit, answered, close } = await open({ pending });
  state.enableAutoAccept("ses_1", folder);
  await vi.waitFor(() => expect(answered()).toEqual(["per_1"]));
  // Changes the array in place, because the simulated server answers with this same one.
  pending.splice(0, 1, request("per_2"), request("per_3", "ses_other"));
  // Connecting anew makes the folder load its requests again, and no event tells of per_2 itself.
  emit({ payload: { type: "server.connected", properties: {} } });
  await vi.waitFor(() => expect(answered()).toEqual(["per_1", "per_2"]));
  close();
});

test("a switch turned off at once answers nothing", async () => {
  const { state, ask, answered, callsOf, close } = await open({ pending: [request("per_1")] });
  const before = callsOf("permission.list").length;
  state.enableAutoAccept("ses_1", folder);
  // Comes before the list can arrive; the list then belongs to an earlier change and answers
  // nothing.
  state.disableAutoAccept("ses_1", folder);
  // Waits until the list has really been asked for; otherwise the test would pass without trying
  // the late answer.
  await vi.waitFor(() => expect(callsOf("permission.list").length).toBeGreaterThan(before));
  state.enableAutoAccept("ses_other", folder);
  ask(request("per_2", "ses_other"));
  await vi.waitFor(() => expect(answered()).toEqual(["per_2"]));
  close();
});

test("a switch turned off in one window ends the answers of the others", async () => {
  // Two providers in one page, which hear of each other's switches through the channel.
  const [first, second] = [await open(), await open()];
  first.state.toggleAutoAcceptDirectory(folder);
  await vi.waitFor(() => expect(second.state.isAutoAcceptingDirectory(folder)).toBe(true));
  first.state.toggleAutoAcceptDirectory(folder);
  await vi.waitFor(() => expect(second.state.isAutoAcceptingDirectory(folder)).toBe(false));
  second.state.enableAutoAccept("ses_other", folder);
  // Sent to the second window alone, where the folder's switch is off again; only the session with
  // its own switch may be answered.
  second.ask(request("per_1"));
  second.ask(request("per_2", "ses_other"));
  await vi.waitFor(() => expect(second.answered()).toEqual(["per_2"]));
});

test("an answer that got lost is given again when the request comes back", async () => {
  const { state, ask, answered, close } = await open({ refused: 1 });
  state.toggleAutoAcceptDirectory(folder);
  ask(request("per_1"));
  await vi.waitFor(() => expect(answered()).toHaveLength(1));
  // The id is free again only once the refusal has arrived, so asking is repeated until then.
  // After the second answer further requests change nothing, and the count stays at two.
  await vi.waitFor(() => {
    ask(request("per_1"));
    expect(answered()).toEqual(["per_1", "per_1"]);
  });
  close();
});

test("where the agent may do everything, nothing asks; the user can still want to be asked", async () => {
  const { state, close } = await open({ permission: "allow" });
  // Nobody turned this on: the provider does so when the configuration says "allow".
  await vi.waitFor(() => expect(state.isAutoAcceptingDirectory(folder)).toBe(true));
  expect(state.permissionsEnabled()).toBe(false);
  state.toggleAutoAcceptDirectory(folder);
  // The stored false outlasts the configuration, since only an unset switch is turned on by it.
  expect(state.isAutoAccepting("ses_1", folder)).toBe(false);
  close();
});
