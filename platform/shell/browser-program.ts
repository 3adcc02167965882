/*
 * Chooses the Chromium-like browser that draws the windows, and the profile folder that it can
 * write to. findBrowser collects the candidates that exist and prefers one that is not a snap;
 * without any it throws a StartError with advice for the user. profileFor must be given the chosen
 * program, since isSnap decides there again whether the profile has to move.
 */
import { readFileSync, realpathSync, statSync } from "node:fs";
import { homedir } from "node:os";
import { basename, dirname, join } from "node:path";
import { findProgram } from "./programs";
import { StartError } from "./start-error";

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

/** The program that draws the windows. */
export function findBrowser(): string {
  const wanted = process.env.TOLVO_BROWSER;
  // Each name is looked up separately, so that later candidates stay available when the first is a
  // snap. A platform without a list of its own, such as Linux, searches the PATH.
  const found = (wanted ? [wanted] : (installed[process.platform] ?? onPath)).flatMap(
    (name) => findProgram([name]) ?? [],
  );
  // A snap is taken only when nothing else was found, or when TOLVO_BROWSER names it.
  const program = found.find((path) => !isSnap(path)) ?? found[0];
  if (program) return program;
  throw new StartError(
    wanted
      ? `Le navigateur indiqué dans TOLVO_BROWSER est introuvable\u00a0: ${wanted}`
      : missing(),
  );
}

/** For people who have never heard of what draws a window. */
function missing(): string {
  const command = findProgram(["apt-get"])
    ? " (ou «\u00a0sudo apt install chromium\u00a0» dans un terminal)"
    : "";
  const ways = [
    ...(process.platform === "linux"
      ? [`Chromium, dans la logithèque de votre système${command}`]
      : []),
    "Google Chrome, sur google.com/chrome",
  ];
  return `Tolvo s’affiche avec un navigateur de la famille de Chrome, et n’en a trouvé aucun.

Installez-en un, puis ouvrez Tolvo à nouveau\u00a0:
${ways.map((way) => `•\u00a0${way}`).join("\n")}`;
}

const SCRIPT_SIZE = 20_000;

/** Snaps are confined: by a link, or by a script that starts the link. */
function isSnap(program: string): boolean {
  if (process.platform !== "linux") return false;
  const path = realpathSync(program);
  if (path.endsWith("/bin/snap") || path.includes("/snap/")) return true;
  // The size is compared first, so that a large binary is never read as text.
  return statSync(path).size < SCRIPT_SIZE && readFileSync(path, "utf8").includes("/snap/bin/");
}

/** A snap may not write into the hidden folders of the home, where the profile has its place. */
export function profileFor(program: string, profile: string): string {
  if (!isSnap(program)) return profile;
  // Keeps the name of the folder above the profile: ".config/app.tolvo.desktop/browser" becomes
  // "snap/chromium/common/app.tolvo.desktop".
  return join(homedir(), "snap/chromium/common", basename(dirname(profile)));
}
