import type { Translate } from "../i18n/template";

const MINUTE = 60;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

/** How long ago something was, in its largest unit alone. */
export function relativeTime(time: number, now: number, t: Translate): string {
  const seconds = Math.floor((now - time) / 1000);
  const whole = (unit: number) => ({ count: Math.floor(seconds / unit) });
  if (seconds < MINUTE) return t("common.time.justNow");
  if (seconds < HOUR) return t("common.time.minutesAgo.short", whole(MINUTE));
  if (seconds < DAY) return t("common.time.hoursAgo.short", whole(HOUR));
  return t("common.time.daysAgo.short", whole(DAY));
}
