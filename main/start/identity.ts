import { randomUUID } from "node:crypto";
import { mkdirSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import type { ReleaseChannel } from "../../bridge/shell";

interface Identity {
  readonly name: string;
  /** Also the name of the per-user application folder. */
  readonly id: string;
}

const identities: Record<ReleaseChannel, Identity> = {
  dev: { name: "Tolvo Dev", id: "app.tolvo.desktop.dev" },
  beta: { name: "Tolvo Beta", id: "app.tolvo.desktop.beta" },
  prod: { name: "Tolvo", id: "app.tolvo.desktop" },
};

/** Who the application is; a developer's build never touches the folders of an installed one. */
export function identityOf(channel: ReleaseChannel, packaged: boolean): Identity {
  return identities[packaged ? channel : "dev"];
}

/** Paths that a developer gave from the folder of the start, which the application then leaves. */
export function keepGivenPaths(): void {
  for (const name of [
    "TOLVO_DATA_DIR",
    "TOLVO_POSTGRES_HOME",
    "FERROLIN_CONFIG_DIR",
    "VOR_EVOVUZ_BIN",
  ]) {
    const path = process.env[name];
    if (path) process.env[name] = resolve(path);
  }
}

interface UserFolders {
  readonly userData: string;
  readonly sessionData?: string;
}

/** Points everything that the application and its agent server keep at a new, empty folder. */
export function prepareOnboardingTest(): UserFolders {
  const root = join(tmpdir(), `tolvo-onboarding-${randomUUID()}`);
  const folder = (name: string) => {
    const path = join(root, name);
    mkdirSync(path, { recursive: true });
    return path;
  };
  process.env.FERROLIN_DB = ":memory:";
  for (const name of ["data", "config", "cache", "state"]) {
    process.env[`XDG_${name.toUpperCase()}_HOME`] = folder(name);
  }
  return { userData: folder("desktop"), sessionData: folder("session") };
}
