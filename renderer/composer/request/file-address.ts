import { encodeFilePath } from "../../state/files/paths";
import type { FileSelection } from "../../state/prompt/parts";

/** How the agent is told of a file, or of some of its lines. */
export function fileAddress(path: string, selection?: FileSelection): string {
  const lines = selection ? `?start=${selection.startLine}&end=${selection.endLine}` : "";
  return `file://${encodeFilePath(path)}${lines}`;
}

export const selectionFromLines = ({
  start,
  end,
}: {
  start: number;
  end: number;
}): FileSelection => ({
  startLine: start,
  startChar: 0,
  endLine: end,
  endChar: 0,
});

/** ":12" or ":12-20", as it stands behind a file's name. */
export const lineSuffix = ({ startLine, endLine }: FileSelection): string =>
  startLine === endLine ? `:${startLine}` : `:${startLine}-${endLine}`;

export function selectionFromFileUrl(url: string): FileSelection | undefined {
  const question = url.indexOf("?");
  if (question < 0) return undefined;
  const query = new URLSearchParams(url.slice(question));
  const lines = { start: Number(query.get("start")), end: Number(query.get("end")) };
  return Object.values(lines).every(Number.isFinite) ? selectionFromLines(lines) : undefined;
}
