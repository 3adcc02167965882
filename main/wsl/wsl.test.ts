/*
 * Runs the server manager against a shell script named `wsl`, so the commands meant for a
 * distribution are run on this machine. Every test gets a temporary home that holds this script, a
 * small HTTP server in the agent's place and the settings, along with a new manager that works on
 * them. Starts and checks go on in the background, so the tests poll the manager's state until it
 * settles. The servers are stopped before their home is deleted. The last two tests need none of
 * this: they pass plain values to the parsers and to the name check.
 */
import { chmod, mkdir, mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { delimiter, join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { WslServerState } from "../../bridge/wsl";
import { settingsStores } from "../settings/stores";
import { checkDistro } from "./commands";
import { parseInstalled, parseOnline } from "./distros";
import { WslServerManager } from "./manager";
import { spawnWslServer } from "./server";

/** Stands for WSL: it runs a distribution's commands on this machine. */
const fakeWsl = `#!/bin/sh
case "$1 $2" in
  "--version "*) printf 'WSL version: 2.3\\n' ;;
  "--list --verbose") sleep 0.2; printf '  NOM  ÉTAT  VERSION\\n* Ubuntu  En cours  2\\n' ;;
  "--list --online") exit 3 ;;
  "-d "*) shift 3; exec "$@" ;;
esac`;

/** Stands for the agent server: it writes down how it was started. */
const fakeServer = `#!${process.execPath}
const [, , ...args] = process.argv;
if (args[0] === "--version") { console.log("1.2.3"); process.exit(); }
const { FERROLIN_SERVER_PASSWORD: password, PATH, HOME } = process.env;
require("fs").writeFileSync(HOME + "/started", JSON.stringify({ args, PATH }));
console.error("warming up");
if (process.env.FAKE_FAILURE) process.exit(4);
const expected = "Basic " + Buffer.from("ferrolin:" + password).toString("base64");
require("http").createServer((request, response) => {
  response.statusCode = request.headers.authorization === expected ? 200 : 401;
  response.end();
}).listen(Number(args.at(-1)), "127.0.0.1");`;

/**
 * One folder has three uses: it is HOME for the started processes, the first entry of PATH, and
 * the parent of the settings folder.
 */
let home: string;
let manager: WslServerManager;
beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), "tolvo-wsl-"));
  await mkdir(join(home, ".ferrolin/bin"), { recursive: true });
  for (const [path, text] of [
    ["wsl", fakeWsl],
    [".ferrolin/bin/ferrolin", fakeServer],
  ] as const) {
    await writeFile(join(home, path), text);
    // Both files are started as programs through their `#!` line, so they need the executable bit.
    await chmod(join(home, path), 0o755);
  }
  vi.stubEnv("HOME", home);
  // The home comes first so that `wsl` is found there before any other. The Windows folder at the
  // end is there for the first test, which expects it to be gone from the server's PATH.
  vi.stubEnv("PATH", [home, process.env.PATH, "/mnt/c/Windows"].join(delimiter));
  manager = new WslServerManager({
    expectedVersion: "1.2.3",
    startServer: (distro) => spawnWslServer(distro, { packaged: false }),
    // Each call opens the same folder again, which is how a test can store servers of its own
    // before `initialize` reads them.
    settings: () => settingsStores(join(home, "settings")).open(),
    log: { info: vi.fn(), warn: vi.fn(), error: vi.fn() },
  });
});
afterEach(async () => {
  manager.stopAll();
  vi.unstubAllEnvs();
  // A server may write until its end.
  await rm(home, { recursive: true, force: true, maxRetries: 50 });
});

const runtimes = () => manager.getState().servers.map(({ runtime }) => runtime.kind);

test("an added server starts with a password of its own, and once more after a restart", async () => {
  const config = manager.addServer("Ubuntu");
  expect(config).toEqual({ id: "wsl:Ubuntu", distro: "Ubuntu" });
  expect(() => manager.addServer("Ubuntu")).toThrow("Ubuntu is already added");
  // `addServer` returns its configuration at once while the start goes on, hence the poll.
  await expect.poll(runtimes).toEqual(["ready"]);
  const { args, PATH } = JSON.parse(await readFile(join(home, "started"), "utf8"));
  // The last argument is left out of the comparison: it is the port, on which the script listens.
  expect(args.slice(0, -1)).toEqual(
    "--print-logs --log-level INFO serve --hostname 0.0.0.0 --port".split(" "),
  );
  expect(PATH).not.toContain("/mnt/c");
  await expect
    .poll(() => manager.getState().ferrolinChecks.Ubuntu)
    .toMatchObject({ version: "1.2.3", matchesDesktop: true });

  // The server isn't added again here: `initialize` finds it in the settings, reports it as
  // starting at once and leads it to ready a second time.
  manager.stopAll();
  manager.initialize();
  expect(runtimes()).toEqual(["starting"]);
  await expect.poll(runtimes).toEqual(["ready"]);
  manager.removeServer(config.id);
  expect(manager.getState()).toMatchObject({ servers: [], ferrolinChecks: {} });
  // Another `initialize` would bring the server back if `removeServer` had cleared only the state
  // and not the settings.
  manager.initialize();
  expect(manager.getState().servers).toEqual([]);
});

test("a stored server is checked whatever its id", async () => {
  // Writing the settings directly goes round `addServer`, which would have made the id
  // `wsl:Debian`. The check is still found under the distribution's name, so it can't have been
  // derived from the id.
  settingsStores(join(home, "settings"))
    .open()
    .set("wslServers", { servers: [{ id: "custom", distro: "Debian" }] });
  manager.initialize();
  await expect
    .poll(() => manager.getState().ferrolinChecks.Debian)
    .toMatchObject({ version: "1.2.3" });
});

test("a server removed while it starts does not come back", async () => {
  const { id } = manager.addServer("Ubuntu");
  // The start isn't awaited before the removal, so the two overlap. Awaiting it afterwards lets a
  // late result arrive before the state is looked at.
  const start = manager.startServer(id);
  manager.removeServer(id);
  await start;
  expect(manager.getState().servers).toEqual([]);
});

test("a server that fails says what it printed", async () => {
  // The script writes "warming up" to its error output and then exits with code 4; the message
  // must hold both.
  vi.stubEnv("FAKE_FAILURE", "1");
  await expect(spawnWslServer("Ubuntu", { packaged: true })).rejects.toThrow(
    "WSL server exited before becoming healthy (code=4 signal=null)\n[stderr] warming up",
  );
  // Without the program's folder there is nothing to launch, and the refusal names the
  // distribution instead of an exit code.
  await rm(join(home, ".ferrolin"), { recursive: true });
  await expect(spawnWslServer("Ubuntu", { packaged: true })).rejects.toThrow(
    "Ferrolin is not installed in Ubuntu",
  );
});

test("a new job takes the place of the one that runs", async () => {
  const states: WslServerState[] = [];
  manager.subscribe(({ state }) => states.push(state));
  // The script sleeps 0.2 seconds before it lists the installed distributions, so this job still
  // runs when the next one begins. Its promise resolves all the same, but `installed` stays empty.
  const replaced = manager.refreshDistros();
  await manager.probeRuntime();
  await replaced;
  expect(manager.getState()).toMatchObject({
    runtime: { available: true, version: "WSL version: 2.3" },
    installed: [],
    job: null,
  });
  expect(states.map(({ job }) => job?.kind)).toEqual(["distros", "runtime", "runtime", undefined]);
  // Left to run to its end, the same refresh does fail, since the script exits with code 3 for the
  // online list.
  await expect(manager.refreshDistros()).rejects.toThrow("Failed to list online WSL distros");
});

test("lists are read in any language", () => {
  // The header and the state are in French and the lines end in `\r\n`. The star marks the default
  // distribution, and "En cours" stays one value despite its space.
  expect(parseInstalled("  NOM       ÉTAT       VERSION\r\n* Ubuntu    En cours   2\r\n")).toEqual([
    { name: "Ubuntu", state: "En cours", version: 2, isDefault: true },
  ]);
  const online = `Voici la liste des distributions valides.
Installer à l'aide de « wsl.exe --install <Distro> ».

NOM                 NOM CONVIVIAL
Debian              Debian GNU/Linux`;
  // The sentences above the header give no entry, though one of them mentions `<Distro>`, and the
  // label keeps its inner space.
  expect(parseOnline(online)).toEqual([{ name: "Debian", label: "Debian GNU/Linux" }]);
});

// A name that begins with a dash could be read as an option of the command, and a space or `&`
// could split it.
test.each(["-d", "a b", "a&calc", "", null])("%j is no distribution", (name) => {
  expect(() => checkDistro(name)).toThrow("Invalid distro");
});
