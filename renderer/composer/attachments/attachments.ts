import { useParams } from "@solidjs/router";
import { createEffect, createSignal, onCleanup, onMount, untrack } from "solid-js";
import type { ChatDrop } from "../../../bridge/companies";
import { isArchive, isPaper, takenExtensions } from "../../../platform/file-types";
import { tellFailure } from "../../forms/failure";
import { useLanguage } from "../../foundation/language/context";
import { pause } from "../../foundation/pause";
import { usePlatform } from "../../foundation/platform/context";
import { errorText } from "../../foundation/values";
import type { Translate } from "../../i18n/template";
import { useDialog } from "../../kit/dialog/stack";
import { showToast, toaster } from "../../kit/toast/toast";
import { getSirenFromWorktree } from "../../state/layout/company-folder";
import { usePrompt } from "../../state/prompt/context";
import type { PromptSession } from "../../state/prompt/draft";
import { tolvoChatDropReference } from "../../state/prompt/dropped-files";
import { takeEarlyFiles, takesFiles } from "../../state/prompt/early-files";
import { useSDK } from "../../sync/bundles/contexts";
import { getFilename } from "../../sync/requests/path-names";
import type { PromptEditor } from "../editor/editor";
import { tolvoFileDropPathFromDataTransfer } from "./dragged-path";
import { appendTolvoChatDropReference } from "./reference";

/** Whoever sees nothing for longer drops their files once more. */
const PATIENCE_MS = 800;

/** A folder may hold hundreds that can't be taken. */
const MOST_NAMES = 8;

/** Files from outside, or a file of the company that becomes a pill. */
export type DragKind = "image" | "@mention";

interface Attachment {
  readonly name: string;
  readonly store: () => Promise<ChatDrop>;
}

/** Why a file couldn't be taken, in the main process's words unless these are the system's. */
function reasonFor(name: string, error: unknown, t: Translate): string {
  if (!isPaper(name) && !isArchive(name)) return t("prompt.toast.pasteUnsupported.description");
  const [reason = ""] = errorText(error).split("\n");
  return reason && !/^E[A-Z]+\b/.test(reason) ? reason : t("prompt.toast.attachFailed");
}

/** The same for a file of a folder or an archive whose others were taken. */
const reasonWithin = (name: string, t: Translate) =>
  t(isArchive(name) ? "prompt.toast.archiveWithin" : "prompt.toast.pasteUnsupported.description");

const hasFiles = ({ dataTransfer }: DragEvent) => dataTransfer?.types.includes("Files") ?? false;

/** Files on their way to the agent: chosen, pasted, or dropped anywhere in the window. */
export function createPromptAttachments(editor: PromptEditor) {
  const platform = usePlatform();
  const { directory } = useSDK();
  const prompt = usePrompt();
  const dialog = useDialog();
  const { t } = useLanguage();
  const params = useParams<{ dir: string; id?: string }>();
  const siren = getSirenFromWorktree(directory);
  const [dragged, setDragged] = createSignal<DragKind>();
  let isOwnFile = false;
  /** The notice of a file that couldn't be taken, by its name. */
  const notices = new Map<string, number>();

  /** Stores one after the other, and answers the references by their files. */
  async function store(files: readonly Attachment[]) {
    const references = new Map<Attachment, string>();
    /** Names by what is wrong with them. */
    const refused = new Map<string, string[]>();
    const refuse = (name: string, reason: string) =>
      refused.set(reason, [...(refused.get(reason) ?? []), name]);
    for (const file of files) {
      const { name } = file;
      try {
        const drop = await file.store();
        references.set(file, tolvoChatDropReference(drop));
        const former = notices.get(name);
        if (former !== undefined) toaster.dismiss(former);
        for (const left of drop.refused ?? []) refuse(left, reasonWithin(left, t));
      } catch (error) {
        console.warn("A file could not be attached", error);
        refuse(name, reasonFor(name, error, t));
      }
    }
    for (const [reason, names] of refused) {
      const more = names.length > MOST_NAMES ? ", …" : "";
      const notice = tellFailure(
        `${reason} (${names.slice(0, MOST_NAMES).join(", ")}${more})`,
        t("prompt.toast.pasteUnsupported.title"),
      );
      const [name = "", ...others] = names;
      if (others.length === 0) notices.set(name, notice);
    }
    return references;
  }

  async function bring(files: readonly Attachment[], draft: PromptSession) {
    const isTaken = ({ name }: Attachment) => isPaper(name) || isArchive(name);
    // What is refused for its type is told before large files are copied.
    const others = await store(files.filter((file) => !isTaken(file)));
    const papers = await store(files.filter(isTaken));
    await editor.composed();
    // Written before, they would take the place of what was left there.
    await draft.ready.promise?.catch(() => {});
    const references = files.flatMap((file) => papers.get(file) ?? others.get(file) ?? []);
    if (references.length > 0) {
      // All at once: the more files a field shows, the longer each of its edits takes.
      const lines = references.join("\n");
      const isOnScreen = draft === prompt.at({ dir: params.dir, id: params.id });
      const caret = isOnScreen ? editor.caret() : (draft.cursor() ?? 0);
      const next = appendTolvoChatDropReference(draft.current(), lines, caret);
      draft.set(next.prompt, next.caret);
    }
  }

  async function tellWait(arrival: Promise<void>) {
    const isThere = await Promise.race([arrival.then(() => true), pause(PATIENCE_MS)]);
    if (isThere) return;
    const title = t("prompt.toast.attaching");
    const notice = showToast({ variant: "loading", title, persistent: true });
    await arrival.finally(() => toaster.dismiss(notice));
  }
  function attach(files: readonly Attachment[]) {
    const { dir, id } = params;
    const draft = prompt.at({ dir, id });
    const arrival = draft.arrivals.add(bring(files, draft));
    tellWait(arrival).catch(() => {});
    return arrival;
  }
  const attachFiles = (files: readonly File[]) =>
    attach(
      files.map((file) => ({
        name: file.name,
        store: () => platform.saveChatDropFile(directory, file),
      })),
    );
  const attachPaths = (paths: readonly string[]) =>
    attach(
      paths.map((path) => ({
        name: getFilename(path),
        store: () => platform.saveChatDropPath(directory, path),
      })),
    );

  createEffect(() => {
    const early = takeEarlyFiles(siren);
    if (early.length > 0) void untrack(() => attachFiles(early));
  });

  /** A double click opens one dialog. */
  let isPicking = false;
  async function pick() {
    if (isPicking) return;
    isPicking = true;
    const picked = await platform
      .openFilePickerDialog({
        multiple: true,
        directories: true,
        nativePath: true,
        title: t("prompt.action.attachFile"),
        extensions: takenExtensions,
      })
      .finally(() => {
        isPicking = false;
      });
    // Before they are stored: by then, the user may be writing elsewhere.
    editor.focus();
    await attachPaths([picked ?? []].flat());
  }

  async function onPaste(event: ClipboardEvent) {
    const data = event.clipboardData;
    if (!data) return;
    event.preventDefault();
    event.stopPropagation();
    const text = data.getData("text/plain");
    const files = [...data.files];
    // Spreadsheets and word processors add a picture of what they copy.
    const isFormattedText = text.trim() !== "" && data.types.includes("text/html");
    if (files.length > 0 && !isFormattedText) return attachFiles(files);
    if (text) return void editor.insertText(text);
    const image = await platform.readClipboardImage();
    if (image) await attachFiles([image]);
  }

  const listeners = {
    dragstart(event: DragEvent) {
      isOwnFile = event.dataTransfer?.getData("text/plain").startsWith("file:") ?? false;
    },
    dragend() {
      isOwnFile = false;
      setDragged(undefined);
    },
    dragover(event: DragEvent) {
      // Other texts are moved by the browser; other places may take the drop themselves.
      if (event.defaultPrevented || !(hasFiles(event) || isOwnFile)) return;
      if (!takesFiles(siren)) return;
      event.preventDefault();
      if (!dialog.active) setDragged(isOwnFile ? "@mention" : "image");
      else if (event.dataTransfer) event.dataTransfer.dropEffect = "none";
    },
    dragleave(event: DragEvent) {
      if (event.relatedTarget === null) setDragged(undefined);
    },
    drop(event: DragEvent) {
      setDragged(undefined);
      const data = event.dataTransfer;
      // Each composer of the window hears of it: the first one takes it.
      if (!data || event.defaultPrevented || !(hasFiles(event) || isOwnFile)) return;
      if (!takesFiles(siren)) return;
      event.preventDefault();
      if (dialog.active) return;
      const path = tolvoFileDropPathFromDataTransfer(data);
      if (isOwnFile && path) editor.addPill({ type: "file", path, content: `@${path}` });
      else if (path) void attachPaths([path]);
      else void attachFiles([...data.files]);
      // What comes next is a word about them, or Enter.
      editor.focus();
    },
  };
  onMount(() => {
    for (const [type, listener] of Object.entries(listeners)) {
      document.addEventListener(type, listener as EventListener);
    }
  });
  onCleanup(() => {
    for (const [type, listener] of Object.entries(listeners)) {
      document.removeEventListener(type, listener as EventListener);
    }
  });

  return {
    dragged,
    pick,
    onPaste,
    removeImage: (id: string) =>
      prompt.set(
        prompt.current().filter((part) => part.type !== "image" || part.id !== id),
        prompt.cursor(),
      ),
  };
}

export type PromptAttachments = ReturnType<typeof createPromptAttachments>;
