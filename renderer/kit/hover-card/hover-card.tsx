/*
 * Wraps Kobalte's hover card: the trigger stays where the component is used, while the card goes
 * through a portal to the body or to the given mount. Props that concern the look or the place of
 * the card are taken out first, and the rest goes to Kobalte's root, which handles opening, delays
 * and position. The trigger is a div with a tabIndex of -1, so the Tab key passes it by.
 */
import * as KitHoverCard from "@kobalte/core/hover-card";
import { type JSX, type ParentProps, splitProps } from "solid-js";
import { mergedClasses } from "../classes";
import { useDialogStackingOrder } from "../dialog/layer";
import { exposeAboveDialogs } from "../popover/layers";
import "./hover-card.css";

interface HoverCardProps extends ParentProps<Omit<KitHoverCard.HoverCardRootProps, "children">> {
  trigger: JSX.Element;
  /** Where on the page the card is put; the body when absent. */
  mount?: Node | undefined;
  /**
   * Goes to the card, not to the trigger.
   */
  class?: string | undefined;
  classList?: Record<string, boolean | undefined> | undefined;
}

/** Shown while the pointer rests on the trigger; only for what can be found elsewhere too. */
export function HoverCard(props: HoverCardProps) {
  // The portal takes the card out of the elements around the trigger, so the order is read here
  // and handed over as a custom property.
  const dialogOrder = useDialogStackingOrder();
  const [local, root] = splitProps(props, ["trigger", "mount", "class", "classList", "children"]);
  // The gutter stands before the spread, so a caller's own value replaces the 4.
  return (
    <KitHoverCard.Root gutter={4} {...root}>
      <KitHoverCard.Trigger as="div" data-slot="hover-card-trigger" tabIndex={-1}>
        {local.trigger}
      </KitHoverCard.Trigger>
      <KitHoverCard.Portal {...(local.mount && { mount: local.mount })}>
        <KitHoverCard.Content
          ref={exposeAboveDialogs}
          data-component="hover-card-content"
          classList={mergedClasses(local)}
          style={{ "--dialog-order": dialogOrder }}
        >
          <div data-slot="hover-card-body">{local.children}</div>
        </KitHoverCard.Content>
      </KitHoverCard.Portal>
    </KitHoverCard.Root>
  );
}
