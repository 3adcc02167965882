import { execFile } from "node:child_process";
import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { promisify } from "node:util";
import { addDays, startOfMonth, todayIso } from "../../platform/accounting/records/days";
import { fingerprint, root } from "../../scripts/lib/project.mjs";
import { userFolders } from "../../scripts/lib/running.mjs";
import { copyCluster, copyMade } from "./postgres";

const sources = ["main/companies", "platform", "resources/database", "scripts/company"];

const pieces = 16;

const data = (home: string) => join(home, "data/tolvo-agent-dev");
const list = (home: string) => join(data(home), "companies.json");

/** Gives a home the database of a company that is yet to be created: its own would take seconds. */
export const copyDatabase = (home: string, siren: string) =>
  copyCluster(join(data(home), "postgres-embedded", siren), "books");

/** Stands for the home in what is copied. */
const nowhere = "/nowhere/at/home";

/**
 * Gives a home the company that `npm run company` makes, which takes as long as many a test: all share one. Its
 * books end with a whole month, whatever day it is, since what is proposed for a payment depends on all pieces.
 */
export async function copyCompany(home: string): Promise<void> {
  const until = addDays(startOfMonth(todayIso()), -1);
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
