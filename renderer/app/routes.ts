import type { RouteDefinition } from "@solidjs/router";
import { lazy } from "solid-js";

const HomeRoute = lazy(() => import("../layout/start/home"));

/** Every address of a window. A screen's code loads with its first visit: name it by `lazy`. */
export const routes: RouteDefinition[] = [{ path: "/", component: HomeRoute }];

/** Fetched while the splash shows, so that nothing blank follows it. */
export const preloadStart = () => void HomeRoute.preload();
