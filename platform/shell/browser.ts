import { type ChildProcess, spawn } from "node:child_process";
import {
  existsSync,
  mkdirSync,
  readFileSync,
  readlinkSync,
  renameSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { dirname, join } from "node:path";
import type { Readable, Writable } from "node:stream";
import { setTimeout as pause } from "node:timers/promises";
import { type Connection, connect } from "./connection";
import { systemLanguages } from "./languages";
import { PAGE_ORIGIN } from "./messages";
import { findProgram, runProgram } from "./programs";
import { StartError } from "./start-error";
import { requestWindow } from "./window-request";

interface BrowserOptions {
  readonly profile: string;
  readonly headless: boolean;
  readonly switches: readonly string[];
}

export interface Browser {
  readonly connection: Connection;
  /** Asks for one more application window; it shows itself as a new target. */
  openWindow(url: string, size: { width: number; height: number }): Promise<void>;
  /** Settles when the browser process has ended, whatever ended it. */
  readonly ended: Promise<void>;
  close(): Promise<void>;
}

const installed: Partial<Record<NodeJS.Platform, readonly string[]>> = {
  darwin: ["Google Chrome", "Chromium", "Microsoft Edge", "Brave Browser"].map(
    (name) => `/Applications/${name}.app/Contents/MacOS/${name}`,
  ),
  win32: [process.env.ProgramFiles, process.env["ProgramFiles(x86)"], process.env.LOCALAPPDATA]
    .filter((folder) => folder !== undefined)
    .flatMap((folder) => [
      join(folder, "Google/Chrome/Application/chrome.exe"),
      join(folder, "Chromium/Application/chrome.exe"),
      join(folder, "Microsoft/Edge/Application/msedge.exe"),
    ]),
};

const onPath = [
  "chromium",
  "chromium-browser",
  "google-chrome",
  "google-chrome-stable",
  "microsoft-edge",
  "brave-browser",
];

/** Time that a browser has to write down what its pages stored, before it is made to end. */
const CLOSE_LIMIT = 45_000;

function browserProgram(): string {
  const wanted = process.env.TOLVO_BROWSER;
  const program = findProgram(wanted ? [wanted] : (installed[process.platform] ?? onPath));
  if (program) return program;
  throw new StartError(
    wanted
      ? `Le navigateur indiqué dans TOLVO_BROWSER est introuvable\u00a0: ${wanted}`
      : "Aucun navigateur trouvé\u00a0: installez Chromium, Chrome ou Edge, ou indiquez-en un dans TOLVO_BROWSER.",
  );
}

function commonSwitches({ profile, headless, switches }: BrowserOptions): string[] {
  const isRoot = process.getuid?.() === 0;
  const languages = systemLanguages();
  return mergeFeatureLists([
    `--user-data-dir=${profile}`,
    "--no-first-run",
    "--no-default-browser-check",
    "--hide-crash-restore-bubble",
    "--disable-background-networking",
    "--disable-component-update",
    "--disable-domain-reliability",
    "--disable-sync",
    "--no-pings",
    "--password-store=basic",
    // The page tells a long pause by its own timers: they keep their pace in hidden windows.
    "--disable-background-timer-throttling",
    "--disable-backgrounding-occluded-windows",
    "--disable-renderer-backgrounding",
    "--autoplay-policy=no-user-gesture-required",
    // Pages call the agent server on this machine: the browser would ask the user first.
    "--disable-features=LocalNetworkAccessChecks",
    // The browser refuses to run as root inside its sandbox, and warns in every window without.
    ...(isRoot ? ["--no-sandbox", "--test-type"] : []),
    ...(languages.length > 0 ? [`--accept-lang=${languages.join(",")}`] : []),
    // Its own screen would be smaller than our windows.
    ...(headless ? ["--headless=new", "--screen-info={1920x1080}"] : []),
    ...switches,
  ]);
}

/** Of several lists of features the browser obeys the last only. */
function mergeFeatureLists(switches: readonly string[]): string[] {
  const lists = new Map<string, string[]>();
  const others = switches.filter((text) => {
    const [, name, value] = /^(--(?:disable|enable)-features)=(.*)$/.exec(text) ?? [];
    if (name === undefined || value === undefined) return true;
    lists.set(name, [...(lists.get(name) ?? []), value]);
    return false;
  });
  return [...others, ...[...lists].map(([name, values]) => `${name}=${values.join(",")}`)];
}

/** Starts the browser without a window yet, so that the first one opens at once when it is due. */
export async function startBrowser(options: BrowserOptions): Promise<Browser> {
  const program = browserProgram();
  if (process.platform === "linux" && !options.headless) requireDisplay();
  await endForgottenBrowser(options.profile);
  prepareProfile(options.profile);

  const common = commonSwitches(options);
  const child = spawn(program, [...common, "--remote-debugging-pipe", "--no-startup-window"], {
    stdio: ["ignore", "ignore", "pipe", "pipe", "pipe"],
    // An interrupt typed into the terminal is for the application, which then closes its windows.
    detached: process.platform !== "win32",
  });
  const openings = new AbortController();
  process.on("exit", () => {
    openings.abort();
    // Asked politely it still writes down what the pages stored last.
    child.kill("SIGTERM");
  });
  const complaint = firstComplaint(child);
  const closed = new Promise((resolve) => child.on("close", resolve));
  const ended = new Promise<void>((resolve) => {
    child.on("exit", () => resolve());
    child.on("error", () => resolve());
  });
  // A window's start that finds no running browser any more would become one itself.
  ended.then(() => openings.abort());
  const connection = connect(child.stdio[3] as Writable, child.stdio[4] as Readable);
  try {
    await connection.send("Browser.getVersion");
  } catch {
    // Its last words may arrive after its end.
    await Promise.race([closed, pause(500)]);
    throw new StartError(failureSentence(program, complaint()));
  }

  return {
    connection,
    ended,
    async openWindow(url, size) {
      if (options.headless) {
        await connection.send("Target.createTarget", { url, newWindow: true, ...size });
        return;
      }
      const args = [...common, `--app=${url}`];
      const { profile } = options;
      if (process.platform !== "win32" && (await requestWindow(profile, [program, ...args])))
        return;
      // A second start with the same profile hands its window over to the running browser.
      const { signal } = openings;
      const { code, errors } = await runProgram(program, args, { signal });
      if (code !== 0) throw new Error(`The browser opened no window: ${errors.trim()}`);
    },
    async close() {
      connection.send("Browser.close").catch(() => {});
      const limit = setTimeout(() => child.kill("SIGKILL"), CLOSE_LIMIT);
      await ended;
      clearTimeout(limit);
    },
  };
}

/** Offers of the browser that would lie over the pages: nobody translates or stores anything here. */
const preferences = {
  translate: { enabled: false },
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
  profile: {
    // Scripts of shown documents could ask for passwords and start programs: pages alone run theirs.
    default_content_setting_values: { javascript: 2 },
    content_settings: { exceptions: { javascript: { [`${PAGE_ORIGIN},*`]: { setting: 1 } } } },
  },
};

type Preferences = Readonly<Record<string, unknown>>;

const isGroup = (value: unknown): value is Preferences =>
  typeof value === "object" && value !== null && !Array.isArray(value);

function withOwn(stored: unknown, own: Preferences): Preferences {
  const kept = isGroup(stored) ? stored : {};
  const changed = Object.entries(own).map(([name, value]) => [
    name,
    isGroup(value) ? withOwn(kept[name], value) : value,
  ]);
  return { ...kept, ...Object.fromEntries(changed) };
}

/** To be called while no browser uses the profile. */
function prepareProfile(profile: string): void {
  const file = join(profile, "Default", "Preferences");
  const stored = existsSync(file) ? readFileSync(file, "utf8") : "";
  const next = JSON.stringify(withOwn(parsed(stored), preferences));
  if (next === stored) return;
  mkdirSync(dirname(file), { recursive: true });
  // Half a file, left by a full disk, would make the browser complain at every later start.
  writeFileSync(`${file}.new`, next);
  renameSync(`${file}.new`, file);
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

function killIfThere(pid: number): void {
  try {
    process.kill(pid, "SIGKILL");
  } catch {
    // It ended by itself just now.
  }
}

function requireDisplay(): void {
  if (process.env.DISPLAY || process.env.WAYLAND_DISPLAY) return;
  throw new StartError(
    "Aucun écran disponible\u00a0: Tolvo a besoin d’une session graphique (DISPLAY ou WAYLAND_DISPLAY).",
  );
}

/** What the browser first wrote about itself, for the case that it does not start. */
function firstComplaint(child: ChildProcess): () => string {
  let text = "";
  child.stderr?.on("data", (chunk: Buffer) => {
    if (text.length < 20_000) text += chunk.toString("utf8");
  });
  return () => {
    // Machines without a message bus get many lines about that, and it never matters.
    const lines = text.matchAll(/^\[[^\]]*:(?:ERROR|FATAL):([^\]]*)\] *(.+)$/gm);
    return [...lines].find(([, source]) => !source?.startsWith("dbus"))?.[2]?.trim() ?? "";
  };
}

function failureSentence(program: string, complaint: string): string {
  if (/X server|display/i.test(complaint)) {
    const name = process.env.DISPLAY || process.env.WAYLAND_DISPLAY;
    return `L’écran «\u00a0${name}\u00a0» ne répond pas\u00a0: Tolvo ne peut pas ouvrir de fenêtre.`;
  }
  return `Le navigateur n’a pas pu démarrer (${program}). ${complaint}`.trimEnd();
}

/**
 * The profile is ours alone, so whatever holds it belongs to a run that was killed. Left in place,
 * it would swallow the new window or, after a change of the machine's name, ask the user about it.
 */
async function endForgottenBrowser(profile: string): Promise<void> {
  if (process.platform === "win32") return;
  const lock = join(profile, "SingletonLock");
  const holder = () => {
    try {
      return Number(/-(\d+)$/.exec(readlinkSync(lock))?.[1] ?? Number.NaN);
    } catch {
      return Number.NaN;
    }
  };
  const usesProfile = async (pid: number) => {
    const { output } = await runProgram("ps", ["-ww", "-o", "args=", "-p", String(pid)]);
    return output.includes(`--user-data-dir=${profile}`);
  };
  const pid = holder();
  if (Number.isNaN(pid)) return;
  const deadline = Date.now() + CLOSE_LIMIT;
  while (await usesProfile(pid)) {
    if (Date.now() > deadline) killIfThere(pid);
    await pause(50);
  }
  for (const name of ["SingletonLock", "SingletonSocket", "SingletonCookie"]) {
    rmSync(join(profile, name), { force: true });
  }
}
