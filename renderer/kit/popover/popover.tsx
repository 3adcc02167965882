import * as KitPopover from "@kobalte/core/popover";
import {
  type ComponentProps,
  createEffect,
  createMemo,
  createSignal,
  createUniqueId,
  type JSX,
  onCleanup,
  type ParentProps,
  Show,
  splitProps,
  type ValidComponent,
} from "solid-js";
import { useI18n } from "../../i18n/ui";
import { IconButton } from "../button/icon-button";
import { mergedClasses } from "../classes";
import { useDialogStackingOrder } from "../dialog/layer";
import { firstFocusable, focusables } from "../focusable";
import {
  exposeAboveDialogs,
  type PopoverLayer,
  tolvoPopoverLayers,
  trackPopoverLayer,
  watchOutside,
} from "./layers";
import "./popover.css";

interface PopoverProps<Trigger extends ValidComponent = "div">
  extends ParentProps<Omit<KitPopover.PopoverRootProps, "children">> {
  /** With `anchorRef` the panel hangs on what its caller has drawn already. */
  trigger?: JSX.Element;
  triggerAs?: Trigger | undefined;
  triggerProps?: Omit<ComponentProps<Trigger>, "children"> | undefined;
  title?: JSX.Element;
  description?: JSX.Element;
  class?: string | undefined;
  classList?: Record<string, boolean | undefined> | undefined;
  style?: JSX.CSSProperties | undefined;
  /** False draws the panel beside the trigger. */
  portal?: boolean | undefined;
}

type Dismissal = "escape" | "outside";

const isPopupOpen = () => [...tolvoPopoverLayers].some((layer) => layer.isPopup);

/** A panel that opens from its trigger, and stays open while the user works in what it opened. */
export function Popover<Trigger extends ValidComponent = "div">(props: PopoverProps<Trigger>) {
  const { t } = useI18n();
  const dialogOrder = useDialogStackingOrder();
  const triggerId = createUniqueId();
  const [local, root] = splitProps(props, [
    "trigger",
    "triggerAs",
    "triggerProps",
    "title",
    "description",
    "class",
    "classList",
    "style",
    "portal",
    "children",
    "open",
    "defaultOpen",
    "onOpenChange",
  ]);

  const [panel, setPanel] = createSignal<HTMLElement>();
  const [ownTrigger, setTrigger] = createSignal<HTMLElement>();
  const trigger = () => root.anchorRef?.() ?? ownTrigger();
  const [freeOpen, setFreeOpen] = createSignal(props.defaultOpen ?? false);
  const isOpen = createMemo(() => local.open ?? freeOpen());
  let dismissal: Dismissal | undefined;

  function changeOpen(open: boolean) {
    if (open) dismissal = undefined;
    local.onOpenChange?.(open);
    if (local.open === undefined) setFreeOpen(open);
  }

  function dismiss(reason: Dismissal) {
    dismissal = reason;
    changeOpen(false);
  }

  const layer: PopoverLayer = { content: panel, trigger };
  trackPopoverLayer(layer, isOpen);

  function onKeyDown(event: KeyboardEvent) {
    const isCovered = panel()?.closest('[aria-hidden="true"]');
    if (event.key !== "Escape" || isPopupOpen() || isCovered) return;
    dismiss("escape");
    event.preventDefault();
    event.stopPropagation();
  }

  watchOutside(layer, isOpen, () => dismiss("outside"));

  /**
   * The panel stands at the end of the page, but for the user behind its trigger: Tab goes on from
   * there.
   */
  function leaveByTab(event: KeyboardEvent) {
    const surface = panel();
    const opener = trigger();
    if (event.key !== "Tab" || event.defaultPrevented || local.portal === false) return;
    if (!opener || !surface?.contains(event.target as Node)) return;
    const controls = focusables(surface);
    const isLast = controls.length === 0 || event.target === controls.at(-1);
    const isFirst = event.target === surface || event.target === controls[0];
    if (event.shiftKey ? !isFirst : !isLast) return;
    (focusables(opener).at(-1) ?? opener).focus({ preventScroll: true });
    if (event.shiftKey) event.preventDefault();
  }

  function focusPanel() {
    // Whoever types in the trigger goes on typing.
    const typing = trigger()?.querySelector("input");
    if (typing && typing === document.activeElement) return;
    // On a busy machine the user may have chosen a field by now.
    if (panel()?.contains(document.activeElement)) return;
    // What the panel is for comes before its close button.
    const body = panel()?.querySelector('[data-slot="popover-body"]') ?? undefined;
    (firstFocusable(body) ?? panel())?.focus({ preventScroll: true });
  }

  // Not when the panel is mounted: one that opens again during its exit is still there.
  createEffect(() => {
    if (!isOpen()) return;
    const frame = requestAnimationFrame(focusPanel);
    onCleanup(() => cancelAnimationFrame(frame));
  });

  createEffect(() => {
    if (!isOpen()) return;
    window.addEventListener("keydown", onKeyDown, true);
    onCleanup(() => {
      window.removeEventListener("keydown", onKeyDown, true);
      // At once, not after the panel's exit: the next key is meant for the trigger.
      if (dismissal !== "outside" && panel()?.contains(document.activeElement)) {
        trigger()?.focus({ preventScroll: true });
      }
    });
  });

  const Panel = () => (
    <KitPopover.Content
      ref={(element: HTMLElement) => {
        setPanel(element);
        exposeAboveDialogs(element);
      }}
      data-component="popover-content"
      {...(!local.title && { "aria-labelledby": trigger()?.id })}
      onKeyDown={leaveByTab}
      classList={mergedClasses(local)}
      style={{ "--dialog-order": dialogOrder, ...local.style }}
      onOpenAutoFocus={(event: Event) => event.preventDefault()}
      onEscapeKeyDown={(event: Event) => event.preventDefault()}
      onInteractOutside={(event: Event) => event.preventDefault()}
      onCloseAutoFocus={(event: Event) => {
        // After the panel's exit, the user may be elsewhere.
        const isFree = document.activeElement === document.body;
        if (dismissal === "outside" || !isFree) event.preventDefault();
        dismissal = undefined;
      }}
    >
      <Show when={local.title}>
        <div data-slot="popover-header">
          <KitPopover.Title as="div" data-slot="popover-title">
            {local.title}
          </KitPopover.Title>
          <IconButton
            icon="close"
            variant="ghost"
            data-slot="popover-close-button"
            aria-label={t("ui.common.close")}
            onClick={() => changeOpen(false)}
          />
        </div>
      </Show>
      <Show when={local.description}>
        <KitPopover.Description data-slot="popover-description">
          {local.description}
        </KitPopover.Description>
      </Show>
      <div data-slot="popover-body">{local.children}</div>
    </KitPopover.Content>
  );

  return (
    <KitPopover.Root
      gutter={4}
      {...root}
      open={isOpen()}
      onOpenChange={changeOpen}
      modal={root.modal ?? false}
    >
      <Show when={!root.anchorRef}>
        <KitPopover.Trigger
          ref={setTrigger}
          as={(local.triggerAs ?? "div") as ValidComponent}
          id={triggerId}
          data-slot="popover-trigger"
          {...(local.triggerProps as object)}
        >
          {local.trigger}
        </KitPopover.Trigger>
      </Show>
      <Show when={local.portal !== false} fallback={<Panel />}>
        <KitPopover.Portal>
          <Panel />
        </KitPopover.Portal>
      </Show>
    </KitPopover.Root>
  );
}

/** Hangs on what its caller has drawn. Tables have many of these and few are opened: each is made then. */
export function AnchoredPopover(
  props: PopoverProps & { open: boolean; anchorRef: () => HTMLElement | undefined },
) {
  const isMade = createMemo<boolean>((was) => was || props.open, false);
  return (
    <Show when={isMade()}>
      <Popover {...props} />
    </Show>
  );
}
