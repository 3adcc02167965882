import {
  appendFile,
  chmod,
  mkdir,
  readdir,
  readFile,
  rename,
  rm,
  utimes,
  writeFile,
} from "node:fs/promises";
import { createServer } from "node:net";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { postgresHome } from "../../../scripts/postgres.mjs";
import { type CompanyHome, makeCompanyHome, query } from "../testing/company-home";
import type { CompanyDatabases } from "./databases";
import { findFreePort } from "./port";

const [first, second] = ["111111111", "222222222"];

let home: CompanyHome;
beforeEach(async () => {
  home = await makeCompanyHome();
  const { registry } = home.open();
  for (const siren of [first, second]) await registry.createCompanyEntry(siren);
});

const prepared = () => Promise.all([first, second].map((siren) => home.addCluster(siren)));
afterEach(() => home.remove());

const serverPid = async (siren: string) => {
  const lock = join(home.folder, "data/postgres-embedded", siren, "postmaster.pid");
  const [pid] = (await readFile(lock, "utf8").catch(() => "")).split("\n");
  return Number(pid);
};

test("one company's database runs at a time and keeps its rows", async () => {
  await home.addCluster(second);
  const { databases, folders } = home.open();
  expect(() => databases.current()).toThrow("PostgreSQL n'est pas démarré");
  vi.stubEnv("LC_ALL", "fr_RE.ISO-8859-15");
  const address = await databases.start(first);
  vi.unstubAllEnvs();
  expect(await query(address, "SELECT lower('ÉTÉ')")).toEqual([{ lower: "été" }]);
  await query(address, "INSERT INTO company (name) VALUES ('Première')");
  const session = await readFile(folders.workSession, "utf8");
  expect(JSON.parse(session)).toMatchObject({ siren: first, db_port: databases.status()?.port });

  expect(await databases.start(first)).toBe(address);
  expect(await readFile(folders.workSession, "utf8")).toBe(session);

  const other = await databases.start(second);
  expect(await serverPid(first)).toBe(0);
  expect(databases.status()?.siren).toBe(second);
  expect(await query(other, "SELECT name FROM company")).toEqual([]);
  expect(() => databases.current(first)).toThrow(
    `PostgreSQL est démarré pour ${second}, pas pour ${first}`,
  );

  const again = await databases.start(first);
  expect(await query(again, "SELECT name FROM company")).toEqual([{ name: "Première" }]);
  expect(await databases.test()).toMatchObject({ success: true, dsn: again });
  await databases.stop();
  expect(databases.status()).toBeNull();
  expect(await serverPid(first)).toBe(0);
});

test("books that are gone from the disk are told, those that a new company lacks are not", async () => {
  const companies = home.open();
  const told = () => home.pushed.filter(({ payload }) => Object(payload).status === "lost");
  await companies.startCompanyPostgres(first);
  await companies.databases.stop();
  await mkdir(join(companies.folders.workdir(first), "views"));
  await companies.startCompanyPostgres(first);
  await companies.databases.stop();
  expect(told()).toEqual([]);

  await rm(companies.folders.cluster(first), { recursive: true });
  await companies.startCompanyPostgres(first);
  expect(told()).toMatchObject([{ payload: { siren: first } }]);
});

test("a company whose folder was moved away is told so, and opens once it is back", async () => {
  const companies = home.open();
  const { registry, databases, folders } = companies;
  const workdir = folders.workdir(first);
  await home.addCluster(first);
  await companies.startCompanyPostgres(first);
  await rename(workdir, `${workdir}-2026`);
  await databases.current().health.probe();
  expect(home.pushed.at(-1)).toMatchObject({ payload: { status: "failed", siren: first } });
  await databases.stop();

  await registry.listCompanies();
  await registry.getCompanyWorkingDir(first);
  const opening = companies.startCompanyPostgres(first);
  await expect(opening).rejects.toThrow(`Dossier de la société introuvable\u00a0: ${workdir}.`);
  await rename(`${workdir}-2026`, workdir);
  await companies.startCompanyPostgres(first);
});

test("a data folder may have any name", async () => {
  const { databases, registry } = home.open('$HOME "été" `x` %a #1 & co');
  await registry.createCompanyEntry(first);
  await databases.start(first);
  expect(await databases.test()).toMatchObject({ success: true });
});

test("starts that overlap leave one server, and one that died is started again", async () => {
  await prepared();
  const { databases } = home.open();
  const [, address] = await Promise.all([databases.start(first), databases.start(second)]);
  expect(await serverPid(first)).toBe(0);
  expect(databases.status()?.siren).toBe(second);

  // A connection in the middle of its work outlives the server.
  const work = query(address, "SELECT count(*) FROM generate_series(1, 6000000)");
  work.catch(() => undefined);
  await expect
    .poll(() => query(address, "SELECT FROM pg_stat_activity WHERE query ~ '^SELECT count'"))
    .toHaveLength(1);
  process.kill(await serverPid(second), "SIGKILL");
  await expect.poll(() => query(address, "SELECT 1").catch(() => "gone")).toBe("gone");
  expect(await query(await databases.start(second), "SELECT 1 AS alive")).toEqual([{ alive: 1 }]);
});

test("a company that is closed just after its server lost a process opens again", async () => {
  await home.addCluster(first);
  const { databases, folders } = home.open();
  const address = await databases.start(first);
  await query(address, "INSERT INTO company (name) VALUES ('Première')");
  const others = "SELECT pid FROM pg_stat_activity WHERE pid <> pg_backend_pid()";
  const [lost] = await query(address, others);
  process.kill(Number(lost?.pid), "SIGKILL");
  const log = join(folders.cluster(first), "start.log");
  await expect.poll(() => readFile(log, "utf8"), { interval: 2 }).toContain("reinitializing");
  await databases.stop();
  const names = query(await home.open().databases.start(first), "SELECT name FROM company");
  expect(await names).toEqual([{ name: "Première" }]);
});

test("pages hear of a database that fails and of one that was closed, and none returns once deleted", async () => {
  await prepared();
  const companies = home.open();
  const { databases, folders } = companies;
  await databases.start(first);
  process.kill(await serverPid(first), "SIGKILL");
  await databases.current().health.probe();
  await databases.start(second);
  await companies.deleteCompany(second);
  expect(home.pushed.map(({ payload }) => payload)).toMatchObject([
    { status: "failed", siren: first, consecutive_failures: 1 },
    { status: "closed", siren: first },
    { status: "closed", siren: second },
  ]);
  // As a window asks that has not heard of it yet.
  await expect(databases.start(second)).rejects.toThrow("Aucune entreprise trouvée");
  expect(await readdir(folders.clusters)).toEqual([first]);
});

test("a company opened while the application ends leaves no server behind", async () => {
  await prepared();
  const { databases } = home.open();
  await databases.start(first);
  const closed = databases.close();
  await expect(databases.start(second)).rejects.toThrow("se ferme");
  await closed;
  expect(await Promise.all([first, second].map(serverPid))).toEqual([0, 0]);
});

test("what a killed application and a power cut left does not stand in the way", async () => {
  await prepared();
  const { databases, folders } = home.open();
  const address = await databases.start(first);
  await query(address, "INSERT INTO company (name) VALUES ('Première')");
  const lockOf = (siren: string) => join(folders.cluster(siren), "postmaster.pid");
  // As when the clock was set right since.
  await utimes(lockOf(first), new Date(0), new Date(0));
  const restarted = home.open().databases;
  await restarted.start(second);
  const names = query(address, "SELECT name FROM company");
  expect(await names.catch(() => [])).toEqual([]);

  // Copied to a new computer the folder is open to all, and the lock of a server that is gone names
  // a number that any program may have now: here, this one.
  await restarted.stop();
  await chmod(folders.cluster(second), 0o755);
  for (const lock of [`${process.pid}\n${folders.cluster(second)}\n`, ""]) {
    await writeFile(lockOf(second), lock);
    const { databases } = home.open();
    expect(await databases.start(second)).toContain("postgresql://");
    await databases.stop();
  }
});

test("a database folder that cannot be opened is told as such, and stays", async () => {
  await prepared();
  const { databases, folders } = home.open();
  await writeFile(join(folders.cluster(first), "PG_VERSION"), "17\n");
  await expect(databases.start(first)).rejects.toThrow("format PostgreSQL 17");
  await rm(join(folders.cluster(second), "global/pg_control"));
  await expect(databases.start(second)).rejects.toThrow("est endommagée");
  await rm(join(folders.cluster(second), "PG_VERSION"));
  await expect(databases.start(second)).rejects.toThrow("est incomplète");
  expect(await readdir(folders.cluster(second))).toContain("base");
});

test("migrations run once, in the order of their names, and a failing one stops the start", async () => {
  await prepared();
  const { databases } = home.open();
  await databases.start(first);
  await databases.stop();
  await home.ship("migrations/0002_b.sql", "INSERT INTO steps VALUES ('b');");
  await home.ship("migrations/0001_a.sql", "CREATE TABLE steps (name text);");
  await home.ship("migrations/notes_3.sql", "not SQL");
  await databases.start(first);
  await databases.stop();
  const address = await databases.start(first);
  expect(await query(address, "SELECT name FROM steps")).toEqual([{ name: "b" }]);
  expect(await query(address, "SELECT version, name FROM schema_migrations")).toEqual([
    { version: 1, name: "0001_a.sql" },
    { version: 2, name: "0002_b.sql" },
  ]);

  await databases.stop();
  await home.ship("migrations/0003_c.sql", "DELETE FROM steps; SELECT nothing;");
  await expect(databases.start(first)).rejects.toThrow('column "nothing" does not exist');
  expect(await serverPid(first)).toBe(0);
  await home.ship("migrations/0003_c.sql", "INSERT INTO steps VALUES ('c');");
  const mended = await databases.start(first);
  expect(await query(mended, "SELECT name FROM steps")).toHaveLength(2);
});

test("a system that doesn't know the server's address is told so, and not that each port is taken", async () => {
  await home.addCluster(first);
  const { databases, folders } = home.open();
  await appendFile(
    join(folders.cluster(first), "postgresql.conf"),
    "listen_addresses = 'no..name'",
  );
  await expect(databases.start(first)).rejects.toThrow('could not translate host name "no..name"');
});

test("a port that another program holds is passed over", async () => {
  await prepared();
  const { databases } = home.open();
  const other = createServer();
  // Other tests look for free ports at the same time.
  const held = await vi.waitFor(async () => {
    const port = await findFreePort({ first: 5433, last: 5452 });
    await new Promise<void>((resolve, reject) => {
      other.once("error", reject).listen(port, "127.0.0.1", resolve);
    });
    return port;
  });
  await databases.start(first);
  expect(databases.status()?.port).not.toBe(held);
  await expect(findFreePort({ first: 1, last: held }, held)).rejects.toThrow(
    `Aucun port PostgreSQL disponible entre 1 et ${held}`,
  );
  other.close();
});

/** The calls of database programs that a newly started application makes. */
async function noteCalls(work: (databases: CompanyDatabases) => Promise<unknown>) {
  const noted = join(home.folder, "programs");
  await mkdir(join(noted, "bin"), { recursive: true });
  for (const name of await readdir(join(postgresHome, "bin"))) {
    const script = `echo ${name} "$*" | tr '\\n' ' ' >> '${noted}/calls'
      echo >> '${noted}/calls'
      exec '${postgresHome}/bin/${name}' "$@"`;
    await writeFile(join(noted, "bin", name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  }
  await writeFile(join(noted, "calls"), "");
  process.env.TOLVO_POSTGRES_HOME = noted;
  try {
    await work(home.open().databases);
  } finally {
    process.env.TOLVO_POSTGRES_HOME = postgresHome;
  }
  return (await readFile(join(noted, "calls"), "utf8")).trim().split("\n");
}

test("the password stands in no command line, error or log, and changes with each start", async () => {
  const cluster = home.open().folders.cluster(first);
  const passwords: string[] = [];
  const texts: string[] = [];
  const calls = await noteCalls(async (databases) => {
    for (const _start of [1, 2]) {
      passwords.push(new URL(await databases.start(first)).password);
      texts.push(String(await databases.current().link.query("SELECT wrong").catch(String)));
      texts.push(await readFile(join(cluster, "start.log"), "utf8"));
      await databases.stop();
    }
  });
  texts.push(...calls, await readFile(join(cluster, "tolvo-password"), "utf8"));
  expect(texts.join()).toContain("initdb");
  expect(new Set(passwords).size).toBe(2);
  for (const password of passwords) {
    expect(password).toHaveLength(36);
    expect(texts.join()).not.toContain(password);
  }
  expect(await readdir(join(cluster, ".."))).toEqual([first]);
});

test("opening a company starts its server and no other program", async () => {
  await prepared();
  const { databases } = home.open();
  await databases.start(first);
  await databases.stop();
  const calls = await noteCalls((databases) => databases.start(first));
  // Where another program was quicker to take the port, the server starts twice.
  expect(new Set(calls.map((call) => call.split(" ")[0]))).toEqual(new Set(["pg_ctl"]));
});
