import type { Api } from "../../../bridge/api";
import type { LocalServerCredentials } from "../../../bridge/shell";
import { loadLocaleDict } from "../../foundation/language/dictionaries";
import { type Locale, normalizeLocale } from "../../foundation/language/locales";
import type { Platform } from "../../foundation/platform/platform";
import type { ServerConnection } from "../../sync/connections/connection";

/** What the interface waits for. */
export interface BootAnswers {
  readonly servers: readonly ServerConnection[];
  readonly defaultServer: string;
}

/** The language in a stored record, read before the store that keeps it is bound. */
export function storedLocaleOf(text: string | null): Locale | undefined {
  const locale = text?.match(/"locale"\s*:\s*"([^"]*)"/)?.[1];
  return locale === undefined ? undefined : normalizeLocale(locale);
}

/** The stored language, once its texts are there. */
export async function readLanguage(storage: Platform["storage"]): Promise<Locale | undefined> {
  const stored =
    (await storage("ferrolin.global.dat").getItem("language")) ??
    (await storage().getItem("language.v1"));
  const locale = storedLocaleOf(stored);
  if (locale) await loadLocaleDict(locale);
  return locale;
}

function localConnection({ url, username, password }: LocalServerCredentials): ServerConnection {
  return {
    displayName: "Local Server",
    type: "sidecar",
    variant: "base",
    http: { url, ...(username && { username }), ...(password && { password }) },
  };
}

/** Asks everything at once; only a local server that could not start is a failure. */
export async function readBootAnswers(
  api: Pick<Api, "getWindowConfig" | "getWindowCount" | "awaitInitialization">,
  platform: Pick<Platform, "version" | "getDefaultServer">,
  onCredentials: (credentials: LocalServerCredentials) => void,
): Promise<BootAnswers> {
  // Known as soon as it is told: the error page of a failed start names the version, too.
  const versionTold = api.getWindowConfig().then(
    ({ version }) => {
      if (version) platform.version = version;
    },
    () => {},
  );
  const [credentials, defaultServer] = await Promise.all([
    api
      .awaitInitialization(() => {})
      .then((credentials) => {
        onCredentials(credentials);
        return credentials;
      }),
    platform.getDefaultServer(),
    versionTold,
    api.getWindowCount().catch(() => undefined),
  ]);
  return {
    servers: [localConnection(credentials)],
    defaultServer: defaultServer ?? "sidecar",
  };
}
