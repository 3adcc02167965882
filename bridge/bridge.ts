/*
 * Puts `api` on the page's `window` as a property that can't be reassigned.
 */
import { openPagePort } from "../platform/shell/page-port";
import { createApi } from "./object";

Object.defineProperty(window, "api", { value: createApi(openPagePort()), enumerable: true });
