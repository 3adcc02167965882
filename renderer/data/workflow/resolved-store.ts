import { createSignal } from "solid-js";
import { prefersReducedMotion } from "../../kit/reduced-motion";
import {
  normalizeResolvedPhaseId,
  type ResolvedBlocking,
  type ResolvedPage,
} from "./resolved-blockings";
import { GLOBAL_WORKFLOW_ID } from "./snapshot";

export interface ResolvedKey {
  readonly periodId?: string | null;
  readonly entityType?: string;
  readonly entityId?: string;
  readonly code: string;
}

type ResolvedLoader = (page: {
  readonly periodId: string | null;
  /** Time of the last entry that is there. */
  readonly beforeTs?: string;
}) => Promise<ResolvedPage>;

type Period = string | null | undefined;

const bucketOf = (periodId: Period) => periodId ?? GLOBAL_WORKFLOW_ID;
const periodOf = (bucket: string) => (bucket === GLOBAL_WORKFLOW_ID ? null : bucket);

function scrollToPoint(code: string) {
  const value = CSS.escape(code);
  const selector = `[data-workflow-code="${value}"], [data-workflow-codes~="${value}"]`;
  const behavior = prefersReducedMotion() ? "auto" : "smooth";
  document.querySelector(selector)?.scrollIntoView({ behavior, block: "center" });
}

/** The settled points that a screen shows, by period, and the one that it highlights. */
export function createWorkflowResolvedStore() {
  const [buckets, setBuckets] = createSignal<ReadonlyMap<string, ResolvedPage>>(new Map());
  const [highlightedKey, setHighlightedKey] = createSignal<ResolvedKey | null>(null);
  let load: ResolvedLoader | undefined;
  /** Goes up when all is cleared: what was asked for before belongs to another company. */
  let epoch = 0;

  async function read(bucket: string, beforeTs?: string): Promise<ResolvedPage | undefined> {
    const asked = epoch;
    const page = await load?.({ periodId: periodOf(bucket), ...(beforeTs && { beforeTs }) });
    return asked === epoch ? page : undefined;
  }

  const put = (pages: Iterable<readonly [string, ResolvedPage]>) =>
    setBuckets((current) => new Map([...current, ...pages]));

  const entriesOf = (periodId: Period) => buckets().get(bucketOf(periodId))?.entries ?? [];

  return {
    setLoadFn(loader: ResolvedLoader) {
      load = loader;
    },

    async refresh(periodId?: Period): Promise<void> {
      const bucket = bucketOf(periodId);
      const page = await read(bucket).catch(() => undefined);
      if (page) put([[bucket, page]]);
    },

    async loadMore(periodId?: Period): Promise<void> {
      const bucket = bucketOf(periodId);
      const last = buckets().get(bucket);
      if (!last?.hasMore) return;
      const before = last.entries.at(-1)?.resolvedAt;
      if (before === undefined || Number.isNaN(before)) return;
      const page = await read(bucket, new Date(before).toISOString()).catch(() => undefined);
      // It follows what was there when it was asked for, and nothing that came meanwhile.
      if (!page || buckets().get(bucket) !== last) return;
      put([[bucket, { ...page, entries: [...last.entries, ...page.entries] }]]);
    },

    hasMore: (periodId?: Period) => buckets().get(bucketOf(periodId))?.hasMore ?? false,

    /** The first page of all that is shown, replaced in one step. */
    async refreshLoaded(): Promise<void> {
      const pages = await Promise.all(
        [...buckets().keys()].map(async (bucket) => [bucket, await read(bucket)] as const),
      );
      put(pages.flatMap(([bucket, page]) => (page ? [[bucket, page] as const] : [])));
    },

    resolved: (): ResolvedBlocking[] => [...buckets().values()].flatMap(({ entries }) => entries),

    resolvedForPhase(phaseId: string, periodId?: Period): ResolvedBlocking[] {
      const phase = normalizeResolvedPhaseId(phaseId);
      return entriesOf(periodId).filter(
        (entry) => normalizeResolvedPhaseId(entry.phaseId, entry.code) === phase,
      );
    },

    highlightedKey,
    setHighlight(key: ResolvedKey | null) {
      setHighlightedKey(key);
      if (key) requestAnimationFrame(() => scrollToPoint(key.code));
    },

    clearAll() {
      epoch++;
      setBuckets(new Map());
      setHighlightedKey(null);
    },
  };
}
