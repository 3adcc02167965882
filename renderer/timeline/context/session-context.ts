/*
 * Gives the figures of the session in the route as functions that are read while drawing, so a
 * change of route, language or data shows by itself. Messages and providers lead to the use of the
 * context window, and messages or the session's record lead to the totals. The formatters put a
 * dash where a figure is unknown.
 */
import { useParams } from "@solidjs/router";
import { createMemo } from "solid-js";
import { type Totals, totalsOf } from "../../../platform/agent-server/client";
import { useLanguage } from "../../foundation/language/context";
import { useData } from "../../message/data";
import { useSync } from "../../sync/bundles/contexts";
import { getSessionContextMetrics } from "./metrics";

/** The figures of the session on screen, and how they are written. */
export function useSessionContext() {
  const params = useParams<{ id?: string }>();
  const { store } = useData();
  const sync = useSync();
  const { intl } = useLanguage();
  const messages = () => (params.id && store.message[params.id]) || [];
  const used = createMemo(() => getSessionContextMetrics(messages(), store.provider.all));

  /** What isn't loaded is known from the session's record. */
  const totals = createMemo<Partial<Totals>>(() => {
    // Without a session in the route the id is empty, and an absent record ends in an empty
    // object, so `totals()` can be read without a check.
    const id = params.id ?? "";
    // Adding up messages is right only once no older ones are left to load; until then the sum
    // would be too low.
    const isWhole = !sync.session.history.more(id);
    return (isWhole ? totalsOf(messages()) : sync.session.get(id)?.summary) ?? {};
  });

  // Zero is a known figure and is written as 0; only undefined becomes a dash.
  const number = (value: number | undefined) =>
    value === undefined ? "—" : new Intl.NumberFormat(intl()).format(value);
  return {
    sessionID: () => params.id,
    messages,
    /** The latest answer's part of the context window. */
    used,
    number,
    // Takes whole percents, while the formatter expects a fraction: 42 is passed on as 0.42 and
    // written as 42 percent.
    percent: (value: number | undefined) =>
      value === undefined
        ? "—"
        : new Intl.NumberFormat(intl(), { style: "percent" }).format(value / 100),
    totals,
    cost: () => {
      const { cost } = totals();
      const format = { style: "currency", currency: "USD" } as const;
      return cost === undefined ? "—" : new Intl.NumberFormat(intl(), format).format(cost);
    },
    // Unlike the other formatters, this one gives a dash for 0 as well as for undefined.
    time: (value: number | undefined) =>
      value
        ? new Intl.DateTimeFormat(intl(), { dateStyle: "medium", timeStyle: "short" }).format(value)
        : "—",
  };
}

export type SessionContext = ReturnType<typeof useSessionContext>;
