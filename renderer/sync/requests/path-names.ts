const segments = (path: string) => path.replace(/[/\\]+$/, "").split(/[/\\]/);

export const getFilename = (path: string) => segments(path).at(-1) ?? "";

/** As its user knows a file: what was dropped waits under its name and the moment of its drop. */
export const getOwnName = (path: string) => getFilename(path).replace(/^\d{13}-/, "");

export function getDirectory(path: string): string {
  return path ? `${segments(path).slice(0, -1).join("/")}/` : "";
}

/** Shortens a long file name in its middle, so that its kind stays readable. */
export function getFilenameTruncated(path: string, maxLength = 20): string {
  const name = getFilename(path);
  if (name.length <= maxLength) return name;
  const dot = name.lastIndexOf(".");
  const extension = dot > 0 ? name.slice(dot) : "";
  const room = maxLength - extension.length - 1;
  return room > 0 ? `${name.slice(0, room)}…${extension}` : `${name.slice(0, maxLength - 1)}…`;
}
