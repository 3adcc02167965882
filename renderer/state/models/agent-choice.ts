import { type Accessor, createMemo, createSignal } from "solid-js";
import type { Agent } from "../../../platform/agent-server/client";
import type { createSelections } from "./selections";

export type Direction = 1 | -1;

/** The item beside another one, going round at the ends. */
export const neighbour = <Item>(list: readonly Item[], index: number, direction: Direction) =>
  list[(index + direction + list.length) % list.length];

/** Which agent answers: the session's own, else the one chosen last, else the first. */
export function createAgentChoice(
  agents: Accessor<readonly Agent[]>,
  selections: ReturnType<typeof createSelections>,
) {
  const [chosen, setChosen] = createSignal<string>();
  const list = createMemo(() =>
    agents().filter(({ mode, hidden }) => mode !== "subagent" && !hidden),
  );
  const find = (name: string | undefined) =>
    list().find((agent) => agent.name === name) ?? list()[0];
  const current = createMemo(() => find(selections.current()?.agent ?? chosen()));

  /** An agent brings its own model and variant along, where it has them. */
  function set(name: string | undefined) {
    const agent = find(name);
    setChosen(agent?.name);
    if (!agent) return;
    const previous = selections.current();
    selections.set({
      agent: agent.name,
      model: agent.model ?? previous?.model,
      variant: agent.variant ?? previous?.variant,
    });
  }

  return {
    list,
    current,
    set,
    move(direction: Direction) {
      const place = list().findIndex(({ name }) => name === current()?.name);
      set(neighbour(list(), place, direction)?.name);
    },
  };
}
