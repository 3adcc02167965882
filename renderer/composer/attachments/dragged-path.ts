import { decoded } from "../../state/files/paths";

/** The path behind a "file:" address, as systems and screens write it. */
export function tolvoFileUriToPath(text: string): string | undefined {
  const address = text.trim();
  if (!/^file:/i.test(address)) return undefined;
  const rest = decoded(address.slice("file:".length));
  // A drive, or a file of the company as its tree names it.
  if (!rest.startsWith("/") || !URL.canParse(address)) return rest;
  const { hostname, pathname } = new URL(address);
  const path = decoded(pathname);
  return hostname ? `//${hostname}${path}` : path.replace(/^\/(?=[A-Za-z]:\/)/, "");
}

const pathOf = (text: string): string | undefined =>
  text
    .split(/\r?\n/)
    .filter((line) => line && !line.startsWith("#"))
    .map(tolvoFileUriToPath)
    .find(Boolean);

/** The first file that a drag names. */
export const tolvoFileDropPathFromDataTransfer = (data: DataTransfer): string | undefined =>
  pathOf(data.getData("text/uri-list")) ?? pathOf(data.getData("text/plain"));
