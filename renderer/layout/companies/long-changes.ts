/*
 * Turns progress events into a single loading toast: the first opens it, later ones change its
 * text through a signal, and one without a done count closes it.
 */
import { createSignal, onCleanup } from "solid-js";
import { listen } from "../../foundation/window-events";
import { showToast, toaster } from "../../kit/toast/toast";

/** Whoever waits for the books sees that they are being worked on: after an update, or when hundreds of pieces follow. */
export function tellLongChanges() {
  const [progress, setProgress] = createSignal("");
  let notice: number | undefined;
  const end = () => {
    if (notice !== undefined) toaster.dismiss(notice);
    notice = undefined;
  };
  onCleanup(end);
  onCleanup(
    listen("tolvo-db-progress", (news) => {
      if (news?.done === undefined) return end();
      const { tool, done, of = 0 } = news;
      const once = tool === "set_database" ? "Une seule fois" : "";
      // For set_database, 320 of 1200 gives "Une seule fois", a colon and the count; a total of 0
      // leaves the count out.
      setProgress([once, of > 0 ? examined(done, of) : ""].filter(Boolean).join("\u00a0: "));
      notice ??= showToast({
        variant: "loading",
        persistent: true,
        title: "Vos comptes sont mis à jour",
        // A getter lets the toast follow the signal without being shown again.
        get description() {
          return progress();
        },
      });
    }),
  );
}

const examined = (done: number, of: number) =>
  `${done.toLocaleString("fr-FR")} pièces revues sur ${of.toLocaleString("fr-FR")}`;
