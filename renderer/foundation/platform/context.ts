import { createSimpleContext } from "../../kit/context";
import type { Platform } from "./platform";

/** Puts the page's one road to the desktop at the top of the tree. */
export const { provider: PlatformProvider, use: usePlatform } = createSimpleContext({
  name: "Platform",
  gate: false,
  init: (props: { value: Platform }) => props.value,
});
