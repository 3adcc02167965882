import { createContext, type ParentProps, useContext } from "solid-js";
import type { Platform } from "./platform";

const PlatformContext = createContext<Platform>();

/** Puts the page's one road to the desktop at the top of the tree. */
export function PlatformProvider(props: ParentProps<{ value: Platform }>) {
  return <PlatformContext.Provider value={props.value}>{props.children}</PlatformContext.Provider>;
}

export function usePlatform(): Platform {
  const platform = useContext(PlatformContext);
  if (!platform) throw new Error("Platform context must be used within a context provider");
  return platform;
}
