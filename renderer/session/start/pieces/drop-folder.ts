import { batch, createMemo, createSignal, onCleanup } from "solid-js";
import { useDatabase } from "../../../data/context";
import { tellFailure } from "../../../forms/failure";
import { usePlatform } from "../../../foundation/platform/context";
import { errorText } from "../../../foundation/values";
import { announce, listen } from "../../../foundation/window-events";
import { showToast } from "../../../kit/toast/toast";
import { countOutside, type DetectedPiece, toSpan } from "./pending";
import { importedPiecesSql, OPEN_EXERCISES_SQL } from "./pending-sql";

/** The folder in which the company's pieces arrive, and those that its books don't hold yet. */
export function createDropFolder(siren: string) {
  const platform = usePlatform();
  const database = useDatabase();
  /** Undefined until it is known, null when none is chosen. */
  const [folder, setFolder] = createSignal<string | null>();
  /** Undefined until the folder has been looked through. */
  const [detected, setDetected] = createSignal<readonly DetectedPiece[]>();
  const [isMissing, setMissing] = createSignal(false);
  const [isChoosing, setChoosing] = createSignal(false);

  const inBooks = createMemo(() => importedPiecesSql(detected() ?? []));
  const imported = database.rows(inBooks);
  const exercises = database.rows(OPEN_EXERCISES_SQL);
  interface Found {
    readonly pending: readonly DetectedPiece[];
    readonly count: number;
  }
  /** The files that are new to the books; a look-up that fails takes all for new. */
  const found = createMemo<Found | undefined>((before) => {
    const files = detected();
    if (!files || imported.isWaiting()) return files && before;
    const known = new Set(imported.value()?.map(({ sha256 }) => sha256));
    return { pending: files.filter(({ sha256 }) => !known.has(sha256)), count: files.length };
  });

  async function watch(path: string | null) {
    const watching = path ? platform.startPiecesWatcher(siren) : platform.stopPiecesWatcher();
    const hasFailed = await watching.then(
      () => false,
      () => true,
    );
    if (path === folder()) setMissing(path !== null && hasFailed);
  }
  /** A folder's watch ends with it. One returns to the window after a drive was taken off, or plugged in again. */
  const lookAgain = () => folder() && void watch(folder() ?? null);
  window.addEventListener("focus", lookAgain);
  onCleanup(() => window.removeEventListener("focus", lookAgain));

  async function readFolder() {
    const companies = await platform.listCompanies().catch(() => []);
    const next = companies.find((company) => company.siren === siren)?.pieces_folder ?? null;
    if (next === folder() && !isMissing()) return;
    batch(() => {
      setFolder(next);
      setDetected(undefined);
    });
    await watch(next);
  }
  void readFolder();
  onCleanup(listen("companies-changed", () => void readFolder()));
  onCleanup(
    listen("tolvo-pieces-detected", (news) => {
      if (news?.siren !== siren) return;
      setDetected(news.files);
    }),
  );

  async function choose() {
    if (isChoosing()) return;
    setChoosing(true);
    try {
      const title = "Dossier de dépôt des pièces";
      const picked = await platform.openDirectoryPickerDialog({ title, multiple: false });
      const path = Array.isArray(picked) ? picked[0] : picked;
      if (!path) return;
      await platform.setPiecesFolder(siren, path);
      await readFolder();
      announce("companies-changed");
      showToast({ variant: "success", title: "Dossier configuré", description: path });
    } catch (error) {
      tellFailure(errorText(error));
    } finally {
      setChoosing(false);
    }
  }

  return {
    folder,
    /** The chosen folder doesn't exist any more. */
    isMissing,
    /** Its files; undefined while the folder is being looked through. */
    found,
    outside: () => countOutside(found()?.pending ?? [], exercises.value()?.map(toSpan) ?? []),
    isChoosing,
    choose,
  };
}
