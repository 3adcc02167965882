import type { KatexOptions } from "katex";
import { DISPLAY_FORMULA } from "./formulas";

/** A formula names no address, and grows neither without end nor over the page. */
const limits: KatexOptions = {
  throwOnError: false,
  errorColor: "currentColor",
  strict: "ignore",
  maxExpand: 200,
  maxSize: 20,
};

async function loadTypesetter() {
  const [{ default: katex }] = await Promise.all([
    import("katex"),
    import("katex/dist/katex.min.css"),
  ]);
  return (place: HTMLElement, source: string) =>
    katex.render(source, place, {
      ...limits,
      displayMode: place.classList.contains(DISPLAY_FORMULA),
    });
}

type Typeset = Awaited<ReturnType<typeof loadTypesetter>>;

let typeset: Typeset | undefined;
let loading: Promise<Typeset> | undefined;
const shown = new WeakMap<Element, string>();

/** Typesets a formula in its place. The source stands there until the typesetter has come. */
export function showFormula(place: HTMLElement, source: string) {
  if (shown.get(place) === source) return;
  shown.set(place, source);
  if (typeset) {
    typeset(place, source);
    return;
  }
  place.textContent = source;
  loading ??= loadTypesetter();
  loading.then(
    (loaded) => {
      typeset = loaded;
      if (shown.get(place) === source) loaded(place, source);
    },
    (error) => console.error("Formulas stay as they were written", error),
  );
}
