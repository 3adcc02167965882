import { untrack } from "solid-js";
import { createStore, reconcile } from "solid-js/store";
import type { Kept, Place, Places, Typed } from "../../declarations/desk";
import { persisted } from "../../foundation/storage/persisted";
import { Persist } from "../../foundation/storage/targets";
import { useSDK } from "../../sync/bundles/contexts";
import type { PlanMode } from "../../workflow/workflow-screen";
import type { ActivityTab } from "./target";

interface ReviewPlace {
  activityTab: ActivityTab;
  planMode: PlanMode;
  returns: Record<string, Place | undefined>;
  /** Into the boxes of returns. */
  typed: Record<string, Typed | undefined>;
  /** The last of the agent's work that the review went along with. */
  followed?: string;
}

/** Where the user is in a company's review: it opens there again when the page is loaded anew. */
export function createKeptPlace() {
  const { scope, directory } = useSDK();
  const [place, setPlace, , ready] = persisted(
    Persist.serverWorkspace(scope, directory, "review-place"),
    createStore<ReviewPlace>({
      activityTab: "actions",
      planMode: "actions",
      returns: {},
      typed: {},
    }),
  );
  let isFirst = true;
  const returns: Places = {
    get: (period) => place.returns[period],
    set: (period, shown) => setPlace("returns", period, shown),
    clear: () => setPlace("returns", reconcile({})),
  };
  const typed: Kept<Typed> = {
    get: (row) => place.typed[row],
    set: (row, boxes) => setPlace("typed", row, boxes),
  };
  return {
    activityTab: () => place.activityTab,
    setActivityTab: (tab: ActivityTab) => setPlace("activityTab", tab),
    planMode: () => place.planMode,
    setPlanMode: (mode: PlanMode) => setPlace("planMode", mode),
    returns,
    typed,
    ready,
    /** Whether to go along with the agent's work: not where that was done before the page was left. */
    isNews(work: string) {
      const isLeft = isFirst && untrack(() => place.followed) === work;
      isFirst = false;
      setPlace("followed", work);
      return !isLeft;
    },
  };
}
