/*
 * Runs the bundled application as a real process with a real browser, and checks how it starts,
 * hands over, restarts and ends. Each test works in a fresh user folder: it calls start, then
 * waits through says for words in the output or through ended for the exit code. lookAtWindow acts
 * inside the open page over a second debugging connection. Processes of a run are recognised by
 * the user folder or the bundle's path in their command line, which is how nothingLeft finds
 * survivors and afterEach kills them.
 */
import { type ChildProcess, execFileSync, spawn, spawnSync } from "node:child_process";
import {
  chmodSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { hostname, tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { chromium, type Page } from "playwright";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { bundle } from "./fixtures/bundle";

const folder = mkdtempSync(join(tmpdir(), "tolvo-shell-"));
const program = join(folder, "application.mjs");
/**
 * Holds direct children only. A successor that the application starts itself is not in here and
 * has to be found through ps.
 */
const started = new Set<ChildProcess>();
let bridge: string;
let userData: string;

beforeAll(async () => {
  writeFileSync(program, await bundle("application.ts", "node"));
  bridge = await bundle("bridge.ts", "browser");
});
beforeEach(() => {
  userData = mkdtempSync(join(folder, "user-"));
});
afterEach(() => {
  for (const child of started) child.kill("SIGKILL");
  // Each line of ps begins with the pid, and parseInt stops at the blank after it. With no
  // leftovers kill gets no pid and fails, which spawnSync reports without throwing.
  started.clear();
  // An application that restarted itself, when its test failed before ending it.
  spawnSync("kill", ["-9", ...leftovers().map((line) => String(Number.parseInt(line, 10)))]);
});
// The kills above are not awaited, so a dying browser may still hold or write files here; the
// retries outlast it.
afterAll(() => rmSync(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 }));

interface Run {
  readonly child: ChildProcess;
  readonly output: () => string;
  readonly errors: () => string;
  /**
   * Null when a signal ended the process, so an exit code of 0 after SIGTERM shows that the
   * application handled the signal itself.
   */
  readonly ended: Promise<number | null>;
  says(text: string): Promise<void>;
}

/**
 * The given variables come last and override the defaults: an empty TOLVO_HEADLESS, for example,
 * replaces the "1".
 */
function start(env: NodeJS.ProcessEnv = {}, args: string[] = []): Run {
  const child = spawn(process.execPath, [program, ...args], {
    env: {
      ...process.env,
      TOLVO_HEADLESS: "1",
      FIXTURE_USER_DATA: userData,
      FIXTURE_FOLDER: join(import.meta.dirname, "fixtures"),
      FIXTURE_BRIDGE: bridge,
      ...env,
    },
  });
  started.add(child);
  const text = { stdout: "", stderr: "" };
  for (const name of ["stdout", "stderr"] as const) {
    child[name].on("data", (chunk) => {
      text[name] += chunk;
    });
  }
  const output = () => text.stdout;
  return {
    child,
    output,
    errors: () => text.stderr,
    ended: new Promise((resolve) => child.on("exit", resolve)),
    // Searches the whole output since the start, so words written before the call count too.
    says: (words) => vi.waitFor(() => expect(output()).toContain(words), { timeout: 60_000 }),
  };
}

function processes(): string[] {
  const lines = execFileSync("ps", ["-ww", "-eo", "pid=,args="], { encoding: "utf8" }).split("\n");
  // A process that has ended but was not yet collected by its parent is still listed, and would
  // look like a leftover.
  return lines.filter((line) => !line.endsWith("<defunct>"));
}

/** What this test's application left behind: its browser, its utility process and its successor. */
const leftovers = () =>
  processes().filter((line) => line.includes(userData) || line.includes(program));

const nothingLeft = () => vi.waitFor(() => expect(leftovers()).toEqual([]), { timeout: 60_000 });

/** Looks at the page by the port that is open beside the pipe. */
async function lookAtWindow(): Promise<Page> {
  // The first line of this file is the port. The file exists only once the browser is up, so
  // callers first wait for the page or retry.
  const [port] = readFileSync(join(userData, "browser/DevToolsActivePort"), "utf8").split("\n");
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
  const [page] = browser.contexts().flatMap((context) => context.pages());
  if (!page) throw new Error("No window is open.");
  return page;
}

test("a second start hands its arguments over; the terminate signal ends everything once", async () => {
  const first = start();
  await first.says("page ready");
  const second = start({}, ["tolvo://open?a=b", "--other"]);
  expect(await second.ended).toBe(0);
  expect(second.output()).toBe("another instance runs\n");
  await first.says('second start ["tolvo://open?a=b","--other"]');

  await (await lookAtWindow()).evaluate(() => {
    for (const end of ["beforeunload", "pagehide"]) {
      window.addEventListener(end, () => Object(window).port.send("last words"));
    }
    // The browser would hear a page that closes for half a second.
    setTimeout(() => {
      // Keeps the page's only thread busy for a second, longer than that half second. The timer
      // lets evaluate return before the loop begins.
      for (const end = Date.now() + 1_000; Date.now() < end; );
    });
  });
  // Two signals in a row: the second arrives while the first is still being handled, and must not
  // cut the ending short.
  first.child.kill("SIGTERM");
  first.child.kill("SIGINT");
  expect(await first.ended).toBe(0);
  // What pages write last still finds all that it needs.
  const order = new Set(first.output().match(/last words|quitting/g));
  // Both page events send the same words, and the set keeps the first occurrence of each text. The
  // comparison is therefore about order, not about how often something was written.
  expect([...order]).toEqual(["last words", "quitting"]);
  await nothingLeft();
});

test("closing the last window ends the application, whose folder is closed to other accounts", async () => {
  // mkdtemp creates folders with mode 700 already. Opened up first, the folder shows that the
  // application itself closes it.
  chmodSync(userData, 0o755);
  const run = start();
  await run.says("page ready");
  expect(statSync(userData).mode & 0o777).toBe(0o700);
  await (await lookAtWindow()).close();
  expect(await run.ended).toBe(0);
  expect(run.output()).toContain("quitting");
  await nothingLeft();
});

test("a browser that crashes ends the application, and the next start opens again", async () => {
  const run = start();
  await run.says("page ready");
  // Its pages bear that switch too, with a type of their own.
  const browser = leftovers().find(
    (line) => line.includes("--remote-debugging-pipe") && !line.includes("--type="),
  );
  // If no browser was found the pid is NaN, on which process.kill throws, so the test fails here.
  process.kill(Number.parseInt(browser ?? "", 10), "SIGKILL");
  expect(await run.ended).toBe(0);
  expect(run.output()).toContain("quitting");
  await start().says("page ready");
});

test("a new start takes over at once, with what the pages stored", async () => {
  const run = start();
  await run.says("page ready");
  const page = await lookAtWindow();
  // The successor uses the same folder. Without the old file, lookAtWindow fails and is retried
  // below until the new browser has written its own port.
  rmSync(join(userData, "browser/DevToolsActivePort"));
  await page.evaluate(() => localStorage.setItem("kept", "written before"));
  // A process of the browser writes it down after some seconds, if nothing ends it sooner.
  const search = ["-rqa", "written before", join(userData, "browser/Default/Local Storage")];
  // Waits until the value is on the disk, as grep ends with 0 once it finds the text; -a makes it
  // search binary files too.
  await vi.waitFor(() => expect(spawnSync("grep", search).status).toBe(0), { timeout: 60_000 });
  await page.evaluate(() => Object(window).port.send("relaunch"));
  expect(await run.ended).toBe(0);
  expect(run.output()).toContain("quitting");
  const stored = await vi.waitFor(
    async () => (await lookAtWindow()).evaluate(() => localStorage.getItem("kept")),
    { timeout: 60_000, interval: 200 },
  );
  expect(stored).toBe("written before");
  // The first run has ended by now, so the process that still bears the bundle's path is the one
  // it started.
  const successor = processes().find((line) => line.includes(program));
  process.kill(Number.parseInt(successor ?? "", 10), "SIGTERM");
  await nothingLeft();
});

test("what a killed run leaves behind blocks nobody", async () => {
  const killed = start();
  await killed.says("page ready");
  killed.child.kill("SIGKILL");
  await killed.ended;
  await nothingLeft();
  // The machine may have another name by now, and the browser would ask whose profile it is.
  const lock = join(userData, "browser/SingletonLock");
  rmSync(lock, { force: true });
  // The link's target ends in the pid, as in "not-host-4242". The start reads 4242 from it, finds
  // no such process using this profile, and removes the lock.
  symlinkSync(`not-${hostname()}-${killed.child.pid}`, lock);
  const [one, other] = [start(), start()];
  // Which of the two wins is open, so both outputs are searched together for one page and one
  // refusal.
  await vi.waitFor(() => expect(one.output() + other.output()).toContain("page ready"));
  await vi.waitFor(() => expect(one.output() + other.output()).toContain("another instance runs"));
});

test("ended during its start it leaves nothing", async () => {
  // The different delays let the signal arrive at different points of the start.
  for (const delay of [60, 150, 250, 400]) {
    const run = start();
    await pause(delay);
    run.child.kill("SIGTERM");
    await run.ended;
    expect(run.errors()).toBe("");
    await nothingLeft();
  }
});

// The first row fails before a browser is started, as no display is named. The second names one
// that nobody serves, so the sentence comes from the browser's own complaint. In the last,
// /dev/null is no folder, so nothing can be created beneath it.
test.each([
  ["no screen", { TOLVO_HEADLESS: "", DISPLAY: "", WAYLAND_DISPLAY: "" }, "écran"],
  ["a dead screen", { TOLVO_HEADLESS: "", DISPLAY: ":4999", WAYLAND_DISPLAY: "" }, ":4999"],
  ["no browser", { TOLVO_BROWSER: "/nowhere/browser" }, "/nowhere/browser"],
  ["no folder", { FIXTURE_USER_DATA: "/dev/null/tolvo" }, "/dev/null/tolvo"],
])("%s: one sentence and an end", async (_name, env, word) => {
  const run = start(env);
  expect(await run.ended).toBe(1);
  // Exactly one line may remain after trimming; a stack trace would add more.
  expect(run.errors().trim().split("\n")).toEqual([expect.stringContaining(word)]);
  expect(run.output()).not.toContain("window open");
});
