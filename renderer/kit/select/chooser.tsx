import * as KitPopover from "@kobalte/core/popover";
import {
  createEffect,
  createMemo,
  createSignal,
  createUniqueId,
  type JSX,
  on,
  onCleanup,
} from "solid-js";
import { mergedClasses } from "../classes";
import { useDialogStackingOrder } from "../dialog/layer";
import { tolvoMenuSurfaceClass } from "../menu/classes";
import {
  exposeAboveDialogs,
  type PopoverLayer,
  trackPopoverLayer,
  watchOutside,
} from "../popover/layers";
import type { Tone } from "../tone";
import { isLetter } from "../typed-word";
import { createHighlight } from "./highlight";
import { ChooserPopup, type PopupContent } from "./popup";
import "./select.css";

const PAGE = 8;

/** What the trigger must carry, whatever it looks like. */
interface ChooserTrigger {
  ref: (element: HTMLElement) => void;
  id: string;
  "aria-haspopup": "listbox";
  "aria-expanded": boolean;
  "aria-controls": string | undefined;
  "data-expanded": "" | undefined;
  onMouseDown: (event: MouseEvent) => void;
  onClick: (event: MouseEvent) => void;
  onKeyDown: (event: KeyboardEvent) => void;
}

interface ChooserProps<Option> extends PopupContent<Option> {
  textOf: (option: Option) => string;
  onChoose: (option: Option) => void;
  /** Called when the user points at an option, but not for the one on which the list opens. */
  onPoint?: ((option: Option) => void) | undefined;
  onOpenChange?: ((open: boolean) => void) | undefined;
  disabled: boolean | undefined;
  tone: Tone | undefined;
  triggerStyle: string | undefined;
  children: (trigger: ChooserTrigger) => JSX.Element;
}

/** A trigger with a list to choose from: what selects and comboboxes have in common. */
export function Chooser<Option>(props: ChooserProps<Option>) {
  const dialogOrder = useDialogStackingOrder();
  const id = createUniqueId();
  const listId = `${id}-list`;
  const [trigger, setTrigger] = createSignal<HTMLElement>();
  const [popup, setPopup] = createSignal<HTMLElement>();
  const [list, setList] = createSignal<HTMLElement>();
  const [field, setField] = createSignal<HTMLElement>();
  const [isOpen, setOpen] = createSignal(false);
  const [isAtRight, setAtRight] = createSignal(false);

  const options = createMemo(() => props.sections.flatMap((section) => section.items));
  const highlight = createHighlight(options, props);

  const layer: PopoverLayer = { content: popup, trigger, isPopup: true };
  trackPopoverLayer(layer, isOpen);
  watchOutside(layer, isOpen, () => changeOpen(false));

  const goInside = () => (field() ?? list())?.focus({ preventScroll: true });

  // Not when the popup is mounted: one that opens again during its exit is still there.
  createEffect(() => {
    if (!isOpen()) return;
    const frame = requestAnimationFrame(() => {
      const surface = popup();
      // A popup that shrank with each find would jump to the other side of its trigger.
      if (surface && props.search) surface.style.minHeight = `${surface.offsetHeight}px`;
      goInside();
      document.getElementById(highlight.activeRowId() ?? "")?.scrollIntoView({ block: "center" });
    });
    onCleanup(() => cancelAnimationFrame(frame));
  });

  /** Settings have their controls at the right, but lines of a form begin with one. */
  function findSide() {
    const { left = 0, right = 0 } = trigger()?.getBoundingClientRect() ?? {};
    setAtRight(props.triggerStyle === "settings" && left + right >= window.innerWidth);
  }

  function changeOpen(open: boolean) {
    if (open === isOpen() || (open && props.disabled)) return;
    if (open) {
      highlight.startAt(props.isChosen);
      findSide();
    }
    highlight.forgetLetters();
    setOpen(open);
    props.onOpenChange?.(open);
  }

  function close() {
    changeOpen(false);
    trigger()?.focus({ preventScroll: true });
  }

  function choose(option: Option | undefined) {
    if (option === undefined) return;
    props.onChoose(option);
    if (!props.multiple) close();
  }

  function onTriggerKeyDown(event: KeyboardEvent) {
    if (isOpen()) {
      // A busy machine hasn't drawn the list yet: what is typed for it goes there.
      goInside();
      if (!event.repeat) onListKeyDown(event);
      return;
    }
    const opens = event.key === "ArrowDown" || event.key === "ArrowUp";
    // The space bar presses the button, as Enter does.
    const isWord = isLetter(event) && event.key !== " ";
    if (!opens && !isWord) return;
    if (isWord && props.search) {
      event.stopPropagation();
      changeOpen(true);
      // The letter itself is still to come, and begins the search.
      return goInside();
    }
    event.preventDefault();
    event.stopPropagation();
    changeOpen(true);
    if (isWord) highlight.moveByLetter(event.key, event.timeStamp);
  }

  function onListKeyDown(event: KeyboardEvent) {
    // The surfaces around it close by this one; all other keys are the list's own.
    if (event.key === "Escape") return;
    event.stopPropagation();
    if (event.isComposing) return;

    const count = options().length;
    const index = highlight.index();
    const targets: Record<string, number> = {
      ArrowDown: (index + 1) % count,
      ArrowUp: (Math.max(index, 0) - 1 + count) % count,
      PageDown: Math.min(index + PAGE, count - 1),
      PageUp: Math.max(index - PAGE, 0),
      // In a search field these two belong to its text.
      ...(!props.search && { Home: 0, End: count - 1 }),
    };
    const target = targets[event.key];

    if (event.key === "Tab") {
      // Whoever fills in a form by keys goes on from what he typed.
      const option = options()[index];
      const isTyped = highlight.isMoved() || Boolean(props.search?.isMeant);
      const isMeant = isTyped && !props.multiple;
      if (option !== undefined && isMeant && !props.isChosen(option)) choose(option);
      else close();
      return;
    }
    if (target !== undefined) highlight.moveTo(target);
    else if (event.key === "Enter") choose(options()[index]);
    else if (props.search) return;
    else if (event.key === " " && !highlight.isWithinWord(event.timeStamp))
      choose(options()[index]);
    else if (isLetter(event)) highlight.moveByLetter(event.key, event.timeStamp);
    else return;
    event.preventDefault();
  }

  // A search puts the mark on its first find.
  createEffect(
    on(
      () => props.search?.text,
      () => {
        if (!isOpen()) return;
        const isMeant = props.search?.isMeant;
        if (isMeant) highlight.find(isMeant);
        else highlight.startAt(props.isChosen);
        document
          .getElementById(highlight.activeRowId() ?? "")
          ?.scrollIntoView({ block: "nearest" });
      },
      { defer: true },
    ),
  );

  return (
    <KitPopover.Root
      open={isOpen()}
      onOpenChange={changeOpen}
      anchorRef={trigger}
      placement={isAtRight() ? "bottom-end" : "bottom-start"}
      gutter={4}
    >
      {props.children({
        ref: setTrigger,
        id,
        "aria-haspopup": "listbox",
        get "aria-expanded"() {
          return isOpen();
        },
        get "aria-controls"() {
          return isOpen() ? listId : undefined;
        },
        get "data-expanded"() {
          return isOpen() ? ("" as const) : undefined;
        },
        onMouseDown(event) {
          if (event.button !== 0) return;
          event.preventDefault();
          if (isOpen()) return close();
          // The keys come here until the list can take them.
          trigger()?.focus({ preventScroll: true });
          changeOpen(true);
        },
        onClick(event) {
          // Pressed by key or by assistive technology: a mouse has opened it already.
          if (event.detail === 0) changeOpen(!isOpen());
        },
        onKeyDown: onTriggerKeyDown,
      })}
      <KitPopover.Portal>
        <KitPopover.Content
          ref={(element: HTMLElement) => {
            setPopup(element);
            exposeAboveDialogs(element);
          }}
          role="presentation"
          data-component="select-content"
          data-tone={props.tone}
          data-trigger-style={props.triggerStyle}
          classList={mergedClasses(props, tolvoMenuSurfaceClass())}
          style={{ "--dialog-order": dialogOrder }}
          onOpenAutoFocus={(event: Event) => event.preventDefault()}
          onInteractOutside={(event: Event) => event.preventDefault()}
          onEscapeKeyDown={() => trigger()?.focus({ preventScroll: true })}
        >
          <ChooserPopup
            content={props}
            options={options()}
            highlight={highlight}
            listId={listId}
            triggerId={id}
            listRef={setList}
            list={list()}
            fieldRef={setField}
            onKeyDown={onListKeyDown}
            onChoose={choose}
          />
        </KitPopover.Content>
      </KitPopover.Portal>
    </KitPopover.Root>
  );
}
