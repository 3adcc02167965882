import { createSignal, untrack } from "solid-js";

declare global {
  interface Window {
    /** Files that fell before any code of the page ran: `index.html` keeps them. */
    readonly fallenFiles?: readonly File[];
  }
}

interface EarlyFile {
  readonly file: File;
  /** Unset when it fell before the window had a company: it is for the next one. */
  readonly siren: string | undefined;
}

const [waiting, setWaiting] = createSignal<readonly EarlyFile[]>([]);
/** Unset while the window starts, or leaves one company for another. */
const [openCompany, setOpenCompany] = createSignal<string>();

export { setOpenCompany };

export const areFilesWaiting = () => waiting().length > 0;

/** Whether a prompt is that of the company on screen: the one that is being left takes no more files. */
export const takesFiles = (siren: string | undefined) => openCompany() === siren;

/** Files that no prompt takes wait for one. The browser would open them in a window of its own. */
export function keepEarlyFiles(): void {
  const keep = (event: DragEvent) => {
    const data = event.dataTransfer;
    if (event.defaultPrevented || !data?.types.includes("Files")) return;
    event.preventDefault();
    const siren = untrack(openCompany);
    const files = [...data.files].map((file) => ({ file, siren }));
    if (event.type === "drop") setWaiting((others) => [...others, ...files]);
  };
  const fallen = (window.fallenFiles ?? []).map((file) => ({ file, siren: undefined }));
  setWaiting((others) => [...others, ...fallen]);
  window.ondragover = window.ondrop = null;
  window.addEventListener("dragover", keep);
  window.addEventListener("drop", keep);
}

/** What waits for the prompts of a company, once it is on screen. */
export function takeEarlyFiles(siren: string | undefined): readonly File[] {
  if (!takesFiles(siren)) return [];
  const isFor = (one: EarlyFile) => one.siren === undefined || one.siren === siren;
  const taken = waiting().filter(isFor);
  if (taken.length > 0) setWaiting((all) => all.filter((one) => !isFor(one)));
  return taken.map(({ file }) => file);
}
