/*
 * Shows drag sorting on a horizontal strip of tabs and on a vertical list of rows. createOrder
 * joins a signal of ids to a sorting object for one axis; both displays render from the ids, so a
 * move shows as soon as onMove sets the new order. Each display calls createOrder for itself and
 * keeps its own order.
 */
import { createSignal, For } from "solid-js";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { fadeSideways } from "../../kit/scroll-fade";
import { DraggedPicture } from "../../kit/sorting/dragged-picture";
import { createSorting } from "../../kit/sorting/sorting";
import { Tabs } from "../../kit/tabs/tabs";
import type { Section } from "../section";
import "./canon.css";

/**
 * Each name serves as both id and label, so the names must be distinct.
 */
const names = ["Grand livre", "TVA nov.", "FA-2026-11872.pdf", "Transactions", "Tiers", "Balance"];

function createOrder(axis: "x" | "y") {
  const [ids, setIds] = createSignal(names);
  const sorting = createSorting({
    ids,
    axis,
    onMove(id, over) {
      // The place is read before the moved id is taken out. Moving place 0 over place 2 therefore
      // puts it after its target, while moving place 4 over place 1 puts it before. The over id
      // must be in the list.
      const place = ids().indexOf(over);
      setIds(
        ids()
          .filter((other) => other !== id)
          .toSpliced(place, 0, id),
      );
    },
  });
  return { ids, sorting };
}

function SortedTabs() {
  const { ids, sorting } = createOrder("x");
  return (
    <Tabs data-tolvo-tabs="session-top" defaultValue={names[0]}>
      <Tabs.List
        ref={(element) => {
          // Both helpers need the same list element, so one ref callback serves them.
          sorting.list(element);
          fadeSideways(element);
        }}
      >
        <For each={ids()}>
          {(id) => (
            <Tabs.Trigger
              value={id}
              aria-keyshortcuts={sorting.keys}
              closeButton={
                <button type="button" aria-label="Fermer l'onglet">
                  <OutlineIcon name="x" />
                </button>
              }
            >
              <OutlineIcon name="book-open" />
              <span>{id}</span>
            </Tabs.Trigger>
          )}
        </For>
      </Tabs.List>
      <DraggedPicture sorting={sorting}>
        {(id) => <div class="tolvo-canon-tab">{id}</div>}
      </DraggedPicture>
    </Tabs>
  );
}

function SortedRows() {
  const { ids, sorting } = createOrder("y");
  return (
    <div ref={sorting.list} class="canon-sidebar">
      <For each={ids()}>
        {(id) => (
          <button
            type="button"
            class="tolvo-canon-sidebar-row"
            data-value={id}
            aria-keyshortcuts={sorting.keys}
          >
            {id}
          </button>
        )}
      </For>
      <DraggedPicture sorting={sorting}>
        {(id) => <div class="tolvo-canon-sidebar-row">{id}</div>}
      </DraggedPicture>
    </div>
  );
}

const Sorting = () => (
  <>
    <h2>Tabs</h2>
    <div class="canon-panel">
      <SortedTabs />
    </div>
    <h2>Rows</h2>
    <SortedRows />
  </>
);

export default { title: "Sorting", component: Sorting } satisfies Section;
