import { getDirectory } from "../../sync/requests/path-names";

/** A path as seen from the project's folder; one outside stays as it is. */
export function relativizeProjectPath(path: string, directory: string): string {
  if (!path || !directory || directory === "/" || directory === "\\") return path;
  if (path === directory) return "";
  const separator = directory.includes("\\") ? "\\" : "/";
  const prefix = directory.endsWith(separator) ? directory : directory + separator;
  return path.startsWith(prefix) ? path.slice(directory.length) : path;
}

export const getRelativeDirectory = (path: string, directory: string) =>
  relativizeProjectPath(getDirectory(path), directory);
