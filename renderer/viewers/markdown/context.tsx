import { createSimpleContext } from "../../kit/context";
import type { MarkdownReader } from "./reader";

/** A window's one reader of markdown. It is made, and fetched, for the first screen that needs it. */
export const { provider: MarkedProvider, use: useMarkedPlace } = createSimpleContext({
  name: "Marked",
  gate: false,
  init: (): { reader?: MarkdownReader } => ({}),
});
