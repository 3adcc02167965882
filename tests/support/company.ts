import { execFile } from "node:child_process";
import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { promisify } from "node:util";
import { fingerprint, root } from "../../scripts/lib/project.mjs";
import { userFolders } from "../../scripts/lib/running.mjs";
import { copyCluster, copyMade } from "./postgres";

const sources = ["main/companies", "platform", "resources/database", "scripts/company"];

const today = () => new Date().toISOString().slice(0, 10);

const data = (home: string) => join(home, "data/tolvo-agent-dev");
const list = (home: string) => join(data(home), "companies.json");

/** Gives a home the database of a company that is yet to be created: its own would take seconds. */
export const copyDatabase = (home: string, siren: string) =>
  copyCluster(join(data(home), "postgres-embedded", siren), "books");

/** Stands for the home in what is copied. */
const nowhere = "/nowhere/at/home";

/**
 * Gives a home the company that `npm run company` makes, which takes as long as many a test. Its books
 * end today: early in a month that leaves little of it.
 */
export async function copyCompany(home: string, pieces: number, until = today()): Promise<void> {
  const state = fingerprint(sources, `${pieces} ${until}`);
  await copyMade(home, state, async (draft) => {
    const env = { ...process.env, ...userFolders(draft) };
    const make = [join(root, "scripts/company.mjs"), "--pieces", String(pieces), "--until", until];
    await promisify(execFile)(process.execPath, make, { env });
    await replace(list(draft), draft, nowhere);
  });
  await replace(list(home), nowhere, home);
}

async function replace(file: string, old: string, fresh: string): Promise<void> {
  await writeFile(file, (await readFile(file, "utf8")).replaceAll(old, fresh));
}
