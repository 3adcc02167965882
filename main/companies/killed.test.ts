/*
 * Kills a real application process at random moments and checks that its data can still be opened.
 * The busy application is bundled once into a program; each round starts it for a new company,
 * waits for a step it prints, and kills it. The same home is then opened again, so damage to
 * companies of earlier rounds would show too.
 */
import { spawn } from "node:child_process";
import { readdir } from "node:fs/promises";
import { join } from "node:path";
import { rolldown } from "rolldown";
import { afterAll, beforeAll, expect, test } from "vitest";
import { postgresHome } from "../../scripts/postgres.mjs";
import { type CompanyHome, makeCompanyHome, query } from "./testing/company-home";

let home: CompanyHome;
let program: string;
beforeAll(async () => {
  home = await makeCompanyHome();
  program = join(home.folder, "busy/index.mjs");
  const input = join(import.meta.dirname, "testing/busy-application.ts");
  const bundle = await rolldown({ input, platform: "node", external: ["@parcel/watcher"] });
  await bundle.write({ dir: join(home.folder, "busy"), entryFileNames: "index.mjs" });
  await bundle.close();
});
afterAll(() => home.remove());

/** Ends the application at work at some moment after it told of a step; answers all it told. */
async function killAfter(step: string, siren: string, withPrograms: boolean): Promise<string[]> {
  // Being detached makes the child lead its own process group, which the negative pid below relies
  // on to reach its programs as well.
  const child = spawn(process.execPath, [program, home.folder, siren], {
    detached: true,
    env: { ...process.env, TOLVO_POSTGRES_HOME: postgresHome },
    stdio: ["ignore", "pipe", "inherit"],
  });
  let told = "";
  const reached = new Promise<void>((resolve) => {
    child.stdout.setEncoding("utf8").on("data", (text: string) => {
      told += text;
      // Output comes in chunks that may split a line, so the whole text is searched for the step
      // at the end of a line.
      if (told.includes(` ${step}\n`)) resolve();
    });
  });
  const ended = new Promise((resolve) => child.once("close", resolve));
  await reached;
  await new Promise((resolve) => setTimeout(resolve, Math.random() * 500));
  const { pid = 0 } = child;
  process.kill(withPrograms ? -pid : pid, "SIGKILL");
  await ended;
  // The last piece is either empty or a line cut off by the kill.
  return told.split("\n").slice(0, -1);
}

test("an application killed at any moment loses no company and no committed row", async () => {
  // While the cluster is made, while a backup is written, and while one is restored.
  const steps = ["created", "19", "saved", "saved"];
  const sirens = steps.map((_, index) => String(100_000_000 + index));
  for (const [round, siren] of sirens.entries()) {
    if (steps[round] !== "created") await home.addCluster(siren);
    // Odd rounds kill the child's programs too; even rounds leave them running.
    const told = await killAfter(steps[round] ?? "", siren, round % 2 === 1);
    const companies = home.open();
    const listed = await companies.registry.listCompanies();
    expect(listed.map((company) => company.siren)).toEqual(sirens.slice(0, round + 1));

    const address = await companies.startCompanyPostgres(siren);
    const rows = await query(address, "SELECT id FROM source_file");
    const committed = told.filter((line) => /\d$/.test(line));
    // More rows than told are fine: a commit may have succeeded just before its line could be
    // printed.
    expect(rows.map(({ id }) => `${siren} ${id}`)).toEqual(expect.arrayContaining(committed));
    expect(await readdir(companies.folders.workingFolders)).toEqual(sirens.slice(0, round + 1));
    await companies.databases.stop();
  }
});
