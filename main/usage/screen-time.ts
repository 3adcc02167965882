/*
 * Adds up the focused seconds and the openings of each screen and queues them as events at a
 * flush. A span runs while since is set: start and resume begin it, pause closes it into the tally
 * of the current screen. The screen may therefore change only after pause. A flush without focus
 * also stops the timer.
 */
import type { UsageEvents } from "./usage-events";

const screens = [
  "home",
  "session",
  "documents",
  "bank",
  "accounting",
  "declarations",
  "analytics",
  "settings",
] as const;
type Screen = (typeof screens)[number];

const flushInterval = 15 * 60_000;
const shortest = 5;

/** How long the main window shows each screen while it has the focus. */
export class ScreenTime {
  private screen: Screen = "session";
  private since: number | undefined;
  private timer: NodeJS.Timeout | undefined;
  private tallies = new Map<Screen, { seconds: number; opens: number }>();

  constructor(
    private readonly usage: Pick<UsageEvents, "queueUsageEvent">,
    private readonly isFocused: () => boolean,
  ) {}

  /** The window came to the front. */
  start(): void {
    // A second focus would count one more opening and lose the time since the first.
    if (this.since !== undefined) return;
    const tally = this.tally();
    tally.opens = Math.min(tally.opens + 1, 10_000);
    this.resume();
  }

  recordUsageScreen(name: unknown): void {
    const screen = screens.find((known) => known === name) ?? "session";
    if (screen === this.screen) return;
    this.pause();
    this.screen = screen;
    if (this.isFocused()) this.start();
  }

  flushScreenTime(): void {
    this.pause();
    const { tallies } = this;
    // Replaced before queueing, so the next period starts from zero; a screen with 4 seconds is
    // dropped, not carried over.
    this.tallies = new Map();
    for (const screen of screens) {
      const { seconds = 0, opens = 0 } = tallies.get(screen) ?? {};
      if (seconds < shortest) continue;
      this.usage.queueUsageEvent({
        event: "screen_time_daily",
        screen,
        durationSeconds: seconds,
        openCount: opens,
      });
    }
    // Resumes rather than starts: the window stayed in front, so no opening is added.
    if (this.isFocused()) this.resume();
    else {
      clearInterval(this.timer);
      this.timer = undefined;
    }
  }

  private resume(): void {
    this.since = performance.now();
    this.timer ??= setInterval(() => this.flushScreenTime(), flushInterval).unref();
  }

  private pause(): void {
    if (this.since === undefined) return;
    const tally = this.tally();
    // Whole seconds: a span of 6.9 adds 6.
    const seconds = Math.floor((performance.now() - this.since) / 1000);
    tally.seconds = Math.min(tally.seconds + seconds, 86_400);
    this.since = undefined;
  }

  private tally(): { seconds: number; opens: number } {
    const tally = this.tallies.get(this.screen) ?? { seconds: 0, opens: 0 };
    this.tallies.set(this.screen, tally);
    return tally;
  }
}
