import * as KitContextMenu from "@kobalte/core/context-menu";
import * as KitDropdownMenu from "@kobalte/core/dropdown-menu";
import {
  type Accessor,
  type Component,
  createContext,
  createEffect,
  createMemo,
  createSignal,
  type JSX,
  type Setter,
  splitProps,
  useContext,
} from "solid-js";
import { mergedClasses } from "../classes";
import { useDialogStackingOrder } from "../dialog/layer";
import { closesOthers, exposeAboveDialogs, trackPopoverLayer } from "../popover/layers";
import { isResting } from "../resting-pointer";
import { findByLetters } from "../select/options";
import { createTypedWord, isLetter } from "../typed-word";
import {
  tolvoMenuCheckClass,
  tolvoMenuEndClass,
  tolvoMenuLabelClass,
  tolvoMenuRowClass,
  tolvoMenuSeparatorClass,
  tolvoMenuSurfaceClass,
} from "./classes";

interface MenuRoot {
  trigger: Accessor<HTMLElement | undefined>;
  setTrigger: Setter<HTMLElement | undefined>;
  setContent: Setter<HTMLElement | undefined>;
  /** Of the whole menu, also from a submenu. */
  letGoOfFocus: () => void;
}

const MenuRootContext = createContext<MenuRoot>();

interface RootProps {
  modal?: boolean;
  open?: boolean;
  defaultOpen?: boolean;
  onOpenChange?: (open: boolean) => void;
  children?: JSX.Element;
}

interface PartProps {
  ref?: HTMLElement | ((element: HTMLElement) => void) | undefined;
  class?: string;
  classList?: Record<string, boolean | undefined>;
  style?: JSX.CSSProperties;
}

/** A wrapped part takes what the control kit's part takes. */
type Wrap = <Part>(part: Part, ...names: string[]) => Part;

const asComponent = (part: unknown) => part as Component<Record<string, unknown>>;

/**
 * The root of a menu, or of a submenu, which has no name. While it is open, it counts among the open
 * surfaces. It holds the focus until an item is chosen or a dialog opens: what comes then may take it,
 * and keeps it; the trigger has it back only if nothing did.
 */
function root<Part>(part: Part, component?: string): Part {
  const Kit = asComponent(part);
  const Root = (props: RootProps) => {
    const parent = component ? undefined : useContext(MenuRootContext);
    const [holdsFocus, setHoldsFocus] = createSignal(true);
    const [trigger, setTrigger] = createSignal<HTMLElement>();
    const [content, setContent] = createSignal<HTMLElement>();
    const [freeOpen, setFreeOpen] = createSignal(props.defaultOpen ?? false);
    const isOpen = createMemo(() => props.open ?? freeOpen());
    const letGoOfFocus = parent?.letGoOfFocus ?? (() => setHoldsFocus(false));
    trackPopoverLayer({ trigger, content, isPopup: true, letGoOfFocus }, isOpen);
    createEffect(() => {
      if (isOpen()) setHoldsFocus(true);
    });
    return (
      <MenuRootContext.Provider value={{ trigger, setTrigger, setContent, letGoOfFocus }}>
        <Kit
          {...props}
          {...(component && { "data-component": component })}
          modal={holdsFocus() && props.modal}
          onOpenChange={(open: boolean) => {
            setFreeOpen(open);
            props.onOpenChange?.(open);
          }}
        />
      </MenuRootContext.Provider>
    );
  };
  return Root as Part;
}

/** The press that chose an item would else answer the question that the item has just opened. */
const endPress = (event: KeyboardEvent) => {
  const isItem = event.target instanceof Element && event.target.matches("[role^=menuitem]");
  if (isItem && (event.key === "Enter" || event.key === " ")) event.preventDefault();
};

const rowsOf = (menu: HTMLElement) => [
  ...menu.querySelectorAll<HTMLElement>("[role^=menuitem]:not([aria-disabled=true])"),
];

/** A menu that is made open doesn't know that a key asked for it, and would keep the focus to itself. */
const goToFirstRow = ({ currentTarget: menu }: Event) => {
  if (menu instanceof HTMLElement && menu.matches(":focus-visible")) rowsOf(menu)[0]?.focus();
};

/** Letters lead to the row with that name; in the midst of one, the space bar chooses nothing. */
function followLetters(menu: HTMLElement) {
  const word = createTypedWord();
  return (event: KeyboardEvent) => {
    const rows = rowsOf(menu);
    const from = rows.indexOf(event.target as HTMLElement);
    const isWord = isLetter(event) && (event.key !== " " || word.isGoingOn(event.timeStamp));
    if (!isWord || (from < 0 && event.target !== menu)) return;
    event.preventDefault();
    event.stopPropagation();
    const names = rows.map(({ textContent }) => textContent.trim());
    rows[findByLetters(names, word.add(event.key, event.timeStamp), from)]?.focus();
  };
}

const stopResting = (event: PointerEvent) => {
  if (isResting(event)) event.stopPropagation();
};

const callRef = (ref: PartProps["ref"], element: HTMLElement) => {
  if (typeof ref === "function") ref(element);
};

function surface<Part>(part: Part, component: string): Part {
  const Kit = asComponent(part);
  const Surface = (props: PartProps) => {
    const menu = useContext(MenuRootContext);
    const dialogOrder = useDialogStackingOrder();
    const [local, rest] = splitProps(props, ["ref", "class", "classList", "style"]);
    return (
      <Kit
        {...rest}
        ref={(element: HTMLElement) => {
          menu?.setContent(element);
          exposeAboveDialogs(element);
          for (const type of ["pointermove", "pointerleave"] as const) {
            element.addEventListener(type, stopResting, true);
          }
          element.addEventListener("keydown", followLetters(element), true);
          element.addEventListener("keydown", endPress);
          element.addEventListener("focus", goToFirstRow, { once: true });
          callRef(local.ref, element);
        }}
        data-component={component}
        classList={mergedClasses(local, tolvoMenuSurfaceClass())}
        style={{ "--dialog-order": dialogOrder, ...local.style }}
      />
    );
  };
  return Surface as Part;
}

/**
 * The control kit gives the focus back to the trigger some milliseconds after the menu's exit, and so
 * would close what was opened meanwhile.
 */
function sparingOthers<Part>(part: Part): Part {
  const Kit = asComponent(part);
  const Content = (props: { onCloseAutoFocus?: (event: Event) => void }) => {
    const menu = useContext(MenuRootContext);
    const endMenu = (event: Event) => {
      props.onCloseAutoFocus?.(event);
      const trigger = menu?.trigger();
      if (!trigger || !closesOthers(trigger)) return;
      // The control kit would focus the trigger in any case.
      trigger.focus = () => undefined;
      queueMicrotask(() => Reflect.deleteProperty(trigger, "focus"));
    };
    return <Kit {...props} onCloseAutoFocus={endMenu} />;
  };
  return Content as Part;
}

function trigger<Part>(part: Part, slot: string, canonClass?: (name?: string) => string): Part {
  const Kit = asComponent(part);
  const Trigger = (props: PartProps) => {
    const menu = useContext(MenuRootContext);
    const [local, rest] = splitProps(props, ["ref", "class", "classList"]);
    return (
      <Kit
        {...rest}
        ref={(element: HTMLElement) => {
          menu?.setTrigger(element);
          callRef(local.ref, element);
        }}
        data-slot={slot}
        classList={mergedClasses(local, canonClass?.())}
      />
    );
  };
  return Trigger as Part;
}

const plain: Wrap = (part, slot) => {
  const Kit = asComponent(part);
  const Plain = (props: PartProps) => {
    const [local, rest] = splitProps(props, ["class", "classList"]);
    return <Kit {...rest} data-slot={slot} classList={mergedClasses(local)} />;
  };
  return Plain as typeof part;
};

const canon =
  (canonClass: (name?: string) => string): Wrap =>
  (part, slot) => {
    const Kit = asComponent(part);
    const Canon = (props: PartProps) => {
      const [local, rest] = splitProps(props, ["class", "classList"]);
      return <Kit {...rest} data-slot={slot} classList={mergedClasses(local, canonClass())} />;
    };
    return Canon as typeof part;
  };

function item<Part>(part: Part, slot: string): Part {
  const Kit = asComponent(part);
  const Item = (props: PartProps & { onSelect?: () => void }) => {
    const menu = useContext(MenuRootContext);
    const [local, rest] = splitProps(props, ["class", "classList", "onSelect"]);
    return (
      <Kit
        {...rest}
        data-slot={slot}
        classList={mergedClasses(local, tolvoMenuRowClass())}
        onSelect={() => {
          menu?.letGoOfFocus();
          local.onSelect?.();
        }}
      />
    );
  };
  return Item as Part;
}

/** The parts that both kinds of menu share. */
function parts(prefix: string) {
  const kit = KitDropdownMenu;
  return {
    Icon: plain(kit.Icon, `${prefix}-icon`),
    Portal: kit.Portal,
    Arrow: plain(kit.Arrow, `${prefix}-arrow`),
    Separator: canon(tolvoMenuSeparatorClass)(kit.Separator, `${prefix}-separator`),
    Group: plain(kit.Group, `${prefix}-group`),
    GroupLabel: canon(tolvoMenuLabelClass)(kit.GroupLabel, `${prefix}-group-label`),
    Item: item(kit.Item, `${prefix}-item`),
    ItemLabel: plain(kit.ItemLabel, `${prefix}-item-label`),
    ItemDescription: canon(tolvoMenuEndClass)(kit.ItemDescription, `${prefix}-item-description`),
    ItemIndicator: canon(tolvoMenuCheckClass)(kit.ItemIndicator, `${prefix}-item-indicator`),
    RadioGroup: plain(kit.RadioGroup, `${prefix}-radio-group`),
    RadioItem: item(kit.RadioItem, `${prefix}-radio-item`),
    CheckboxItem: canon(tolvoMenuRowClass)(kit.CheckboxItem, `${prefix}-checkbox-item`),
    Sub: root(kit.Sub),
    SubTrigger: trigger(kit.SubTrigger, `${prefix}-sub-trigger`, tolvoMenuRowClass),
    SubContent: surface(kit.SubContent, `${prefix}-sub-content`),
  };
}

/** Opens from a trigger, below it. */
export const DropdownMenu = Object.assign(root(KitDropdownMenu.Root, "dropdown-menu"), {
  ...parts("dropdown-menu"),
  Trigger: trigger(KitDropdownMenu.Trigger, "dropdown-menu-trigger"),
  Content: sparingOthers(surface(KitDropdownMenu.Content, "dropdown-menu-content")),
});

/** Opens at the pointer, by a secondary click inside its trigger. */
export const ContextMenu = Object.assign(root(KitContextMenu.Root, "context-menu"), {
  ...parts("context-menu"),
  Trigger: trigger(KitContextMenu.Trigger, "context-menu-trigger"),
  Content: surface(KitContextMenu.Content, "context-menu-content"),
});
