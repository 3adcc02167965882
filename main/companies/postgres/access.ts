import type { Client } from "pg";

/** The same in every release channel, which read each other's clusters. */
export const databaseName = "tolvo";

/**
 * Owns the books and nothing more: SQL that came with a backup, or that an agent wrote, must not
 * reach programs and files.
 */
export const owner = "postgres";
export const administrator = "tolvo_admin";

/** Reads for screens and for the agent, who make it with their first connection. */
export const reader = "tolvo_reader";

/** How long changes that are under way may keep others waiting. */
export const patience = "60s";

/** Nobody else gets in, whatever roles the SQL of a backup has made. */
const users = [administrator, owner, reader].join(",");

/**
 * The server and its clients prove to each other that they know the password, and never send it:
 * once a server has ended, any program of the machine may listen in its place.
 */
export const clientRules = ["127.0.0.1/32", "::1/128"]
  .map((address) => `host all ${users} ${address} scram-sha-256\n`)
  .join("");

/** The password must reach no log, and the next start does all of this again. */
const settings = "SET log_min_error_statement = panic; SET synchronous_commit = off";

/** Each finds the commands that a start needs: hardly ever one, after the first. */
const repairs = [
  `SELECT 'CREATE ROLE ${owner}' AS command
   WHERE NOT EXISTS (SELECT FROM pg_roles WHERE rolname = '${owner}')`,
  `SELECT 'CREATE DATABASE ${databaseName} OWNER ${owner}
     TEMPLATE template0 LOCALE_PROVIDER builtin BUILTIN_LOCALE "C.UTF-8" LOCALE "C"' AS command
   WHERE NOT EXISTS (SELECT FROM pg_database WHERE datname = '${databaseName}')`,
  `SELECT concat_ws(' ', 'ALTER',
     'ROLE ' || quote_ident(rolname) || CASE WHEN datname IS NULL THEN '' ELSE ' IN' END,
     'DATABASE ' || quote_ident(datname), 'RESET ALL') AS command
   FROM pg_db_role_setting
   LEFT JOIN pg_roles ON pg_roles.oid = setrole
   LEFT JOIN pg_database ON pg_database.oid = setdatabase`,
  `SELECT format('ALTER ROLE %I CONNECTION LIMIT -1 VALID UNTIL ''infinity''', rolname) AS command
   FROM pg_roles WHERE rolconnlimit <> -1 OR rolvaliduntil < 'infinity'`,
];

/**
 * Makes the owner and the database where they are missing, gives the owner a password for this run,
 * and lifts what a foreign backup may have left behind: settings and limits that lock the books.
 */
export async function openAccess(server: Client, password: string): Promise<void> {
  const answers = await server.query<{ command: string }>([settings, ...repairs].join(";"));
  for (const { rows } of [answers].flat()) {
    for (const { command } of rows) await server.query(command);
  }
  await server.query(`
    ALTER ROLE ${owner} LOGIN CREATEROLE PASSWORD '${password}';
    GRANT pg_read_all_data, pg_signal_backend TO ${owner} WITH ADMIN OPTION;
    ALTER DATABASE ${databaseName} ALLOW_CONNECTIONS true CONNECTION LIMIT -1;
    GRANT ALL ON DATABASE ${databaseName} TO ${owner}`);
}
