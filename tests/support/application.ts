import { type ChildProcess, spawn } from "node:child_process";
import { writeFileSync } from "node:fs";
import { mkdir, mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Browser, Page } from "playwright";
import { PAGE_ORIGIN } from "../../platform/shell/messages";
import { out } from "../../scripts/lib/project.mjs";
import {
  freePort,
  hangsAfter,
  lookAtPage,
  noteGreeting,
  userFolders,
} from "../../scripts/lib/running.mjs";
import { copyDatabase } from "./company";
import { leaveUndrawn } from "./undrawn";

interface ApplicationOptions {
  /** Home of the run; without one it gets a fresh home that goes with it. */
  readonly home?: string;
  readonly env?: Record<string, string>;
  readonly args?: readonly string[];
  /** SIREN numbers of companies that find their database made. */
  readonly databases?: readonly string[];
  /** Meets the greeting of a user's first day; others have read it. */
  readonly isFirstDay?: boolean;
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

/** What a window without a company shows first. */
export const firstScreen = (page: Page) =>
  page.getByRole("button", { name: "Créer ma première société" });

/** Those that run, for a look at them when a test has failed. */
export const running = new Set<Page>();

/** Starts the built application without visible windows and looks at its real page. */
export async function startApplication(
  options: ApplicationOptions = {},
): Promise<RunningApplication> {
  const home = options.home ?? (await mkdtemp(join(tmpdir(), "tolvo-application-")));
  await mkdir(home, { recursive: true });
  const port = await freePort();
  const answers = join(home, "picker-answers.json");
  writeFileSync(answers, "[]");
  if (!options.isFirstDay) noteGreeting(home);
  for (const siren of options.databases ?? []) await copyDatabase(home, siren);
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

  let shown: Page | undefined;
  const stop = async () => {
    if (shown) running.delete(shown);
    child.kill("SIGTERM");
    const code = await ended;
    process.off("exit", killWithTests);
    if (!options.home) await rm(home, { recursive: true, force: true, maxRetries: 50 });
    return code;
  };
  try {
    const { browser, page } = await lookAtPage(port, `${PAGE_ORIGIN}/index.html`, child);
    shown = page;
    running.add(page);
    page.context().setDefaultTimeout(hangsAfter(60_000));
    await page.context().addInitScript(leaveUndrawn);
    await page.evaluate(leaveUndrawn);
    await page.emulateMedia({ reducedMotion: "reduce" });
    return {
      page,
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
