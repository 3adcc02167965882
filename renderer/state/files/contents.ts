import { untrack } from "solid-js";
import { createStore } from "solid-js/store";
import type { FileContents } from "../../../platform/agent-server/client";
import { createAudience } from "../../foundation/audience";
import { createCurrentReads } from "../../foundation/current-reads";
import { getFilename } from "../../sync/requests/path-names";
import { isNotFound } from "../../sync/requests/server-error";
import { createContentCache } from "./content-cache";

/** A file that a screen asked for. */
interface FileState {
  readonly path: string;
  readonly name: string;
  readonly loading?: boolean;
  readonly loaded?: boolean;
  readonly error?: string;
  /** No file has this path. */
  readonly isMissing?: boolean;
  readonly content?: FileContents;
}

/** Reads files once for all screens, and keeps the ones used last. */
export function createFileContents(input: {
  read: (path: string) => Promise<FileContents>;
  /** Shows what went wrong, and gives its text. */
  report: (error: unknown) => string;
}) {
  const [files, setFiles] = createStore<Record<string, FileState>>({});
  const audience = createAudience();
  const cache = createContentCache((path) => setFiles(path, { content: undefined, loaded: false }));

  const loads = createCurrentReads(async (path: string) => {
    setFiles(path, {
      path,
      name: getFilename(path),
      loading: true,
      error: undefined,
      isMissing: false,
    });
    try {
      const content = await input.read(path);
      setFiles(path, { loading: false, loaded: true, content });
      if (content) cache.add(path, content);
    } catch (error) {
      setFiles(path, {
        loading: false,
        error: input.report(error),
        isMissing: isNotFound(error),
      });
    }
  });

  return {
    /** Reading a content keeps it among those used last. */
    get(path: string): FileState | undefined {
      audience.join(path);
      const file = files[path];
      if (file?.content) cache.touch(path, file.content);
      return file;
    },
    /** The file is gone. Who shows it keeps what is shown; who opens it again is told. */
    forget(path: string) {
      if (audience.hasLeft(path)) cache.drop(path);
    },
    has: (path: string) => untrack(() => files[path]) !== undefined,
    load(path: string, { force = false } = {}): Promise<void> {
      if (!path || (!force && untrack(() => files[path]?.loaded))) return Promise.resolve();
      return loads.start(path, force);
    },
  };
}
