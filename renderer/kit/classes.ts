interface Classes {
  class?: string | undefined;
  classList?: Record<string, boolean | undefined> | undefined;
}

/** A caller's `class` as one more key of its `classList`. */
export const mergedClasses = (props: Classes): Record<string, boolean | undefined> => ({
  ...props.classList,
  ...(props.class && { [props.class]: true }),
});

export const classNames = (...names: (string | undefined)[]) => names.filter(Boolean).join(" ");
