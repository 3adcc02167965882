/** A floating surface and the element that it opened from; neither exists before it is mounted. */
export interface PopoverLayer {
  content: () => HTMLElement | undefined;
  trigger: () => HTMLElement | undefined;
}

/**
 * The surfaces open on the page, in the order in which they opened: popovers, and the popups of
 * selects and menus. Whoever handles Escape or a press outside first looks here for something
 * further inside.
 */
export const tolvoPopoverLayers = new Set<PopoverLayer>();
