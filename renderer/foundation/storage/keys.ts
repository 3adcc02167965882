import { isRecord } from "../values";

/** Joins the parts of a stored key; no part may hold it, or two keys could collide. */
const separator = "\0";

function checked<T extends string>(value: T, label: string): T {
  if (value.includes(separator)) throw new Error(`${label} cannot contain null bytes`);
  return value;
}

export function isDrive(value: string): boolean {
  return /^[A-Za-z]:$/.test(value);
}

function isWindowsPath(value: string): boolean {
  return value[1] === ":" || value.startsWith("\\\\");
}

/** The one form in which a folder is compared and filed, whatever slashes it was written with. */
export function pathKey(path: string): string {
  const slashed = isWindowsPath(path) ? path.replaceAll("\\", "/") : path;
  const trimmed = slashed.replace(/\/+$/, "");
  if (trimmed === "" && slashed.startsWith("/")) return "/";
  return isDrive(trimmed) ? `${trimmed}/` : trimmed;
}

const local = "local";

export const ServerScope = {
  local,
  fromServerKey(key: string, canonicalLocalServer?: string): string {
    const isLocal = key === "sidecar" || key === canonicalLocalServer;
    return isLocal ? local : checked(key, "Server scope");
  },
};

export const SessionRouteKey = {
  fromRoute(dir?: string, sessionID?: string): string {
    return checked(`${dir ?? ""}${sessionID ? `/${sessionID}` : ""}`, "Session route");
  },
  fromLegacy(key: string): string {
    return checked(key, "Legacy session route");
  },
};

export const ScopedKey = {
  from(scope: string, ...parts: string[]): string {
    const checkedParts = parts.map((part) => checked(part, "Scoped key part"));
    return [checked(scope, "Server scope"), ...checkedParts].join(separator);
  },
  /** What every longer key that starts with these parts begins with. */
  prefix(scope: string, ...parts: string[]): string {
    return ScopedKey.from(scope, ...parts) + separator;
  },
};

export const SessionStateKey = {
  from(scope: string, route: string): string {
    return `${scope}${separator}${route}`;
  },
  route(key: string): string {
    return SessionRouteKey.fromLegacy(key.slice(key.lastIndexOf(separator) + 1));
  },
  scope(key: string): string {
    const end = key.indexOf(separator);
    return end < 0 ? local : checked(key.slice(0, end), "Stored server scope");
  },
};

/** Files records of the time when sessions had no server scope under the local server. */
export function migrateLegacySessionStateKeys(value: unknown): unknown {
  if (!isRecord(value)) return value;
  const entries = Object.entries(value);
  const scoped = entries.filter(([key]) => key.includes(separator));
  if (scoped.length === entries.length) return value;
  const result = new Map(scoped);
  for (const [key, entry] of entries) {
    const target = key.includes(separator) ? key : SessionStateKey.from(local, key);
    if (!result.has(target)) result.set(target, entry);
  }
  return Object.fromEntries(result);
}
