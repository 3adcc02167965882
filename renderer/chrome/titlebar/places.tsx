import { createSignal, onMount, type ParentProps, Show } from "solid-js";
import { Portal } from "solid-js/web";

/** Where other screens put their own controls into the title bar. */
export const titlebarPlaces = {
  left: "ferrolin-titlebar-left",
  mainLeft: "ferrolin-titlebar-main-left",
  center: "ferrolin-titlebar-center",
  right: "ferrolin-titlebar-right",
} as const;

/** Draws its children in one of the title bar's places; nothing while the title bar isn't there. */
export function InTitlebar(props: ParentProps<{ place: keyof typeof titlebarPlaces }>) {
  const [mounted, setMounted] = createSignal(false);
  onMount(() => setMounted(true));
  const mount = () =>
    mounted() ? (document.getElementById(titlebarPlaces[props.place]) ?? undefined) : undefined;
  return (
    <Show when={mount()} keyed>
      {(element) => (
        <Portal mount={element} ref={(wrapper) => wrapper.classList.add("titlebar-portal")}>
          {props.children}
        </Portal>
      )}
    </Show>
  );
}
