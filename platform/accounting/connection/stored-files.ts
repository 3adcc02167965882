import { existsSync, readdirSync } from "node:fs";
import { rename, rm, stat } from "node:fs/promises";
import { basename, join } from "node:path";
import { makeNames } from "../../files";
import type { Company } from "../core/company";
import type { Reader } from "../core/database";
import { addressIn, digest, placeOf, wayOut } from "../core/files";
import { groupBy } from "../records/group";

interface StoredFile {
  readonly storage_url: string;
  readonly sha256: string | null;
  readonly size: number | null;
}

interface Stray {
  readonly path: string;
  /** Where the books look for it; a second name of a file that lies there is no use. */
  readonly home: string | undefined;
}

/** Brings the folder in line with the books after a crash, a power cut or a hand that tidied up. */
export async function repairFiles({ folder, database }: Company): Promise<void> {
  const look = () => database.read((tx) => findStrays(tx, folder));
  if ((await look()).length === 0) return;
  // A file that is just being filed looks the same: it's certain only while nobody changes anything.
  await database.alone(async () => {
    for (const { path, home } of await look()) {
      const place = join(folder, path);
      const target = home && placeOf(folder, home);
      await (target ? makeNames(target, () => rename(place, target)) : rm(place));
    }
  });
}

async function findStrays(tx: Reader, folder: string): Promise<Stray[]> {
  // A company that opens waits for this, and one long text is read far sooner than its lines in rows.
  const stored = tx.first<{ paths: string | null }>(
    `SELECT string_agg(storage_url, E'\\n') AS paths FROM source_file
     WHERE storage_url NOT LIKE 'internal://%'`,
  );
  const files = ["pieces", "exports", ".trash"].flatMap((name) => listFiles(folder, name));
  const paths = (await stored)?.paths?.split("\n") ?? [];
  const missing = new Set(paths.map((path) => addressIn(folder, path)));
  const unknown = files.filter((path) => !missing.delete(path));
  const found = await Promise.all(
    unknown.map(async (path) => ({ path, ...(await stat(join(folder, path))) })),
  );
  const doubtful = found.filter(({ nlink }) => missing.size > 0 || nlink > 1);
  if (doubtful.length === 0) return [];

  const known = await tx.all<StoredFile>(
    `SELECT storage_url, sha256, size FROM source_file
     WHERE (size = ANY ($1) OR size IS NULL) AND storage_url !~ $2`,
    [doubtful.map(({ size }) => size), wayOut],
  );
  const bySize = groupBy(known, ({ size }) => size);
  const strays: Stray[] = [];
  for (const file of doubtful) {
    const place = join(folder, file.path);
    const alike = [...(bySize.get(file.size) ?? []), ...(bySize.get(null) ?? [])];
    const lost = alike.filter(({ storage_url }) => missing.has(addressIn(folder, storage_url)));
    const sha256 = lost.some((one) => one.sha256) ? await digest(place) : undefined;
    const owner = lost.find((one) =>
      one.sha256 ? one.sha256 === sha256 : basename(one.storage_url) === basename(place),
    );
    if (owner) {
      missing.delete(addressIn(folder, owner.storage_url));
      strays.push({ path: file.path, home: owner.storage_url });
    } else if (file.nlink > 1 && (await isAmong(alike, file, folder))) {
      strays.push({ path: file.path, home: undefined });
    }
  }
  return strays;
}

/** A change that was cut off leaves the file with two names, of which the books know one. */
async function isAmong(
  alike: readonly StoredFile[],
  { ino, dev }: { ino: number; dev: number },
  folder: string,
): Promise<boolean> {
  for (const { storage_url } of alike) {
    const known = await stat(placeOf(folder, storage_url)).catch(() => undefined);
    if (known?.ino === ino && known.dev === dev) return true;
  }
  return false;
}

function listFiles(folder: string, path: string, files: string[] = []): string[] {
  if (!existsSync(join(folder, path))) return files;
  for (const entry of readdirSync(join(folder, path), { withFileTypes: true })) {
    const name = `${path}/${entry.name}`;
    if (entry.isDirectory()) listFiles(folder, name, files);
    else if (entry.isFile()) files.push(name);
  }
  return files;
}
