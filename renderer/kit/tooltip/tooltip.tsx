/*
 * Wraps its children in a trigger element and shows a hint on hover or keyboard focus, keeping the
 * open state here rather than in the control kit. Listeners on the trigger and a mutation observer
 * feed one store of flags. Using the trigger, or something opening inside it, blocks and closes
 * the hint; the block falls once pointer and focus are outside and nothing inside is expanded.
 * Requests from the kit are checked against the same flags, and a second effect ties the open hint
 * to the control it describes.
 */
import * as KitTooltip from "@kobalte/core/tooltip";
import {
  createEffect,
  createSignal,
  type JSX,
  mergeProps,
  onCleanup,
  type ParentProps,
  Show,
  splitProps,
} from "solid-js";
import { createStore } from "solid-js/store";
import { firstFocusable } from "../focusable";
import { exposeAboveDialogs } from "../popover/layers";
import "./tooltip.css";

export interface TooltipProps
  extends ParentProps<
    Omit<
      KitTooltip.TooltipRootProps,
      "children" | "open" | "defaultOpen" | "onOpenChange" | "closeDelay"
    >
  > {
  value: JSX.Element;
  class?: string | undefined;
  contentClass?: string | undefined;
  contentStyle?: JSX.CSSProperties | undefined;
  /** Leaves the children alone: no tooltip, no element around them. */
  inactive?: boolean | undefined;
  /**
   * Wins over the inner state; while it is set, the kit's requests to open or close are dropped.
   */
  forceOpen?: boolean | undefined;
}

const EXPANDED = '[aria-expanded="true"], [data-expanded]';

/** A hint over whatever it wraps. It leaves as soon as that is used. */
export function Tooltip(props: TooltipProps) {
  return (
    <Show when={!props.inactive} fallback={props.children}>
      <ActiveTooltip {...props} />
    </Show>
  );
}

function ActiveTooltip(props: TooltipProps) {
  // The defaults come first, so a caller's own values win, while an explicit `undefined` falls
  // back to them. Whatever is not split off goes to the kit's root.
  const [local, root] = splitProps(mergeProps({ ignoreSafeArea: true, gutter: 4 }, props), [
    "value",
    "children",
    "class",
    "contentClass",
    "contentStyle",
    "inactive",
    "forceOpen",
  ]);
  const [trigger, setTrigger] = createSignal<HTMLElement>();
  const [content, setContent] = createSignal<HTMLElement>();
  // `block` refuses to open, `expand` tells that something inside the trigger is open itself.
  const [state, setState] = createStore({ open: false, block: false, expand: false });

  const close = () => setState("open", false);
  const isFocusInside = () => Boolean(trigger()?.contains(document.activeElement));

  // Does nothing while a reason for the block remains, so each event that may remove one has to
  // call it again.
  function dropBlock(isExpanded = state.expand) {
    if (isExpanded || trigger()?.matches(":hover") || isFocusInside()) return;
    setState("block", false);
  }

  function block() {
    setState({ block: true, open: false });
  }

  // Runs at mount and after each mutation. If a menu closes and gives the focus back to its
  // button, the block stays, and the hint does not pop up over the button just used.
  function syncWithContents(element: HTMLElement) {
    // `querySelector` looks only below the wrapper, so a `data-expanded` on the wrapper itself
    // does not block its own hint.
    const isExpanded = element.querySelector(EXPANDED) !== null;
    setState("expand", isExpanded);
    if (isExpanded) block();
    else dropBlock(isExpanded);
  }

  function onOpenChange(open: boolean) {
    // The kit opens after a delay: by then a dialog may lie over the trigger.
    const isStillMeant = !state.block && (trigger()?.matches(":hover") || isFocusInside());
    // A request to close needs no further condition; one to open must still be meant.
    if (!local.forceOpen && (!open || isStillMeant)) setState("open", open);
  }

  createEffect(() => {
    const element = trigger();
    if (!element) return;
    const listeners: [string, (event: Event) => void][] = [
      ["pointerdown", block],
      [
        "keydown",
        (event) => {
          // Other keys, such as letters typed into a field, leave the hint alone.
          if (event instanceof KeyboardEvent && ["Enter", " "].includes(event.key)) block();
        },
      ],
      [
        "pointerleave",
        (event) => {
          // `pointerleave` does not bubble, but a capturing listener also gets it for elements
          // inside. Moving between those is not leaving the trigger.
          if (event.target !== element) return;
          // A control that has the focus keeps its hint when the pointer goes.
          if (!isFocusInside()) close();
          dropBlock();
        },
      ],
      // The control kit listens on the wrapper, which the focus never reaches.
      [
        "focusin",
        (event) => {
          // Focus that a mouse press gives to a button does not match `:focus-visible`, so it
          // opens nothing.
          const isByKeyboard =
            event.target instanceof Element && event.target.matches(":focus-visible");
          if (isByKeyboard && !state.block) setState("open", true);
        },
      ],
      [
        "focusout",
        () => {
          // During `focusout` the next element does not have the focus yet. A frame later it is
          // clear whether the focus only moved within the trigger.
          requestAnimationFrame(() => {
            if (!isFocusInside() && !element.matches(":hover")) close();
            dropBlock();
          });
        },
      ],
    ];
    // Capturing lets these run before a child can stop the event. The removal below must pass the
    // same `true`, or the listeners would stay.
    for (const [type, listener] of listeners) element.addEventListener(type, listener, true);

    // The observer reports later changes only, so what is already expanded is read here.
    syncWithContents(element);
    const observer = new MutationObserver(() => syncWithContents(element));
    // Giving `attributeFilter` turns on watching attributes by itself.
    observer.observe(element, {
      childList: true,
      subtree: true,
      attributeFilter: ["aria-expanded", "data-expanded"],
    });
    onCleanup(() => {
      observer.disconnect();
      for (const [type, listener] of listeners) element.removeEventListener(type, listener, true);
    });
  });

  /** The hint belongs to the control inside the wrapper, unless it only repeats its name. */
  createEffect(() => {
    const hint = content();
    const control = firstFocusable(trigger());
    // `ariaLabel` holds only the `aria-label` attribute; a name that comes from visible text is
    // not compared.
    if (!state.open || !hint || !control || control.ariaLabel === hint.textContent) return;
    const before = control.getAttribute("aria-describedby");
    // Keeps a description that the control already has: "help" and a hint "tip" give "help tip",
    // and with none before, just "tip".
    control.setAttribute("aria-describedby", [before, hint.id].filter(Boolean).join(" "));
    // Runs when the hint closes or changes. An attribute that was absent is removed rather than
    // left empty.
    onCleanup(() => {
      if (before === null) control.removeAttribute("aria-describedby");
      else control.setAttribute("aria-describedby", before);
    });
  });

  return (
    <KitTooltip.Root
      {...root}
      closeDelay={0}
      open={local.forceOpen || state.open}
      onOpenChange={onOpenChange}
    >
      <KitTooltip.Trigger
        ref={setTrigger}
        as="div"
        data-component="tooltip-trigger"
        class={local.class}
        aria-describedby={undefined}
        type={undefined}
      >
        {local.children}
      </KitTooltip.Trigger>
      <KitTooltip.Portal>
        <KitTooltip.Content
          ref={(element: HTMLElement) => {
            setContent(element);
            exposeAboveDialogs(element);
          }}
          data-component="tooltip"
          data-placement={root.placement}
          data-force-open={local.forceOpen}
          class={local.contentClass}
          style={local.contentStyle}
          onPointerDownOutside={(event: Event) => event.preventDefault()}
        >
          {local.value}
        </KitTooltip.Content>
      </KitTooltip.Portal>
    </KitTooltip.Root>
  );
}

interface TooltipKeybindProps extends Omit<TooltipProps, "value"> {
  title: string;
  keybind: string;
}

/**
 * The key is only displayed; nothing here listens for it.
 */
export function TooltipKeybind(props: TooltipKeybindProps) {
  const [local, rest] = splitProps(props, ["title", "keybind"]);
  return (
    <Tooltip
      {...rest}
      value={
        <div data-slot="tooltip-keybind">
          <span>{local.title}</span>
          <span data-slot="tooltip-keybind-key">{local.keybind}</span>
        </div>
      }
    />
  );
}
