/*
 * Turns the calls of a session into events and episodes that follow the books. Calls and the ids
 * of undone actions make the events, the questions these raised are looked up among those still
 * open, and each effect is then marked as answered or not. Episodes are built from the marked
 * events and kept in a store.
 */
import { type Accessor, createComputed, createMemo } from "solid-js";
import { createStore, reconcile } from "solid-js/store";
import { useDatabase } from "../data/context";
import { openQuestionsSql, UNDONE_ACTIONS_SQL } from "./activity-sql";
import { type ActivityEpisode, buildEpisodes } from "./episodes/episodes";
import { collectEvents } from "./events/collect";
import type { ReadCall } from "./events/read-call";
import type { BookChange } from "./records";

const isChange = ({ presentation }: ReadCall) => Boolean(presentation?._correlation_id);

/** What the agent did in a session, beside what became of it since. */
export function createActivity(calls: Accessor<readonly ReadCall[]>) {
  const database = useDatabase();
  const undone = database.rows(() => (calls().some(isChange) ? UNDONE_ACTIONS_SQL : undefined));
  // Until the rows are here the set is empty, so nothing counts as undone.
  const undoneIds = createMemo(() => new Set(undone.value()?.map(({ id }) => id)));
  const told = createMemo(() => collectEvents(calls(), database.periodLabel, undoneIds()));

  const asked = createMemo(() => {
    const effects = told().flatMap((event) => event.effects);
    const ids = effects.flatMap(({ kind, entityId }) => (kind === "added" ? entityId : []));
    // Several effects may name one piece, so its id goes in once; with no ids there is no
    // statement.
    return ids.length > 0 ? openQuestionsSql([...new Set(ids)]) : undefined;
  });
  const questions = database.rows(asked);

  // Answers are added here and not in told: the statement for the questions is made from told,
  // which would otherwise depend on its own rows.
  const events = createMemo(() => {
    const open = questions.value();
    const isOpen = new Set(open?.map(({ id, code }) => `${id} ${code}`));
    // While the rows are missing isAnswered stays false. Once they are here, an added no_match on
    // doc_2 is answered if "doc_2 no_match" isn't among them.
    return told().map((event) => ({
      ...event,
      effects: event.effects.map((effect) => ({
        ...effect,
        isAnswered:
          open !== undefined &&
          effect.kind === "added" &&
          !isOpen.has(`${effect.entityId} ${effect.code}`),
      })),
    }));
  });
  // Rows that one reads stay while the agent adds others.
  const [shown, setShown] = createStore<{ episodes: readonly ActivityEpisode[] }>({ episodes: [] });
  createComputed(() => setShown("episodes", reconcile(buildEpisodes(events()), { key: "key" })));
  return {
    events,
    episodes: () => shown.episodes,
    isUndone: ({ correlationId }: BookChange) => undoneIds().has(correlationId),
    /** Resolves when the list of undone actions is as the books have it. */
    undoneArrived: undone.arrived,
  };
}

export type SessionActivity = ReturnType<typeof createActivity>;
