import { useParams } from "@solidjs/router";
import { createMemo } from "solid-js";
import { useLanguage } from "../../foundation/language/context";
import { useData } from "../../message/data";
import { getSessionContextMetrics, totalCost } from "./metrics";

/** The figures of the session on screen, and how they are written. */
export function useSessionContext() {
  const params = useParams<{ id?: string }>();
  const { store } = useData();
  const { intl } = useLanguage();
  const messages = () => (params.id && store.message[params.id]) || [];
  const used = createMemo(() => getSessionContextMetrics(messages(), store.provider.all));

  const number = (value: number | undefined) =>
    value === undefined ? "—" : new Intl.NumberFormat(intl()).format(value);
  return {
    sessionID: () => params.id,
    messages,
    /** The latest answer's part of the context window. */
    used,
    number,
    percent: (value: number | undefined) => (value === undefined ? "—" : `${number(value)}%`),
    cost: () =>
      new Intl.NumberFormat(intl(), { style: "currency", currency: "USD" }).format(
        totalCost(messages()),
      ),
    time: (value: number | undefined) =>
      value
        ? new Intl.DateTimeFormat(intl(), { dateStyle: "medium", timeStyle: "short" }).format(value)
        : "—",
  };
}

export type SessionContext = ReturnType<typeof useSessionContext>;
