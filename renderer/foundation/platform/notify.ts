import type { ShellApi } from "../../../bridge/api";

type Navigate = (href: string) => void;

let navigate: Navigate | undefined;

/** The application layout leads a clicked notification to its screen without a reload. */
export function setNavigate(handler: Navigate) {
  navigate = handler;
}

function handleNotificationClick(href?: string) {
  window.focus();
  if (!href) return;
  if (navigate) {
    navigate(href);
    return;
  }
  console.warn("No screen leads to the notification's link: the page loads it", href);
  window.location.assign(href);
}

/** Tells of something that happened while the user looked elsewhere. */
export async function notify(api: ShellApi, title: string, description = "", href?: string) {
  if (await api.getWindowFocused().catch(() => document.hasFocus())) return;
  const icon = "/favicon-96x96-v3.png";
  const notification = new Notification(title, { body: description, icon });
  notification.onclick = () => {
    void api.showWindow();
    void api.setWindowFocus();
    handleNotificationClick(href);
    notification.close();
  };
}
