/** The scope that stands above a source's rows. */
export interface MdxScopeInfo {
  /** "period", "global", "agent-snapshot", or what a tool says. */
  readonly kind: string;
  readonly label: string;
  readonly dateFrom?: string;
  readonly dateTo?: string;
  readonly fallbackFromLabel?: string;
}

/** Lets one source of a view alone tell of the scope that several share. */
export interface SourceScopeRegistry {
  /** Whether this source is the one. */
  claimSourceScope(key: string, ownerId: string): boolean;
  releaseSourceScope(ownerId: string): void;
  resetSourceScopes(): void;
}

export const mdxSourceScopeKey = (scope: MdxScopeInfo): string =>
  [scope.kind, scope.label, scope.dateFrom, scope.dateTo, scope.fallbackFromLabel]
    .map((part) => part ?? "")
    .join("\u001f");

export function createMdxSourceScopeRegistry(): SourceScopeRegistry {
  const owners = new Map<string, string>();
  const release = (ownerId: string) => {
    for (const [key, owner] of owners) if (owner === ownerId) owners.delete(key);
  };
  return {
    claimSourceScope(key, ownerId) {
      if (owners.get(key) === ownerId) return true;
      release(ownerId);
      if (owners.has(key)) return false;
      owners.set(key, ownerId);
      return true;
    },
    releaseSourceScope: release,
    resetSourceScopes: () => owners.clear(),
  };
}
