import { type ChildProcess, spawn } from "node:child_process";
import { writeFileSync } from "node:fs";
import { mkdir, mkdtemp, rm } from "node:fs/promises";
import { type AddressInfo, createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { type Browser, chromium, type Page } from "playwright";
import { PAGE_ORIGIN } from "../../platform/shell/messages";
import { out } from "../../scripts/lib/project.mjs";

export interface ApplicationOptions {
  /** Home of the run; without one it gets a fresh home that goes with it. */
  readonly home?: string;
  readonly env?: Record<string, string>;
  readonly args?: readonly string[];
}

export interface RunningApplication {
  /** The main window's page. */
  readonly page: Page;
  readonly browser: Browser;
  readonly home: string;
  readonly process: ChildProcess;
  /** Everything that the application wrote so far. */
  output(): string;
  /** Starts the application once more, as a link or the user does, and gives that start's exit code. */
  startAgain(...args: string[]): Promise<number | null>;
  /** What the next folder and file pickers answer, in order; null cancels. */
  answerPickers(...answers: (string | string[] | null)[]): void;
  /** Ends the application as the system does, and gives its exit code. */
  stop(): Promise<number | null>;
}

const START_LIMIT = 60_000;

/** Starts the built application without visible windows and looks at its real page. */
export async function startApplication(
  options: ApplicationOptions = {},
): Promise<RunningApplication> {
  const home = options.home ?? (await mkdtemp(join(tmpdir(), "tolvo-application-")));
  await mkdir(home, { recursive: true });
  const port = await freePort();
  const answers = join(home, "picker-answers.json");
  writeFileSync(answers, "[]");
  const env = {
    ...process.env,
    ...userFolders(home),
    TOLVO_HEADLESS: "1",
    TOLVO_DEBUGGING_PORT: String(port),
    TOLVO_PICKER_ANSWERS: answers,
    ...options.env,
  };
  const start = (args: readonly string[] = []) =>
    spawn(process.execPath, [join(out, "main/index.js"), ...args], { env });
  const child = start(options.args);
  let output = "";
  for (const stream of [child.stdout, child.stderr]) {
    stream.on("data", (chunk) => {
      output += chunk;
    });
  }
  const ended = new Promise<number | null>((resolve) => child.on("exit", resolve));
  const killWithTests = () => child.kill("SIGKILL");
  process.on("exit", killWithTests);

  const stop = async () => {
    child.kill("SIGTERM");
    const code = await ended;
    process.off("exit", killWithTests);
    if (!options.home) await rm(home, { recursive: true, force: true, maxRetries: 50 });
    return code;
  };
  try {
    const browser = await connect(port, () => child.exitCode !== null);
    return {
      page: await mainPage(browser),
      browser,
      home,
      process: child,
      output: () => output,
      startAgain: (...args) => new Promise((resolve) => start(args).on("exit", resolve)),
      answerPickers: (...next) => writeFileSync(answers, JSON.stringify(next)),
      stop,
    };
  } catch (error) {
    await stop();
    throw new Error(`The application did not start.\n${output}`, { cause: error });
  }
}

/** Each system keeps users' folders by other variables; all of them lead into the run's home. */
function userFolders(home: string): Record<string, string> {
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

async function freePort(): Promise<number> {
  const server = createServer();
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const { port } = server.address() as AddressInfo;
  await new Promise((resolve) => server.close(resolve));
  return port;
}

async function connect(port: number, hasEnded: () => boolean): Promise<Browser> {
  const address = `http://127.0.0.1:${port}`;
  for (const deadline = Date.now() + START_LIMIT; Date.now() < deadline; await pause(50)) {
    if (hasEnded()) throw new Error("It ended by itself.");
    const answer = await fetch(`${address}/json/version`).catch(() => null);
    if (answer?.ok) return chromium.connectOverCDP(address);
  }
  throw new Error("Its debugging port stayed closed.");
}

async function mainPage(browser: Browser): Promise<Page> {
  const isMain = (page: Page) => page.url().startsWith(`${PAGE_ORIGIN}/index.html`);
  for (const deadline = Date.now() + START_LIMIT; Date.now() < deadline; await pause(50)) {
    const page = browser
      .contexts()
      .flatMap((context) => context.pages())
      .find(isMain);
    if (page) return page;
  }
  throw new Error("Its main window did not open.");
}
