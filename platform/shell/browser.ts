import { type ChildProcess, spawn } from "node:child_process";
import { readlinkSync, rmSync } from "node:fs";
import { join } from "node:path";
import type { Readable, Writable } from "node:stream";
import { setTimeout as pause } from "node:timers/promises";
import { findBrowser, profileFor } from "./browser-program";
import { type Connection, connect } from "./connection";
import { knownLocale, systemLanguages } from "./languages";
import { prepareProfile } from "./profile";
import { runProgram } from "./programs";
import { StartError } from "./start-error";
import { requestWindow } from "./window-request";

interface BrowserOptions {
  readonly profile: string;
  readonly headless: boolean;
  readonly switches: readonly string[];
}

export interface Browser {
  /** Takes commands at once, and answers them when the browser is up. */
  readonly connection: Connection;
  /** Fails with a readable sentence when the browser doesn't start. */
  readonly ready: Promise<void>;
  /** Asks for one more application window; it shows itself as a new target. */
  openWindow(url: string, size: { width: number; height: number }): Promise<void>;
  /** Settles when the browser process has ended, whatever ended it. */
  readonly ended: Promise<void>;
  close(): Promise<void>;
}

/** Time that a browser has to write down what its pages stored, before it is made to end. */
const CLOSE_LIMIT = 45_000;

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
    // Behind each window it would keep two pages for an address bar that ours don't have.
    "--disable-features=WebUIOmniboxPopup,WebUIOmniboxAimPopup",
    // The first page would wait for a process that starts for its requests alone; they stay on this machine.
    "--enable-features=NetworkServiceInProcess2",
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
  const program = findBrowser();
  const profile = profileFor(program, options.profile);
  if (process.platform === "linux" && !options.headless) requireDisplay();
  const [locale] = await Promise.all([knownLocale(), endForgottenBrowser(profile)]);
  prepareProfile(profile);

  const common = commonSwitches({ ...options, profile });
  const child = spawn(program, [...common, "--remote-debugging-pipe", "--no-startup-window"], {
    stdio: ["ignore", "ignore", "pipe", "pipe", "pipe"],
    // An interrupt typed into the terminal is for the application, which then closes its windows.
    detached: process.platform !== "win32",
    env: { ...process.env, ...locale },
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
  const answer = async () => {
    try {
      await connection.send("Browser.getVersion");
    } catch {
      // Its last words may arrive after its end.
      await Promise.race([closed, pause(500)]);
      throw new StartError(failureSentence(program, complaint()));
    }
  };
  const ready = answer();
  ready.catch(() => {});

  return {
    connection,
    ready,
    ended,
    async openWindow(url, size) {
      if (options.headless) {
        await connection.send("Target.createTarget", { url, newWindow: true, ...size });
        return;
      }
      const args = [...common, `--app=${url}`];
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
