import type { RouteDefinition } from "@solidjs/router";
import { lazy } from "solid-js";

const HomeRoute = lazy(() => import("../layout/start/home"));

const CompanyRoute = lazy(() => import("../layout/company-route/company-route"));

const SessionRoute = lazy(() => import("../session/session-route"));

/** Every address of a window. A screen's code loads with its first visit: name it by `lazy`. */
export const routes: RouteDefinition[] = [
  { path: "/", component: HomeRoute },
  {
    path: "/:dir",
    component: CompanyRoute,
    children: [{ path: "/session/:id?", component: SessionRoute }],
  },
];

/** Fetched while the splash shows, so that neither the start nor the last company waits for it. */
export function preloadStart() {
  requestIdleCallback(() => {
    for (const screen of [HomeRoute, CompanyRoute, SessionRoute]) void screen.preload();
  });
}
