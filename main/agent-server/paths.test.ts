import { mkdirSync, mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { sidecarPathEnv } from "./paths";

beforeEach(() => {
  vi.stubEnv("FERROLIN_CONFIG_DIR", "");
  vi.stubEnv("VOR_EVOVUZ_BIN", "");
});
afterEach(() => {
  vi.unstubAllEnvs();
});

/** An installation with these files; answers the paths relative to it. */
async function pathsWith(...files: string[]) {
  const root = mkdtempSync(join(tmpdir(), "tolvo-paths-"));
  for (const file of files) {
    mkdirSync(dirname(join(root, file)), { recursive: true });
    writeFileSync(join(root, file), "");
  }
  const env = await sidecarPathEnv({
    platform: "linux",
    packaged: false,
    channel: "dev",
    resources: join(root, "out/resources"),
    application: join(root, "out/main"),
    userData: root,
    dataDir: join(root, "data"),
  });
  return Object.fromEntries(
    Object.entries(env).map(([name, path]) => [name, path.replace(`${root}/`, "")]),
  );
}

const processor = process.arch === "arm64" ? "arm64" : "x64";

test("an unpackaged build finds its configuration and its tool server", async () => {
  expect(
    await pathsWith(
      "resources/ferrolin-config/ferrolin.json",
      "out/resources/vor-evovuz/index.mjs",
    ),
  ).toEqual({
    TOLVO_DATA_DIR: "data",
    FERROLIN_CONFIG_DIR: "resources/ferrolin-config",
    VOR_EVOVUZ_BIN: "out/resources/vor-evovuz/index.mjs",
  });
});

test("a program made for the system comes first, and the environment before all", async () => {
  const program = `resources/vor-evovuz/linux-${processor}/vor-evovuz`;
  const files = [program, "out/resources/vor-evovuz/index.mjs"];
  expect(await pathsWith(...files)).toEqual({ TOLVO_DATA_DIR: "data", VOR_EVOVUZ_BIN: program });
  vi.stubEnv("VOR_EVOVUZ_BIN", "/own/tools");
  expect(await pathsWith(...files)).toMatchObject({ VOR_EVOVUZ_BIN: "/own/tools" });
});
