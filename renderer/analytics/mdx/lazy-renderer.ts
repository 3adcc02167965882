import { lazy } from "solid-js";

/** What reads and draws these files is large, and most pages do without it at first. */
export const LazyMdxRenderer = lazy(async () => ({
  default: (await import("./renderer")).MdxRenderer,
}));
