import { createSignal, onCleanup } from "solid-js";
import { todayIso } from "../../../platform/accounting/records/days";
import { listen } from "../../foundation/window-events";

/** The day on which one looks at the page, which may have been open since another one. */
export function followToday() {
  const [today, setToday] = createSignal(todayIso());
  const look = () => void setToday(todayIso());
  window.addEventListener("focus", look);
  onCleanup(() => window.removeEventListener("focus", look));
  onCleanup(listen("tolvo-db-changed", look));
  return today;
}
