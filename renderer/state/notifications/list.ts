import { groupBy } from "../../foundation/values";

/** Tells that a session finished its turn, or failed. */
export interface SessionNotification {
  readonly directory: string;
  /** "global" for a failure outside any session. */
  readonly session: string;
  readonly time: number;
  readonly viewed: boolean;
  readonly type: "turn-complete" | "error";
  readonly error?: unknown;
}

type Notifications = readonly SessionNotification[];

const MAX_NOTIFICATIONS = 500;
const NOTIFICATION_TTL_MS = 30 * 86_400_000;
/** Windows that show the same company hear the same event within this time. */
const TWIN_MS = 5_000;

export function pruneNotifications(list: Notifications): Notifications {
  const oldest = Date.now() - NOTIFICATION_TTL_MS;
  return list.filter(({ time }) => time >= oldest).slice(-MAX_NOTIFICATIONS);
}

/** What several windows have stored of one event counts once; seen in one of them, it is seen. */
export function withoutTwins(list: Notifications): Notifications {
  const latest = new Map<string, number>();
  const merged: SessionNotification[] = [];
  for (const notification of list.toSorted((a, b) => a.time - b.time)) {
    const key = [notification.directory, notification.session, notification.type].join("\0");
    const place = latest.get(key) ?? -1;
    const twin = merged[place];
    if (twin && notification.time - twin.time < TWIN_MS) {
      merged[place] = { ...twin, viewed: twin.viewed || notification.viewed };
    } else {
      latest.set(key, merged.push(notification) - 1);
    }
  }
  return merged;
}

/** What a row of the sidebar shows of its session or folder. */
export interface NotificationSummary {
  readonly all: Notifications;
  readonly unseen: Notifications;
  readonly unseenCount: number;
  readonly unseenHasError: boolean;
}

export const nothingNew: NotificationSummary = {
  all: [],
  unseen: [],
  unseenCount: 0,
  unseenHasError: false,
};

function summarise(
  list: Notifications,
  keyOf: (notification: SessionNotification) => string,
): ReadonlyMap<string, NotificationSummary> {
  return new Map(
    [...groupBy(list, keyOf)].map(([key, all]) => {
      const unseen = all.filter(({ viewed }) => !viewed);
      const unseenHasError = unseen.some(({ type }) => type === "error");
      return [key, { all, unseen, unseenCount: unseen.length, unseenHasError }];
    }),
  );
}

export const buildNotificationIndex = (list: Notifications) => ({
  session: summarise(list, ({ session }) => session),
  project: summarise(list, ({ directory }) => directory),
});
