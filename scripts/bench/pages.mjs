import { spawn } from "node:child_process";
import { once } from "node:events";
import { join } from "node:path";
import { fail, out } from "../lib/project.mjs";
import { freePort, lookAtPage, noteGreeting, userFolders } from "../lib/running.mjs";
import { startScreen } from "../lib/screen.mjs";

/** @typedef {import("playwright").Page} Page */

/**
 * A program that shows a page, on a debugging port.
 * @typedef {(port: number) => { program: string, args: string[], env: NodeJS.ProcessEnv, url: string }} Program
 */

/** Where windows are drawn while something is measured. */
export async function openScreen() {
  const screen = await startScreen();
  const { DISPLAY, WAYLAND_DISPLAY } = process.env;
  if (!screen && process.platform === "linux" && !DISPLAY && !WAYLAND_DISPLAY) {
    fail(
      "Cette mesure ouvre des fenêtres\u00a0: installez Xvfb, ou lancez-la dans une session graphique.",
    );
  }
  const own = screen && { DISPLAY: screen.display, WAYLAND_DISPLAY: "" };
  return { env: { ...process.env, ...own }, close: () => screen?.stop() };
}

/** The built application. @param {string} home @param {NodeJS.ProcessEnv} env @returns {Program} */
export function applicationIn(home, env) {
  noteGreeting(home);
  return (port) => ({
    program: process.execPath,
    args: [join(out, "main/index.js")],
    env: { ...env, ...userFolders(home), TOLVO_DEBUGGING_PORT: String(port) },
    url: "https://renderer.fe/index.html",
  });
}

/**
 * Runs a program for the length of the work on its page.
 * @template Result
 * @param {Program} describe
 * @param {(page: Page, started: number) => Promise<Result>} work
 */
export async function withPage(describe, work) {
  const port = await freePort();
  const { program, args, env, url } = describe(port);
  const started = Date.now();
  const child = spawn(program, args, { env, stdio: "ignore" });
  const ended = once(child, "exit");
  try {
    const { page } = await lookAtPage(port, url, child, 1_000);
    return await work(page, started);
  } finally {
    child.kill("SIGTERM");
    await ended;
  }
}

/** @param {Page} page @param {string} siren */
export async function createCompany(page, siren) {
  await page.evaluate(async (siren) => {
    await window.api.createCompany(siren, `Atelier ${siren}`);
    await window.api.startPostgresServer(siren);
  }, siren);
}

/** @param {number[]} values */
export const median = (values) =>
  [...values].sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0;

/** @param {string} label @param {string} value */
export function print(label, value) {
  process.stdout.write(`  ${label.padEnd(15)}${value}\n`);
}
