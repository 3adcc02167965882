/*
 * Tells an age in words from two times in milliseconds: ageOf picks the unit and count, then
 * relativeTime looks up a translation, while frenchTimeAgo builds its French text itself.
 */
import type { Translate } from "../i18n/template";

const MINUTE = 60;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

/** How long ago something was, in its largest unit alone. */
function ageOf(time: number, now: number) {
  // Rounded down throughout, so 47 hours are 1 day; a time ahead of now gives a negative number
  // and ends up as a moment.
  const seconds = Math.floor((now - time) / 1000);
  if (seconds < MINUTE) return { unit: "moment", count: 0 } as const;
  if (seconds < HOUR) return { unit: "minute", count: Math.floor(seconds / MINUTE) } as const;
  if (seconds < DAY) return { unit: "hour", count: Math.floor(seconds / HOUR) } as const;
  return { unit: "day", count: Math.floor(seconds / DAY) } as const;
}

const keys = {
  moment: "common.time.justNow",
  minute: "common.time.minutesAgo.short",
  hour: "common.time.hoursAgo.short",
  day: "common.time.daysAgo.short",
} as const;

export function relativeTime(time: number, now: number, t: Translate): string {
  const { unit, count } = ageOf(time, now);
  return t(keys[unit], { count });
}

/**
 * Only minutes carry a space of their own: "1 min", but "1h".
 */
const french = { minute: " min", hour: "h", day: "j" } as const;

/** For the books' own screens, which speak French in any case. */
export function frenchTimeAgo(time: number, now: number): string {
  const { unit, count } = ageOf(time, now);
  return unit === "moment" ? "à l'instant" : `il y a ${count}${french[unit]}`;
}
