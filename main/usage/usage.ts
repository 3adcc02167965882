/*
 * Holds the one UsageEvents and the one ScreenTime of the process and passes calls on to them.
 * startUsage must come first: until then events are dropped without an error and the environment
 * is empty. recordStart then ties the screen time to a window's focus, and stopUsage empties both
 * at the end.
 */
import { oneWayMessages } from "../../bridge/methods";
import type { ShellWindow } from "../../platform/shell/shell";
import type { Application } from "../application";
import { cloudSetting } from "../build-settings";
import { ScreenTime } from "./screen-time";
import type { UsageFields } from "./sent-fields";
import { cloudAddress, UsageEvents } from "./usage-events";

let events: UsageEvents | undefined;
let screenTime: ScreenTime | undefined;

/** Opens the usage events of this run. What is counted before is lost. */
export function startUsage({ shell: { app, messages }, channel, userData }: Application): void {
  const cloud = cloudAddress(cloudSetting, app.packaged);
  events = new UsageEvents({ userData, channel, appVersion: app.version, cloud });
  // Looked up at each message, as a page may report a screen before recordStart.
  messages.on(oneWayMessages.recordUsageScreen, (_caller, screen) =>
    screenTime?.recordUsageScreen(screen),
  );
}

export function queueUsageEvent(input: UsageFields): void {
  events?.queueUsageEvent(input);
}

export function recordErrorEvent(event: string, error: unknown, where: string): void {
  events?.recordErrorEvent(event, error, where);
}

export function usageEnvironment(): Record<string, string> {
  return events?.usageEnvironment() ?? {};
}

/** The application is in front of the user. */
export function recordStart(window: ShellWindow): void {
  queueUsageEvent({ event: "app_start_completed", where: "main", status: "ok" });
  void events?.recordFirstRun();

  const time = new ScreenTime({ queueUsageEvent }, () => !window.closed && window.focused);
  screenTime = time;
  window.on("focus", () => time.start());
  for (const event of ["blur", "closed"] as const) window.on(event, () => time.flushScreenTime());
  // The focus may have come before the listener; a second start does nothing.
  if (window.focused) time.start();
}

/** Sends what is left, for a few seconds at most. */
export async function stopUsage(): Promise<void> {
  // Comes first, as it queues the events that the next line sends.
  screenTime?.flushScreenTime();
  await events?.flushUsageEvents();
}
