/*
 * Brings the shipped rows of "views" and "reports" into a working folder as .mdx files, while
 * texts that differ from what was last written stay untouched. A manifest of SHA-256 digests
 * beside the files tells the two apart. For each directory, provision reads the rows, manifest and
 * files, planFactorySync decides from them without touching the disk, and provision then carries
 * out the plan and stores the new manifest last.
 */
import { joinFsPath } from "../../foundation/platform/fs-path";
import { readJson, recordOf } from "../../foundation/values";
import { loadFactoryRows } from "./factory";
import {
  type AnalyticsDirectory,
  FACTORY_FOLDER_ORDER,
  type FactoryRow,
  type FilePlatform,
} from "./records";

/** Digests of what was last written, by name: a file that still has its own is nobody's work. */
type Manifest = Readonly<Record<string, unknown>>;

const MANIFEST = ".factory-manifest.json";
const ORDER = ".order.json";

interface Folder {
  readonly rows: readonly FactoryRow[];
  readonly manifest: Manifest;
  /** Texts of the folder's files, by name. */
  readonly files: ReadonlyMap<string, string>;
}

interface Plan {
  readonly writes: readonly FactoryRow[];
  readonly deletes: readonly string[];
  readonly manifest: Manifest;
}

/** What to write and to delete, so that what users changed stays theirs. */
export async function planFactorySync({ rows, manifest, files }: Folder): Promise<Plan> {
  const writes: FactoryRow[] = [];
  // Starts from the former digests, so an edited file that is skipped below keeps its old one.
  // Should its text return to what was last written, it counts as ours again and takes updates.
  const next: Record<string, unknown> = { ...manifest };
  for (const row of rows) {
    const current = files.get(row.name);
    const isCurrent = current === row.content;
    // A missing file counts as ours and is written, even when it was there before.
    const isOurs = current === undefined || (await digest(current)) === manifest[row.name];
    if (!isCurrent && !isOurs) continue;
    if (!isCurrent) writes.push(row);
    // Also reached when the text already equals the row but has no digest yet: the file is adopted
    // without being written.
    next[row.name] = await digest(row.content);
  }
  const deletes: string[] = [];
  for (const [name, text] of files) {
    // A file that no longer ships goes only if its text still has the recorded digest. One without
    // an entry in the manifest compares with undefined and stays.
    if (rows.some((row) => row.name === name) || (await digest(text)) !== manifest[name]) continue;
    deletes.push(name);
    delete next[name];
  }
  return { writes, deletes, manifest: next };
}

async function digest(text: string): Promise<string> {
  const bytes = await crypto.subtle.digest("SHA-256", new TextEncoder().encode(text));
  return [...new Uint8Array(bytes)].map((byte) => byte.toString(16).padStart(2, "0")).join("");
}

/** Brings the views and reports that ship with the application into a company's folder. */
export async function provisionFactoryAnalyses(
  platform: FilePlatform,
  workdir: string,
): Promise<void> {
  for (const directory of ["views", "reports"] as const) {
    await provision(platform, joinFsPath(workdir, directory), directory);
  }
}

async function provision(platform: FilePlatform, folder: string, directory: AnalyticsDirectory) {
  const place = (name: string) => joinFsPath(folder, name);
  const [rows, former, listed, order] = await Promise.all([
    loadFactoryRows(directory),
    platform.readTextFile(place(MANIFEST)).catch(() => null),
    platform.listDir(folder).catch(() => []),
    platform.readTextFile(place(ORDER)),
  ]);
  const found = listed
    .filter(({ is_dir, name }) => !is_dir && name.endsWith(".mdx"))
    .map(({ name }) => name.slice(0, -".mdx".length));
  // Asked for by name too: a folder that can't be listed must not look empty.
  const names = new Set([...rows.map(({ name }) => name), ...found]);
  const files = new Map<string, string>();
  await Promise.all(
    [...names].map(async (name) => {
      // Has no catch, unlike the listing: a failed read taken for a missing file would let the
      // plan write over it.
      const text = await platform.readTextFile(place(`${name}.mdx`));
      if (text !== null) files.set(name, text);
    }),
  );
  const plan = await planFactorySync({ rows, manifest: recordOf(readJson(former ?? "")), files });
  await Promise.all([
    ...plan.writes.map((row) => platform.writeTextFile(place(`${row.name}.mdx`), row.content)),
    ...plan.deletes.map((name) => platform.deleteFile(place(`${name}.mdx`))),
  ]);
  const manifest = JSON.stringify(plan.manifest, null, 2);
  // Written after the files, so a failed write leaves the former manifest in place. The next run
  // adopts whatever already has the new text.
  if (manifest !== former) await platform.writeTextFile(place(MANIFEST), manifest);
  if (order === null) {
    const folders = directory === "views" ? FACTORY_FOLDER_ORDER : [];
    await platform.writeTextFile(place(ORDER), JSON.stringify({ folders }));
  }
}
