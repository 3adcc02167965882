const typedIn = new WeakSet<HTMLFormElement>();

/** Remembers the forms of a dialog that somebody typed in. */
export function noteTyping(layer: HTMLElement) {
  layer.addEventListener("input", ({ target }) => {
    const form = target instanceof Element && target.closest("form");
    if (form) typedIn.add(form);
  });
}

/**
 * Whether something was entered in a dialog that would go with it. A form that knows better says it by
 * `data-entered`: choices fill one too, and some keep for the next time what was typed.
 */
export const holdsEntries = (layer: Element): boolean =>
  [...layer.querySelectorAll("form")].some((form) =>
    form.dataset.entered ? form.dataset.entered === "true" : typedIn.has(form),
  );
