import * as KitTabs from "@kobalte/core/tabs";
import {
  type ComponentProps,
  createContext,
  createUniqueId,
  type JSX,
  type ParentProps,
  Show,
  splitProps,
  useContext,
} from "solid-js";
import { mergedClasses } from "../classes";
import "./tabs.css";
import "./session-strip.css";

interface Classes {
  class?: string | undefined;
  classList?: Record<string, boolean | undefined> | undefined;
}

export interface TabsProps extends KitTabs.TabsRootProps<HTMLDivElement>, ParentProps, Classes {
  variant?: "normal" | "alt" | "pill" | "settings" | undefined;
}

const TabsContext = createContext("tabs");

/**
 * The control kit puts values into selectors as they are, and into ids, which hold no blanks: titles and names
 * of files may have any sign.
 */
const keyOf = (value: string) => value.replace(/[\s"\\%]/g, encodeURIComponent);
const keyOfKnown = (value: string | undefined) => (value === undefined ? undefined : keyOf(value));

function useTabId() {
  const tabs = useContext(TabsContext);
  return (part: "tab" | "panel", value: string) => `${tabs}-${part}-${keyOf(value)}`;
}

function Root(props: TabsProps) {
  const [local, rest] = splitProps(props, ["variant", "class", "classList"]);
  return (
    <TabsContext.Provider value={createUniqueId()}>
      <KitTabs.Root
        {...rest}
        value={keyOfKnown(rest.value)}
        defaultValue={keyOfKnown(rest.defaultValue)}
        onChange={(key) => rest.onChange?.(decodeURIComponent(key))}
        data-component="tabs"
        data-variant={local.variant ?? "normal"}
        data-orientation={rest.orientation ?? "horizontal"}
        classList={mergedClasses(local)}
      />
    </TabsContext.Provider>
  );
}

function List(props: ComponentProps<"div">) {
  const [local, rest] = splitProps(props, ["class", "classList"]);
  return <KitTabs.List {...rest} data-slot="tabs-list" classList={mergedClasses(local)} />;
}

interface TabsTriggerProps extends Omit<ComponentProps<"button">, "type" | "value"> {
  value: string;
  /** Usually an icon button with a tooltip. */
  closeButton?: JSX.Element;
  hideCloseButton?: boolean | undefined;
  onMiddleClick?: (() => void) | undefined;
  /** Classes of inner parts. */
  classes?: { button?: string | undefined } | undefined;
}

const TRIGGER = [
  "value",
  "closeButton",
  "hideCloseButton",
  "onMiddleClick",
  "classes",
  "class",
  "classList",
] as const;

function Trigger(props: TabsTriggerProps) {
  const [local, rest] = splitProps(props, TRIGGER);
  const id = useTabId();

  function onMiddle(event: MouseEvent, action?: () => void) {
    if (!local.onMiddleClick || event.button !== 1) return;
    event.preventDefault();
    action?.();
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a short cut of the mouse to the close button
    <div
      role="presentation"
      data-slot="tabs-trigger-wrapper"
      data-value={local.value}
      classList={mergedClasses(local)}
      // Else the press starts scrolling by the wheel button, and Linux pastes what is marked where the caret stands.
      onMouseDown={(event) => onMiddle(event)}
      onMouseUp={(event) => onMiddle(event)}
      onAuxClick={(event) => onMiddle(event, local.onMiddleClick)}
    >
      <KitTabs.Trigger
        {...rest}
        id={id("tab", local.value)}
        value={keyOf(local.value)}
        data-slot="tabs-trigger"
        data-value={local.value}
        class={local.classes?.button}
      />
      <Show when={local.closeButton}>
        <div
          data-slot="tabs-trigger-close-button"
          data-hidden={local.hideCloseButton ? "true" : undefined}
        >
          {local.closeButton}
        </div>
      </Show>
    </div>
  );
}

interface TabsContentProps extends ComponentProps<"div"> {
  value: string;
  /** Keeps the panel's state while another one is shown. */
  forceMount?: boolean | undefined;
}

/**
 * Without the kit's `ref`: it would look at all that a panel holds, hidden ones too, at each change in it, and
 * the agent changes panels all the time. What can be scrolled takes the focus by itself.
 */
function Panel(props: ComponentProps<"div">) {
  const [, rest] = splitProps(props, ["ref", "tabIndex"]);
  return <div {...rest} />;
}

function Content(props: TabsContentProps) {
  const [local, rest] = splitProps(props, ["class", "classList"]);
  const id = useTabId();
  return (
    <KitTabs.Content
      {...rest}
      value={keyOf(rest.value)}
      as={Panel}
      id={id("panel", rest.value)}
      aria-labelledby={id("tab", rest.value)}
      data-force-mounted={rest.forceMount ? "" : undefined}
      data-slot="tabs-content"
      classList={mergedClasses(local)}
    />
  );
}

function SectionTitle(props: ParentProps) {
  return <div data-slot="tabs-section-title">{props.children}</div>;
}

export const Tabs = Object.assign(Root, { List, Trigger, Content, SectionTitle });
