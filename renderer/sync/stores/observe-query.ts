import { type QueryClient, QueryObserver, type QueryObserverOptions } from "@tanstack/solid-query";
import { type Accessor, createRenderEffect, createSignal, onCleanup } from "solid-js";

interface Observed<Data> {
  readonly data: Data | undefined;
  /** No answer yet, whether or not it was asked for. */
  readonly isPending: boolean;
  /** The first answer is on its way. */
  readonly isLoading: boolean;
}

/** A query's current answer as a signal: reading it suspends nothing. */
export function observeQuery<Data>(
  client: QueryClient,
  options: Accessor<QueryObserverOptions<Data>>,
): Accessor<Observed<Data>> {
  const observer = new QueryObserver<Data>(client, options());
  const read = ({ data, isPending, isLoading }: Observed<Data>) => ({ data, isPending, isLoading });
  const [answer, setAnswer] = createSignal(read(observer.getCurrentResult()), {
    equals: (a, b) =>
      a.data === b.data && a.isPending === b.isPending && a.isLoading === b.isLoading,
  });
  createRenderEffect(() => observer.setOptions(options()));
  onCleanup(observer.subscribe((result) => setAnswer(read(result))));
  return answer;
}
