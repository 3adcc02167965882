import { existsSync } from "node:fs";
import { join, resolve } from "node:path";
import type { ReleaseChannel } from "../../bridge/shell";
import type { Platform } from "../../platform/shell/shell";
import { configPackPhrase } from "../build-settings";
import { runtimeConfigFolder } from "./runtime-config";

interface AgentPaths {
  readonly platform: Platform;
  readonly packaged: boolean;
  readonly channel: ReleaseChannel;
  /** Folder of the application's resources. */
  readonly resources: string;
  /** Folder of the running program. */
  readonly application: string;
  readonly userData: string;
  /** Data folder of the release channel. */
  readonly dataDir: string;
}

/** Tells the agent server where its configuration, its tools and the companies' data lie. */
export async function sidecarPathEnv(paths: AgentPaths): Promise<Record<string, string>> {
  const env = {
    TOLVO_DATA_DIR: paths.dataDir,
    FERROLIN_CONFIG_DIR: process.env.FERROLIN_CONFIG_DIR || (await configFolder(paths)),
    VOR_EVOVUZ_BIN: process.env.VOR_EVOVUZ_BIN || toolServer(paths),
  };
  return Object.fromEntries(
    Object.entries(env)
      .filter((entry): entry is [string, string] => entry[1] !== undefined)
      .map(([name, path]) => [
        name,
        paths.platform === "windows" ? path.replaceAll("\\", "/") : path,
      ]),
  );
}

async function configFolder(paths: AgentPaths): Promise<string | undefined> {
  const { packaged, channel, application, userData } = paths;
  if (packaged || channel !== "dev") {
    const pack = firstExisting(places(paths, "ferrolin-pack", "tolvo-ferrolin-pack.v1.json"));
    if (pack) {
      const { unpackConfigPack } = await import("./config-pack");
      return unpackConfigPack(pack, configPackPhrase, runtimeConfigFolder(userData));
    }
  }
  return firstExisting([
    ...places(paths, "ferrolin-config"),
    resolve(application, "../..", ".ferrolin"),
    resolve(application, "../../..", ".ferrolin"),
  ]);
}

function toolServer(paths: AgentPaths): string | undefined {
  const windows = paths.platform === "windows";
  const system = paths.platform === "macos" ? "darwin" : paths.platform;
  const folder = `${system}-${process.arch === "arm64" ? "arm64" : "x64"}`;
  return firstExisting([
    ...places(paths, "vor-evovuz", folder, windows ? "vor-evovuz.exe" : "vor-evovuz"),
    // Unpackaged builds hold the program for the runtime that they run on.
    ...places(paths, "vor-evovuz", "index.mjs"),
  ]);
}

/** Where a resource may lie, in packaged and in unpackaged builds. */
function places({ resources, application }: AgentPaths, ...path: string[]): string[] {
  return [
    resources,
    join(application, "resources"),
    resolve(application, "../..", "resources"),
  ].map((folder) => join(folder, ...path));
}

function firstExisting(paths: string[]): string | undefined {
  return paths.find((path) => existsSync(path));
}
