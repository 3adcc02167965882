/*
 * Supplies the pieces of a list around its rows: the position of each group, headers that know
 * when they stick to the top, and the text shown instead of rows. Group offsets turn an index
 * within a group into a place in the whole list.
 */
import { createEffect, createMemo, createSignal, For, type JSX, onCleanup, Show } from "solid-js";
import { useI18n } from "../../i18n/ui";
import type { ListGroup } from "./filter";

/** The groups, each with the number of items before it. */
export function Groups<Item>(props: {
  groups: ListGroup<Item>[];
  children: (group: ListGroup<Item>, offset: number, isLast: boolean) => JSX.Element;
}) {
  // Groups of 2, 3 and 1 items get the offsets 0, 2 and 5.
  const placed = createMemo(() => {
    let offset = 0;
    return props.groups.map((group, index) => {
      const place = { group, offset, isLast: index === props.groups.length - 1 };
      offset += group.items.length;
      return place;
    });
  });
  return (
    <For each={placed()}>
      {({ group, offset, isLast }) => props.children(group, offset, isLast)}
    </For>
  );
}

export function GroupHeader(props: { scroller: HTMLElement | undefined; children: JSX.Element }) {
  const [isStuck, setStuck] = createSignal(false);
  let header: HTMLElement | undefined;

  createEffect(() => {
    const area = props.scroller;
    if (!area) return;
    const check = () => {
      const distance = header
        ? header.getBoundingClientRect().top - area.getBoundingClientRect().top
        : Number.POSITIVE_INFINITY;
      // One pixel of tolerance absorbs fractional positions. Without the scrollTop condition the
      // first header would count as stuck in an unscrolled list.
      setStuck(distance <= 1 && area.scrollTop > 0);
    };
    // No scroll event may have come yet, so the state is set once at the start.
    check();
    area.addEventListener("scroll", check, { passive: true });
    onCleanup(() => area.removeEventListener("scroll", check));
  });

  return (
    <div
      ref={(element) => {
        header = element;
      }}
      data-slot="list-header"
      data-stuck={isStuck()}
    >
      {props.children}
    </div>
  );
}

export function EmptyMessage(props: {
  isLoading: boolean;
  filter: string;
  loadingMessage: string | undefined;
  emptyMessage: string | undefined;
}) {
  const { t } = useI18n();
  // Undefined stands for the message that quotes the typed text. Loading comes first, then the
  // caller's own message, which wins even when a text is typed.
  const plain = () => {
    if (props.isLoading) return props.loadingMessage ?? t("ui.list.loading");
    return props.emptyMessage ?? (props.filter ? undefined : t("ui.list.empty"));
  };
  return (
    <Show when={plain() === undefined} fallback={plain()}>
      {t("ui.list.emptyWithFilter.prefix")} <span data-slot="list-filter">"{props.filter}"</span>
      <Show when={t("ui.list.emptyWithFilter.suffix")}>{(suffix) => <> {suffix()}</>}</Show>
    </Show>
  );
}
