/*
 * Runs the choice of agent, model and variant in a window with canned server answers, and follows
 * it through changes of agent, model and session. Each test opens its own window through open,
 * which waits until the server data and the model list have arrived. The tests then compare what
 * used reports: the agent's name, the model's id and the variant.
 */
import type { ParentProps } from "solid-js";
import { expect, test, vi } from "vitest";
import type { Agent, Config, Model, UserMessage } from "../../../platform/agent-server/client";
import { base64Encode } from "../../foundation/base64";
import { SDKProvider, useSync } from "../../sync/bundles/contexts";
import { openState } from "../testing/open-state";
import { ModelsProvider, useModels } from "./context";
import { LocalProvider, useLocal } from "./local";

const folder = "/w/123456789";
const route = (id = "") => `/${base64Encode(folder)}/session/${id}`;

function model(
  id: string,
  { pdf = true, ...fields }: Partial<Model> & { pdf?: boolean } = {},
): Model {
  const input = { text: true, image: true, audio: false, video: false, pdf };
  return {
    id,
    name: id,
    capabilities: { input, reasoning: false },
    limit: { context: 1 },
    ...fields,
  };
}

const provider = (id: string, ...models: Model[]) => ({
  id,
  name: id,
  source: "api",
  models: Object.fromEntries(models.map((each) => [each.id, each])),
});

/**
 * Each provider stands for one case: "blind" is connected but cannot read PDF files, "p" is
 * connected and fit, and "off" is never named as connected.
 */
const all = [
  provider("blind", model("text", { pdf: false })),
  provider(
    "p",
    model("small"),
    model("large", { variants: { low: {}, high: {} } }),
    model("other"),
  ),
  provider("off", model("best")),
];

/**
 * The subagent is left out of the choice, so moving by one goes back and forth between "comptable"
 * and "fiscal".
 */
const agents: Agent[] = [
  { name: "comptable", mode: "primary" },
  { name: "helper", mode: "subagent" },
  { name: "fiscal", mode: "all", model: { providerID: "p", modelID: "large" }, variant: "high" },
];

const Sdk = (props: ParentProps) => <SDKProvider directory={folder}>{props.children}</SDKProvider>;

async function open({ config = {} as Config, items = {} as Record<string, string>, id = "" } = {}) {
  const window = await openState({
    providers: [ModelsProvider, Sdk, LocalProvider],
    use: () => ({ local: useLocal(), models: useModels(), sync: useSync() }),
    items,
    path: route(id),
    answers: {
      "provider.list": () => ({
        all,
        connected: ["blind", "p"],
        default: { blind: "text", p: "other" },
      }),
      "app.agents": () => agents,
      "config.get": () => config,
    },
  });
  const { local, models, sync } = window.state;
  await vi.waitFor(() => expect(sync.data.status).toBe("complete"));
  // Four are the models of "blind" and "p" together. While the store is not ready the value is
  // false, which has no length, so the wait goes on.
  await vi.waitFor(() => expect(models.ready() && models.list()).toHaveLength(4));
  const used = () => [
    local.agent.current()?.name,
    local.model.current()?.id,
    local.model.variant.current(),
  ];
  return { ...window, local, models, used };
}

test("only models that read pictures and PDF files answer, the configured one first", async () => {
  const first = await open();
  // Nothing is chosen or configured here, so the search reaches the providers: "blind" has no fit
  // model, and the default of "p" is "other".
  expect(first.used()).toEqual(["comptable", "other", undefined]);
  first.close();
  // The second model is found but reads no PDF files, the third is not among connected providers;
  // both fall through to "other".
  for (const [configured, chosen] of [
    ["p/small", "small"],
    ["blind/text", "other"],
    ["off/best", "other"],
  ] as const) {
    const { used, close } = await open({ config: { model: configured } });
    expect(used()[1]).toBe(chosen);
    close();
  }
});

test("an agent brings its model along, and the user's variant wins over the agent's", async () => {
  const { local, models, used, close } = await open();
  local.agent.move(1);
  expect(used()).toEqual(["fiscal", "large", "high"]);
  local.model.variant.cycle();
  // After "high", the last variant, comes none. It is stored as null, not undefined, so that the
  // agent's own "high" does not come back.
  expect(local.model.variant.selected()).toBeNull();
  expect(used()[2]).toBeUndefined();
  local.model.variant.cycle();
  expect(used()[2]).toBe("low");
  local.agent.move(1);
  // "comptable" has neither model nor variant of its own, so those of the previous selection stay.
  expect(used()).toEqual(["comptable", "large", "low"]);

  local.model.set({ providerID: "p", modelID: "small" }, { recent: true });
  local.model.set({ providerID: "p", modelID: "other" }, { recent: true });
  local.model.cycle(1);
  expect(used()[1]).toBe("small");
  // Cycling goes from "other" to "small" without pushing it, so the recent order stays as it was
  // and further steps can reach each recent model.
  expect(models.recent.list().map(({ modelID }) => modelID)).toEqual(["other", "small"]);
  close();
});

test("a new session goes on with what its draft showed, also after a restart", async () => {
  // Both windows share this object, which is how the second one finds what the first one stored.
  const items = {};
  const { local, used, go, close } = await open({ items });
  local.model.set({ providerID: "p", modelID: "small" });
  local.session.promote(folder, "ses_new");
  local.session.promote("/w/987654321", "ses_far");
  // Once promoted, the draft no longer holds "small" and the default shows again.
  expect(used()[1]).toBe("other");
  go(route("ses_new"));
  await vi.waitFor(() => expect(used()[1]).toBe("small"));
  close();

  const next = await open({ items, id: "ses_new" });
  await vi.waitFor(() => expect(next.used()[1]).toBe("small"));
  const asked = (sessionID: string) =>
    next.local.session.restore({
      sessionID,
      agent: "fiscal",
      model: { providerID: "p", modelID: "large" },
    } as UserMessage);
  await asked("ses_new");
  // The session has a selection of its own, and the one from its message does not replace it.
  expect(next.used()[1]).toBe("small");
  next.go(route("ses_old"));
  await vi.waitFor(() => expect(next.used()[1]).toBe("other"));
  await asked("ses_old");
  // The message names no variant, which is restored as an explicit none; otherwise the agent's
  // "high" would show.
  expect(next.used()).toEqual(["fiscal", "large", undefined]);
  next.close();
});
