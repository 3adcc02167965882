import { onMount } from "solid-js";
import { List, type ListProps } from "../../kit/list/list";

/** A list without search that has the keys as soon as it is there. */
export function ReadyList<Item>(props: ListProps<Item>) {
  let host!: HTMLDivElement;
  onMount(() => {
    const first = host.querySelector<HTMLElement>("[role=option]");
    // A dialog that opens with the list gives the focus to what asks for it.
    first?.setAttribute("autofocus", "");
    first?.focus({ preventScroll: true });
  });
  return (
    <div
      ref={(element) => {
        host = element;
      }}
    >
      <List {...props} />
    </div>
  );
}
