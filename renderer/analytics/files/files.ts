/*
 * Lists the .mdx files of one directory, and renames, moves, deletes and restores them. The disk
 * holds the truth: a change reads the file again instead of trusting the listed entry. Each write
 * or deletion runs through attempt, which reports a failure and gives false, or announces the
 * change to the window. The one state kept between calls is the queue behind saveOrder. The
 * functions at the end derive a status and a shown title from an entry alone.
 */
import type { ViewHeader } from "../../../platform/accounting/records/view-header";
import { tellFailure } from "../../forms/failure";
import { tellDone } from "../../forms/tell-done";
import { errorText, readJson, recordOf } from "../../foundation/values";
import { announce } from "../../foundation/window-events";
import { loadFactoryRows } from "../factory/factory";
import type { AnalyticsDirectory, FactoryRow, FilePlatform } from "../factory/records";
import { readFrontmatter, setFrontmatterField } from "./frontmatter";
import type { AnalyticsOrder } from "./order";

/** A view or report of a company, as lists show it. */
export interface AnalyticsEntry {
  /** Below the working folder, beginning with the directory. */
  readonly path: string;
  readonly name: string;
  readonly title: string;
  readonly description?: string;
  readonly mdxType?: ViewHeader["type"];
  /** Of a report: what it tells of. */
  readonly period?: string;
  /** Empty for none. */
  readonly folder: string;
  readonly icon?: string;
  readonly content: string;
  readonly factory?: FactoryRow;
}

/** The files of one directory of a company: every change tells the screens that show them. */
export class AnalyticsFiles {
  /**
   * The tail of the queue of order changes. A refused write ends as false in attempt and not as a
   * rejection, so later changes still run.
   */
  private orderSaved = Promise.resolve();

  constructor(
    private readonly platform: FilePlatform,
    private readonly workdir: string,
    readonly directory: AnalyticsDirectory,
  ) {}

  async scan(): Promise<{ entries: AnalyticsEntry[]; folders: string[] }> {
    const folders: string[] = [];
    const entries = await this.scanFolder("", folders);
    for (const { folder } of entries) {
      // A header may name a folder that doesn't exist on disk; such names follow those found by
      // the walk.
      if (folder && !folders.includes(folder)) folders.push(folder);
    }
    return { entries, folders };
  }

  async order(): Promise<AnalyticsOrder> {
    const text = await this.platform.readTextFile(this.orderFile).catch(() => null);
    const order = readJson(text ?? "");
    // An order file that is a bare list is taken for the order of the files. A missing or
    // unreadable one gives no order.
    return Array.isArray(order) ? { files: order.map(String) } : recordOf(order);
  }

  /** One after the other: each change is laid over those before. */
  saveOrder(change: AnalyticsOrder): Promise<void> {
    this.orderSaved = this.orderSaved.then(async () => {
      // Read inside the queued step, not when saveOrder is called, so it includes what the step
      // before wrote. Spreading it first keeps fields that the change doesn't name.
      const order = { ...(await this.order()), ...change };
      await this.attempt(`${this.directory}/.order.json`, "reordered", () =>
        this.platform.writeTextFile(this.orderFile, JSON.stringify(order)),
      );
    });
    return this.orderSaved;
  }

  rename(entry: AnalyticsEntry, title: string) {
    if (!title.trim() || title === entry.title) return Promise.resolve(false);
    // JSON quoting keeps a title with quotes or colons one valid YAML value: Balance "âgée" is
    // written as "Balance \"âgée\"".
    return this.rewrite(entry, "title", JSON.stringify(title), "restored");
  }

  changeIcon(entry: AnalyticsEntry, icon: string) {
    return this.rewrite(entry, "icon", icon, "restored");
  }

  /**
   * Changes only the folder in the header. The file stays where it is on disk, so its path and its
   * place in the order file remain valid.
   */
  move(entry: AnalyticsEntry, folder: string) {
    if (entry.folder === folder) return Promise.resolve(false);
    return this.rewrite(entry, "folder", JSON.stringify(folder), "reordered");
  }

  async createFolder(name: string): Promise<void> {
    if (!name.trim()) return;
    const { folders = [] } = await this.order();
    // No directory is made: a folder without files exists only as a name in the order file.
    if (!folders.includes(name)) await this.saveOrder({ folders: [...folders, name] });
  }

  /** An empty new name takes the folder away: its files then stand in none. */
  async renameFolder(name: string, next: string, entries: readonly AnalyticsEntry[]) {
    for (const entry of entries) if (entry.folder === name) await this.move(entry, next);
    const { folders } = await this.order();
    // With ["Vide", "Pilotage"], renaming "Vide" to "Suivi" gives ["Suivi", "Pilotage"]; an empty
    // new name is filtered out and leaves ["Pilotage"].
    const renamed = folders?.map((folder) => (folder === name ? next : folder)).filter(Boolean);
    if (renamed) await this.saveOrder({ folders: renamed });
  }

  /** At once, with a way back: nobody else has what the agent or the user wrote. */
  async remove({ path, title }: AnalyticsEntry): Promise<boolean> {
    // Read before the deletion and from disk, since the entry's content may be older. Without a
    // readable text, no way back is offered.
    const own = await this.read(path);
    const isDone = await this.attempt(path, "deleted", () =>
      this.platform.deleteFile(`${this.workdir}/${path}`),
    );
    const takeBack = () => void this.write(path, own ?? "");
    if (isDone) tellDone("Supprimé", title, own === null ? undefined : takeBack);
    return isDone;
  }

  /** Writes what shipped as a new file, or over the user's own one, with a way back to that. */
  async restore(
    { name, title, content }: FactoryRow,
    path = `${this.directory}/${name}.mdx`,
  ): Promise<boolean> {
    const own = await this.read(path);
    const isDone = await this.write(path, content);
    // Only a text that was replaced needs a way back; filling an empty place shows no toast.
    if (isDone && own !== null) tellDone("Restauré", title, () => void this.write(path, own));
    return isDone;
  }

  private get orderFile() {
    return `${this.workdir}/${this.directory}/.order.json`;
  }

  private async scanFolder(folder: string, folders: string[]): Promise<AnalyticsEntry[]> {
    // The empty top folder drops out: "views" at the top, "views/Pilotage" below.
    const place = [this.directory, folder].filter(Boolean).join("/");
    const listed = await this.platform.listDir(`${this.workdir}/${place}`).catch(() => []);
    const found = await Promise.all(
      listed.map(({ name, is_dir }) => {
        if (is_dir) return this.scanFolder([folder, name].filter(Boolean).join("/"), folders);
        return name.endsWith(".mdx") ? this.readEntry(`${place}/${name}`, name, folder) : [];
      }),
    );
    const entries = found.flat();
    // Runs after the folders below were walked, so "A/B" is pushed before "A". Folders that give
    // no entries are left out.
    if (folder && entries.length > 0) folders.push(folder);
    return entries;
  }

  /**
   * Gives a list of one or none, so that the caller can flatten it. The folder comes from the
   * header, else from the shipped row, else from the disk; an empty one in the header still counts
   * as an answer.
   */
  private async readEntry(path: string, file: string, folder: string): Promise<AnalyticsEntry[]> {
    const name = file.slice(0, -".mdx".length);
    const content = (await this.read(path)) ?? "";
    const factory = (await loadFactoryRows(this.directory)).find((row) => row.name === name);
    // A header that can't be parsed doesn't hide the file: it is listed under its file name.
    const header = content ? await readFrontmatter(content).catch(() => undefined) : undefined;
    // A report whose text the agent still has to write isn't there yet.
    const isUnfinished = header?.type === "report" && /\{\/\*\s*placeholder:/.test(content);
    if (this.directory === "reports" && isUnfinished) return [];
    return [
      {
        path,
        name,
        title: header?.title || name,
        ...(header && { mdxType: header.type }),
        ...(header?.description && { description: header.description }),
        ...(header?.period && { period: header.period }),
        folder: header?.folder ?? factory?.folder ?? folder,
        ...(header?.icon && { icon: header.icon }),
        content,
        ...(factory && { factory }),
      },
    ];
  }

  /** The agent or an editor may have changed the file since it was listed. */
  private async rewrite(
    { path }: AnalyticsEntry,
    field: string,
    value: string,
    action: "restored" | "reordered",
  ): Promise<boolean> {
    const content = await this.read(path);
    // A file that is missing, unreadable or empty is not created anew by a change to its header.
    if (!content) return false;
    return this.write(path, setFrontmatterField(content, field, value), action);
  }

  private read(path: string): Promise<string | null> {
    return this.platform.readTextFile(`${this.workdir}/${path}`).catch(() => null);
  }

  private write(path: string, text: string, action: "restored" | "reordered" = "restored") {
    return this.attempt(path, action, () =>
      this.platform.writeTextFile(`${this.workdir}/${path}`, text),
    );
  }

  private async attempt(
    path: string,
    action: "deleted" | "restored" | "reordered",
    work: () => Promise<void>,
  ): Promise<boolean> {
    try {
      await work();
    } catch (error) {
      const title = action === "deleted" ? "Suppression impossible" : "Enregistrement impossible";
      tellFailure(errorText(error), title);
      return false;
    }
    // Reached only after the work succeeded, so listeners that read the file again find the new
    // state.
    announce("tolvo-views-changed", { path: `${this.workdir}/${path}`, action });
    return true;
  }
}

export function entryStatus({ factory, content }: Pick<AnalyticsEntry, "factory" | "content">) {
  if (!factory) return "custom";
  // An unreadable file is listed with empty content, so a shipped one then counts as deleted. One
  // that never shipped is "custom" whatever it holds.
  if (!content) return "deleted";
  return content === factory.content ? "default" : "modified";
}

type Titled = Pick<AnalyticsEntry, "title" | "mdxType" | "period">;

/** Reports of one template differ by their period, which stands where lists don't cut it. */
export function analyticsDisplayTitle({ title, mdxType, period }: Titled): string {
  if (mdxType === "report" && period && !title.includes(period)) return `${period} · ${title}`;
  // The mark is recognised in any case and before trailing blanks, so "Bilan (Template) " doesn't
  // get a second one.
  return mdxType === "template" && !/\(template\)\s*$/i.test(title) ? `${title} (template)` : title;
}
