import { announce } from "../../foundation/window-events";
import { isOwnNews } from "../events/own-changes";
import type { ServerNews } from "../stores/global-events";

/** Tells the window's screens what happened to the books, for as long as they are this server's. */
export const announceNews = (isShown: () => boolean): ServerNews => ({
  onDbChanged({ changes, ...news }) {
    if (isShown() && !isOwnNews(changes)) announce("tolvo-db-changed", news);
  },
  onProgress(progress) {
    if (isShown()) announce("tolvo-db-progress", progress);
  },
  onNewsMissed() {
    if (!isShown()) return;
    announce("tolvo-db-changed", {});
    announce("tolvo-db-progress", {});
  },
  onAnalyticsChanged(change) {
    if (isShown()) announce("tolvo-views-changed", change);
  },
});
