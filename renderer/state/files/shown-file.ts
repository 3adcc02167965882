import { createEffect, createMemo } from "solid-js";
import type { FileContents } from "../../../platform/agent-server/client";
import { useFile } from "./context";

export type OpenedFile = ReturnType<typeof createShownFile>;

/**
 * A file as a screen shows it. What is shown stays while the file is read anew, when it is filed
 * elsewhere or deleted, and when the page can no longer keep the contents of all files.
 */
export function createShownFile(place: () => string | undefined) {
  const file = useFile();
  // Whoever names it may be read anew with each change of the books.
  const path = createMemo(place);
  createEffect(() => {
    const wanted = path();
    if (wanted) void file.load(wanted);
  });
  const state = () => {
    const wanted = path();
    return wanted ? file.get(wanted) : undefined;
  };
  const content = createMemo<FileContents | undefined>(
    (before) => state()?.content ?? (path() ? before : undefined),
  );
  return {
    state,
    content,
    /** As its viewer takes it; empty for anything else. */
    pdf: createMemo(() => {
      const shown = content();
      const isPdf = shown?.type === "binary" && shown.mimeType === "application/pdf";
      return isPdf && shown.content ? `data:application/pdf;base64,${shown.content}` : "";
    }),
  };
}
