import { existsSync, mkdirSync, writeFileSync } from "node:fs";
import { createServer } from "node:net";
import { availableParallelism, loadavg } from "node:os";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";

const MOST_PATIENCE = 8;

/**
 * After how long something hangs. Beside other work all takes as many times longer as there is more to do than the
 * machine can, and a whole run, which sets `CI`, waits for it. Whoever runs a few files hears soon of a broken one.
 * @param {number} limit on a machine of one's own, in milliseconds
 */
export function hangsAfter(limit) {
  const crowd = process.env.CI ? (loadavg()[0] ?? 0) / availableParallelism() : 1;
  return Math.round(limit * Math.min(Math.max(crowd, 1), MOST_PATIENCE));
}

/** Where nobody waits for it, a machine may be many times slower. */
const START_LIMIT = hangsAfter(process.env.CI ? 240_000 : 60_000);

/**
 * Each system keeps users' folders by other variables: all of them lead into one home.
 * @param {string} home
 */
export function userFolders(home) {
  return {
    HOME: home,
    USERPROFILE: home,
    APPDATA: join(home, "AppData"),
    XDG_CONFIG_HOME: join(home, "config"),
    XDG_DATA_HOME: join(home, "data"),
    XDG_CACHE_HOME: join(home, "cache"),
    XDG_STATE_HOME: join(home, "state"),
  };
}

/**
 * Notes the greeting of a user's first day as read: it would lie over the first company. What an
 * earlier run has stored stays.
 * @param {string} home
 */
export function noteGreeting(home) {
  const folder = join(userFolders(home).XDG_CONFIG_HOME, "app.tolvo.desktop.dev");
  const settings = join(folder, "ferrolin.settings.dat");
  if (existsSync(settings)) return;
  mkdirSync(folder, { recursive: true });
  writeFileSync(settings, JSON.stringify({ "tolvo.beta.welcome.dismissed": "true" }));
}

/**
 * Systems give the high ports to connections, and one would now and then be taken before the program that
 * it was meant for has started. The port below stays held while this process runs: of two that look for one
 * at the same time, only one gets the pair.
 * @returns {Promise<number>}
 */
export async function freePort() {
  const held = 10_000 + 2 * Math.floor(Math.random() * 5_000);
  const [claim, probe] = await Promise.all([listen(held), listen(held + 1)]);
  probe?.close();
  if (claim && probe) return held + 1;
  claim?.close();
  return freePort();
}

/**
 * @param {number} port
 * @returns {Promise<import("node:net").Server | undefined>} none where another program listens
 */
function listen(port) {
  const server = createServer().unref();
  return new Promise((resolve) => {
    server.once("error", () => resolve(undefined));
    server.listen(port, "127.0.0.1", () => resolve(server));
  });
}

/**
 * Waits until a browser that is starting shows a page, and gives a look at it.
 * @param {number} port its debugging port
 * @param {string} url how the page's address begins
 * @param {import("node:child_process").ChildProcess} program what starts the browser
 * @param {number} [rest] milliseconds in which the page is left alone first
 */
export async function lookAtPage(port, url, program, rest = 0) {
  const address = `http://127.0.0.1:${port}`;
  const deadline = Date.now() + START_LIMIT;
  while (!(await listsPage(address, url))) {
    if (program.exitCode !== null) throw new Error("The program has ended.");
    if (Date.now() > deadline) throw new Error(`No page at ${url}.`);
    await pause(30);
  }
  await pause(rest);
  const { chromium } = await import("playwright");
  const browser = await chromium.connectOverCDP(address);
  const pages = browser.contexts().flatMap((context) => context.pages());
  const page = pages.find((page) => page.url().startsWith(url));
  if (!page) throw new Error(`The page at ${url} has closed.`);
  return { browser, page };
}

/** @param {string} address @param {string} url */
async function listsPage(address, url) {
  try {
    const targets = await (await fetch(`${address}/json/list`)).json();
    return targets.some((/** @type {{ url: string }} */ target) => target.url.startsWith(url));
  } catch {
    return false;
  }
}
