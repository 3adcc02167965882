import { type Accessor, createMemo } from "solid-js";
import { sameList } from "../../foundation/values";

/** Shown when no other tab can be; never stored. */
const EMPTY_TAB = "empty";

interface SessionTabsInput {
  /** The session's stored tabs; "review" may be active without being listed. */
  readonly tabs: Accessor<{ active(): string | undefined; all(): readonly string[] }>;
  readonly pathFromTab: (tab: string) => string | undefined;
  readonly normalizeTab: (tab: string) => string;
  /** Whether the review tab may be shown. */
  readonly review?: Accessor<boolean>;
  readonly hasReview?: Accessor<boolean>;
}

/** What a session's screens read of its stored tabs, so that all agree on the one that is shown. */
export function createSessionTabs(input: SessionTabsInput) {
  const { pathFromTab, normalizeTab, review = () => false, hasReview = () => false } = input;
  const stored = () => input.tabs().active();
  const canonical = (tab: string) => (pathFromTab(tab) === undefined ? tab : normalizeTab(tab));

  const contextOpen = createMemo(
    () => stored() === "context" || input.tabs().all().includes("context"),
  );
  const openedTabs = createMemo<readonly string[]>(
    () => {
      const listed = input.tabs().all();
      const others = listed.filter((tab) => tab !== "context" && tab !== "review");
      return [...new Set(others.map(canonical))];
    },
    [],
    { equals: sameList },
  );
  const activeTab = createMemo((): string => {
    const active = stored();
    if (active === "context" || (active === "review" && review())) return active;
    if (active !== undefined && pathFromTab(active) !== undefined) return normalizeTab(active);
    if (active && openedTabs().includes(active)) return active;
    const [first] = openedTabs();
    if (first !== undefined) return first;
    if (contextOpen()) return "context";
    return review() && hasReview() ? "review" : EMPTY_TAB;
  });
  const activeFileTab = createMemo(() =>
    openedTabs().includes(activeTab()) ? activeTab() : undefined,
  );
  const closableTab = createMemo(() => (activeTab() === "context" ? "context" : activeFileTab()));

  return { contextOpen, openedTabs, activeTab, activeFileTab, closableTab };
}
