import { createSignal } from "solid-js";

/** The scope that stands above a source's rows. */
export interface MdxScopeInfo {
  /** "period", "global", "agent-snapshot", or what a tool says. */
  readonly kind: string;
  readonly label: string;
  readonly dateFrom?: string;
  readonly dateTo?: string;
  readonly fallbackFromLabel?: string;
}

/** Lets the first source of a view alone tell of the scope that several share. */
export interface SourceScopeRegistry {
  setSourceScope(ownerId: string, scope: MdxScopeInfo | undefined): void;
  removeSourceScope(ownerId: string): void;
  /** Whether no source above it tells the same. */
  tellsSourceScope(ownerId: string): boolean;
  /** The first period that is told. */
  period(): MdxScopeInfo | undefined;
}

const keyOf = (scope: MdxScopeInfo | undefined): string | undefined =>
  scope &&
  JSON.stringify([scope.kind, scope.label, scope.dateFrom, scope.dateTo, scope.fallbackFromLabel]);

export function createMdxSourceScopeRegistry(): SourceScopeRegistry {
  // In the order in which the sources were drawn, whichever of them is read first.
  const [scopes, setScopes] = createSignal<ReadonlyMap<string, MdxScopeInfo | undefined>>(
    new Map(),
  );
  return {
    setSourceScope: (ownerId, scope) =>
      void setScopes((before) => new Map(before).set(ownerId, scope)),
    removeSourceScope: (ownerId) =>
      void setScopes((before) => new Map([...before].filter(([owner]) => owner !== ownerId))),
    tellsSourceScope(ownerId) {
      const key = keyOf(scopes().get(ownerId));
      return [...scopes()].find(([, other]) => keyOf(other) === key)?.[0] === ownerId;
    },
    period: () => [...scopes().values()].find((scope) => scope?.kind === "period"),
  };
}
