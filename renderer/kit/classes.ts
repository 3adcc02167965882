interface Classes {
  class?: string | undefined;
  classList?: Record<string, boolean | undefined> | undefined;
}

/**
 * A caller's `class`, and the component's own, as keys of one `classList`: an element that has both loses
 * the list when its `class` changes.
 */
export const mergedClasses = (
  props: Classes,
  own?: string,
): Record<string, boolean | undefined> => ({
  ...(own && { [own]: true }),
  ...props.classList,
  ...(props.class && { [props.class]: true }),
});

export const classNames = (...names: (string | undefined)[]) => names.filter(Boolean).join(" ");
