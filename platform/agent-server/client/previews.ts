/** How pages show a file of which they know more than its text. */
export type PreviewKind = "pdf" | "csv" | "svg" | "image" | "audio";

interface Preview {
  readonly kind: PreviewKind;
  readonly type: string;
}

const types: Readonly<Record<PreviewKind, Readonly<Record<string, string>>>> = {
  pdf: { pdf: "application/pdf" },
  csv: { csv: "text/csv" },
  svg: { svg: "image/svg+xml" },
  image: {
    png: "image/png",
    jpg: "image/jpeg",
    jpeg: "image/jpeg",
    gif: "image/gif",
    webp: "image/webp",
    avif: "image/avif",
    bmp: "image/bmp",
    ico: "image/x-icon",
    tif: "image/tiff",
    tiff: "image/tiff",
    heic: "image/heic",
    heif: "image/heic",
  },
  audio: {
    mp3: "audio/mpeg",
    wav: "audio/wav",
    ogg: "audio/ogg",
    opus: "audio/ogg",
    m4a: "audio/mp4",
    aac: "audio/aac",
    flac: "audio/flac",
  },
};

const previews = new Map(
  (Object.keys(types) as PreviewKind[]).flatMap((kind) =>
    Object.entries(types[kind]).map(([extension, type]) => [extension, { kind, type }] as const),
  ),
);

/** By the extension alone: agent server and pages agree before the file was read. */
export const previewOf = (path: string): Preview | undefined =>
  previews.get(/\.([^./\\]+)$/.exec(path)?.[1]?.toLowerCase() ?? "");
