import { closedBooks } from "../data/plain-reason";
import { announce } from "../foundation/window-events";
import { parseDisplayDate } from "../tables/date-field/days";

interface RefusalWay {
  readonly label: string;
  readonly onClick: () => void;
}

/** What a refusal asks for, where a click leads there. */
export function refusalWay(reason: string | undefined): RefusalWay | undefined {
  if (reason === closedBooks) {
    return { label: "Reconnecter", onClick: () => announce("tolvo-reconnect") };
  }
  if (!reason?.includes("période clôturée")) return undefined;
  const [day = ""] = /\d+\/\d+\/\d+/.exec(reason) ?? [];
  const place = { tab: "periods", day: parseDisplayDate(day), inFront: true };
  return {
    label: "Voir les périodes",
    onClick: () => announce("tolvo-open-settings", place),
  };
}
