import type { ShellApi } from "../../../bridge/api";

type Navigate = (href: string) => void;

let navigate: Navigate = (href) => window.location.assign(href);

/** The application layout leads a clicked notification to its screen without a reload. */
export function setNotificationNavigation(handler: Navigate) {
  navigate = handler;
}

/** Tells of something that happened while the user looked elsewhere. */
export async function notify(api: ShellApi, title: string, description = "", href?: string) {
  if (await api.getWindowFocused().catch(() => document.hasFocus())) return;
  const icon = "/favicon-96x96-v3.png";
  const notification = new Notification(title, { body: description, icon });
  notification.onclick = () => {
    void api.showWindow();
    void api.setWindowFocus();
    window.focus();
    if (href) navigate(href);
    notification.close();
  };
}
