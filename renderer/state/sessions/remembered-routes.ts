/*
 * Remembers in which session each project was left and turns that into links. Stored values come
 * in as unknown and pass through one normalizer, whether they are read from this window's
 * sessionStorage or migrated from an older record. The sidebar target then weighs the current
 * route against the remembered session.
 */
import { base64Encode } from "../../foundation/base64";
import { isRecord } from "../../foundation/values";

/** The place where a project was left. */
export interface RememberedProjectRoute {
  readonly directory: string;
  /** Absent for the new-session view. */
  readonly id?: string;
  readonly at: number;
}

type RememberedRoutes = Record<string, RememberedProjectRoute>;

const isText = (value: unknown): value is string => typeof value === "string" && value !== "";

/**
 * Without a directory the entry is lost; lesser flaws are mended. An empty id is left out, which
 * means the new-session view, and a time that is no finite number becomes 0, the oldest.
 */
function normalizeRoute(value: unknown): RememberedProjectRoute | undefined {
  if (!isRecord(value) || !isText(value.directory)) return undefined;
  const { directory, id, at } = value;
  return {
    directory,
    ...(isText(id) && { id }),
    at: typeof at === "number" && Number.isFinite(at) ? at : 0,
  };
}

export function normalizeRememberedProjectRoutes(value: unknown): RememberedRoutes {
  if (!isRecord(value)) return {};
  return Object.fromEntries(
    Object.entries(value).flatMap(([project, stored]) => {
      const route = normalizeRoute(stored);
      return route ? [[project, route]] : [];
    }),
  );
}

const WINDOW_ROUTES = "tolvo.windowRoutes";

/** Where this window left its projects: loaded anew it goes on there, whatever others have opened since. */
export const windowRoutes = {
  read: (): RememberedRoutes =>
    normalizeRememberedProjectRoutes(JSON.parse(sessionStorage.getItem(WINDOW_ROUTES) ?? "{}")),
  // Reads the whole record and writes it back with one project replaced, so the other projects
  // keep their routes.
  keep: (project: string, route: RememberedProjectRoute) =>
    sessionStorage.setItem(
      WINDOW_ROUTES,
      JSON.stringify({ ...windowRoutes.read(), [project]: route }),
    ),
  forget: () => sessionStorage.removeItem(WINDOW_ROUTES),
};

/** Older releases remembered a project's session under another name. */
export function migrateLastProjectRoutes(value: unknown): unknown {
  // A value with neither key comes back untouched, null included.
  if (!isRecord(value) || !("lastProjectRoute" in value || "lastProjectSession" in value)) {
    return value;
  }
  const { lastProjectSession, ...page } = value;
  const routes = normalizeRememberedProjectRoutes(page.lastProjectRoute);
  // The older record counts when the newer one yields no usable route; the two are not merged.
  const known = Object.keys(routes).length > 0;
  return {
    ...page,
    lastProjectRoute: known ? routes : normalizeRememberedProjectRoutes(lastProjectSession),
  };
}

const sessionHref = (slug: string, id?: string) => `/${slug}/session${id ? `/${id}` : ""}`;

export const buildProjectSessionHref = ({ directory, id }: { directory: string; id?: string }) =>
  sessionHref(base64Encode(directory), id);

/** Where a project's entry in the sidebar leads. */
interface SidebarSessionTarget {
  readonly href: string;
  readonly sessionKey: string;
  readonly sessionID?: string;
  readonly routeOwnedByProject: boolean;
  /** The window shows the project's new-session view. */
  readonly isDraft: boolean;
}

export function resolveTolvoSidebarSessionTarget(input: {
  projectSlug: string;
  routeSlug?: string;
  routeSessionID?: string;
  rememberedSessionID?: string;
}): SidebarSessionTarget {
  const { projectSlug, routeSlug, routeSessionID, rememberedSessionID } = input;
  const routeOwnedByProject = Boolean(routeSlug) && routeSlug === projectSlug;
  // On the project's own route its session counts even when there is none, so the new-session view
  // is not traded for the remembered session. With "kept" remembered for "p", route "p" leads to
  // /p/session and route "other" to /p/session/kept. An empty id becomes undefined.
  const sessionID = (routeOwnedByProject ? routeSessionID : rememberedSessionID) || undefined;
  return {
    href: sessionHref(projectSlug, sessionID),
    sessionKey: projectSlug + (sessionID ? `/${sessionID}` : ""),
    sessionID,
    routeOwnedByProject,
    isDraft: routeOwnedByProject && !sessionID,
  };
}
