import { createContext, type JSX, type ParentProps, Show, useContext } from "solid-js";

interface ServiceInput<Value extends object, Props extends object> {
  /** Begins the message of a failed `use`. */
  name: string;
  /** Whether the provider holds its children back until the service is ready. */
  gate?: boolean;
  /** May return a member `ready`, a value or an accessor: the gate follows it. */
  init: (props: Props) => Value;
}

interface Service<Value extends object, Props extends object> {
  provider: (props: ParentProps<Props>) => JSX.Element;
  use: () => Value;
  tryUse: () => Value | undefined;
}

function isReady(service: object) {
  if (!("ready" in service)) return true;
  const { ready } = service;
  return Boolean(typeof ready === "function" ? ready() : ready);
}

/** Makes a service of the window: its provider, and the accessors that find it from below. */
export function createSimpleContext<Value extends object, Props extends object = object>(
  input: ServiceInput<Value, Props>,
): Service<Value, Props> {
  const Context = createContext<Value>();
  const tryUse = () => useContext(Context);

  return {
    provider(props) {
      const service = input.init(props);
      return (
        <Show when={input.gate === false || isReady(service)}>
          <Context.Provider value={service}>{props.children}</Context.Provider>
        </Show>
      );
    },
    tryUse,
    use() {
      const service = tryUse();
      if (!service) throw new Error(`${input.name} context must be used within a context provider`);
      return service;
    },
  };
}
