import { type QueryClient, QueryObserver, type QueryObserverOptions } from "@tanstack/solid-query";
import { type Accessor, createRenderEffect, createSignal, onCleanup } from "solid-js";

interface Observed<Data> {
  readonly data: Data | undefined;
  readonly isPending: boolean;
}

/** A query's current answer as a signal: reading it suspends nothing. */
export function observeQuery<Data>(
  client: QueryClient,
  options: Accessor<QueryObserverOptions<Data>>,
): Accessor<Observed<Data>> {
  const observer = new QueryObserver<Data>(client, options());
  const read = ({ data, isPending }: Observed<Data>) => ({ data, isPending });
  const [answer, setAnswer] = createSignal(read(observer.getCurrentResult()), {
    equals: (a, b) => a.data === b.data && a.isPending === b.isPending,
  });
  createRenderEffect(() => observer.setOptions(options()));
  onCleanup(observer.subscribe((result) => setAnswer(read(result))));
  return answer;
}
