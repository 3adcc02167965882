/*
 * Pairs a refusal's reason with a labelled click that announces a window event, or gives nothing.
 */
import { closedBooks } from "../data/plain-reason";
import { announce } from "../foundation/window-events";

interface WayOn {
  readonly label: string;
  readonly onClick: () => void;
}

/** What a refusal asks for, where a click leads there. */
export function wayOn(reason: string | undefined): WayOn | undefined {
  if (reason === closedBooks) {
    return { label: "Reconnecter", onClick: () => announce("tolvo-reconnect") };
  }
  // Looked for within a longer text, while closedBooks must match whole; no reason gives nothing
  // as well.
  if (!reason?.includes("période clôturée")) return undefined;
  return {
    label: "Voir les périodes",
    onClick: () => announce("tolvo-open-settings", { tab: "periods", inFront: true }),
  };
}
