import { classNames } from "../classes";

/** What makes an element a piece of a menu, in real menus and in surfaces that look like one. */
const TOLVO_MENU_CLASSES = {
  surface: "tolvo-canon-menu",
  row: "tolvo-canon-menu-row",
  search: "tolvo-canon-menu-search",
  searchInput: "tolvo-canon-menu-search-input",
  label: "tolvo-canon-menu-label",
  separator: "tolvo-canon-menu-sep",
  end: "tolvo-canon-menu-end",
  check: "tolvo-canon-menu-check",
} as const;

const helper = (role: keyof typeof TOLVO_MENU_CLASSES) => (name?: string) =>
  classNames(TOLVO_MENU_CLASSES[role], name);

export const tolvoMenuSurfaceClass = helper("surface");
export const tolvoMenuRowClass = helper("row");
export const tolvoMenuSearchClass = helper("search");
export const tolvoMenuSearchInputClass = helper("searchInput");
export const tolvoMenuLabelClass = helper("label");
export const tolvoMenuSeparatorClass = helper("separator");
export const tolvoMenuEndClass = helper("end");
export const tolvoMenuCheckClass = helper("check");
