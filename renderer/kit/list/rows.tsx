import { type Accessor, createMemo, createSignal, For, type JSX, onCleanup, Show } from "solid-js";

/** Also how many rows are drawn at once: more than a list shows, as a rule. */
const BLOCK_SIZE = 40;

interface RowsProps<Item> {
  items: Item[];
  /** How many rows of the list stand before these. */
  offset: number;
  /** How many rows the whole list has. */
  total: number;
  /** Places in the whole list whose rows must exist, such as the active one's. */
  needed: number[];
  scroller: HTMLElement | undefined;
  children: (item: Item, index: Accessor<number>) => JSX.Element;
}

/** Draws the rows of a long list in blocks, and a block only once it comes near to the visible part. */
export function Rows<Item>(props: RowsProps<Item>) {
  const [rowHeight, setRowHeight] = createSignal<number>();
  const blocks = createMemo(() => {
    const { items, offset } = props;
    return Array.from({ length: Math.ceil(items.length / BLOCK_SIZE) }, (_, index) => ({
      start: index * BLOCK_SIZE,
      offset: offset + index * BLOCK_SIZE,
      items: items.slice(index * BLOCK_SIZE, (index + 1) * BLOCK_SIZE),
    }));
  });

  return (
    <Show
      when={props.total > BLOCK_SIZE}
      fallback={<For each={props.items}>{(item, index) => props.children(item, index)}</For>}
    >
      <For each={blocks()}>
        {(block) => {
          const [isNear, setNear] = createSignal(block.offset < BLOCK_SIZE);
          const isDrawn = createMemo(
            () =>
              isNear() ||
              props.needed.some(
                (place) => place >= block.offset && place < block.offset + block.items.length,
              ),
          );
          const observe = (element: HTMLElement) => {
            const observer = new IntersectionObserver(
              ([entry]) => {
                if (isDrawn() && entry) {
                  // Its height without the scaling of a popup that still opens.
                  setRowHeight(element.offsetHeight / block.items.length);
                  observer.disconnect();
                } else if (entry?.isIntersecting) setNear(true);
              },
              { root: props.scroller ?? null, rootMargin: "100% 0px" },
            );
            queueMicrotask(() => observer.observe(element));
            onCleanup(() => observer.disconnect());
          };
          return (
            <div
              ref={observe}
              style={{
                height: isDrawn()
                  ? undefined
                  : `calc(${block.items.length} * ${
                      rowHeight() ? `${rowHeight()}px` : "var(--charte-canon-menu-row-height)"
                    })`,
              }}
            >
              <Show when={isDrawn()}>
                <For each={block.items}>
                  {(item, index) => props.children(item, () => block.start + index())}
                </For>
              </Show>
            </div>
          );
        }}
      </For>
    </Show>
  );
}
