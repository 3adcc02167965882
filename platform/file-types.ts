/** How pages show a file of which they know more than its text. */
export type PreviewKind = "pdf" | "csv" | "workbook" | "svg" | "image" | "audio";

interface FileType {
  /** Nothing for texts that are shown as they are. */
  readonly kind?: PreviewKind;
  readonly mime: string;
}

export const workbookMime = "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet";

const image = (mime: string): FileType => ({ kind: "image", mime });
const audio = (mime: string): FileType => ({ kind: "audio", mime });

/**
 * The papers of a company, by their extension: the one list of what is taken, whether it is dropped,
 * chosen, packed in an archive or laid in the folder of pieces.
 */
const papers: Readonly<Record<string, FileType>> = {
  pdf: { kind: "pdf", mime: "application/pdf" },
  txt: { mime: "text/plain" },
  csv: { kind: "csv", mime: "text/csv" },
  xlsx: { kind: "workbook", mime: workbookMime },
  xml: { mime: "application/xml" },
  ofx: { mime: "application/x-ofx" },
  qif: { mime: "application/qif" },
  sta: { mime: "text/plain" },
  mt940: { mime: "text/plain" },
  png: image("image/png"),
  jpg: image("image/jpeg"),
  jpeg: image("image/jpeg"),
  jfif: image("image/jpeg"),
  webp: image("image/webp"),
  gif: image("image/gif"),
  bmp: image("image/bmp"),
  tif: image("image/tiff"),
  tiff: image("image/tiff"),
  heic: image("image/heic"),
  heif: image("image/heic"),
  avif: image("image/avif"),
};

/** What else pages can show. */
const others: Readonly<Record<string, FileType>> = {
  svg: { kind: "svg", mime: "image/svg+xml" },
  ico: image("image/x-icon"),
  mp3: audio("audio/mpeg"),
  wav: audio("audio/wav"),
  ogg: audio("audio/ogg"),
  opus: audio("audio/ogg"),
  m4a: audio("audio/mp4"),
  aac: audio("audio/aac"),
  flac: audio("audio/flac"),
};

const extensionOf = (path: string) => /\.([^./\\]+)$/.exec(path)?.[1]?.toLowerCase() ?? "";

const typeIn = (types: Readonly<Record<string, FileType>>, path: string) => {
  const extension = extensionOf(path);
  return Object.hasOwn(types, extension) ? types[extension] : undefined;
};

/** By the extension alone: all programs agree before the file was read. */
export const fileTypeOf = (path: string): FileType | undefined =>
  typeIn(papers, path) ?? typeIn(others, path);

export const isPaper = (path: string) => typeIn(papers, path) !== undefined;

export const isArchive = (path: string) => extensionOf(path) === "zip";

/** What can be given to the agent; an archive gives the papers in it. */
export const takenExtensions = [...Object.keys(papers), "zip"];

/** Notes and lists of programs lie in any folder: there a text is no piece. */
export const isPieceInFolder = (path: string) => isPaper(path) && extensionOf(path) !== "txt";
