import { openPagePort } from "../platform/shell/page-port";
import { createApi } from "./object";

// Frames inside a page show documents and have no business with the machine.
if (window === window.top) {
  Object.defineProperty(window, "api", { value: createApi(openPagePort()), enumerable: true });
}
