/** The same in every release channel, which read each other's clusters. */
export const databaseName = "tolvo";

/**
 * Owns the books and nothing more: SQL that came with a backup, or that an agent wrote, must not
 * reach programs and files.
 */
export const owner = "postgres";
export const administrator = "tolvo_admin";

/** Nobody else gets in, whatever roles the SQL of a backup has made; the last one reads for screens. */
const users = [administrator, owner, "tolvo_reader"].join(",");

/**
 * The server and its clients prove to each other that they know the password, and never send it:
 * once a server has ended, any program of the machine may listen in its place.
 */
export const clientRules = ["127.0.0.1/32", "::1/128"]
  .map((address) => `host all ${users} ${address} scram-sha-256\n`)
  .join("");

/**
 * Makes the owner and the database where they are missing, gives the owner a password for this run,
 * and lifts what a foreign backup may have left behind: settings and limits that lock the books.
 */
export function openAccess(password: string): string {
  return String.raw`
SET client_min_messages = warning;
SET log_min_error_statement = panic;
-- The next start does all of this again.
SET synchronous_commit = off;
SELECT 'CREATE ROLE ${owner}'
 WHERE NOT EXISTS (SELECT FROM pg_roles WHERE rolname = '${owner}') \gexec
ALTER ROLE ${owner} LOGIN CREATEROLE PASSWORD '${password}';
GRANT pg_read_all_data, pg_signal_backend TO ${owner} WITH ADMIN OPTION;
SELECT 'CREATE DATABASE ${databaseName} OWNER ${owner}
        TEMPLATE template0 LOCALE_PROVIDER builtin BUILTIN_LOCALE "C.UTF-8" LOCALE "C"'
 WHERE NOT EXISTS (SELECT FROM pg_database WHERE datname = '${databaseName}') \gexec
SELECT concat_ws(' ', 'ALTER',
         'ROLE ' || quote_ident(rolname) || CASE WHEN datname IS NULL THEN '' ELSE ' IN' END,
         'DATABASE ' || quote_ident(datname), 'RESET ALL')
  FROM pg_db_role_setting
  LEFT JOIN pg_roles ON pg_roles.oid = setrole
  LEFT JOIN pg_database ON pg_database.oid = setdatabase \gexec
SELECT format('ALTER ROLE %I CONNECTION LIMIT -1 VALID UNTIL ''infinity''', rolname)
  FROM pg_roles WHERE rolconnlimit <> -1 OR rolvaliduntil < 'infinity' \gexec
ALTER DATABASE ${databaseName} ALLOW_CONNECTIONS true CONNECTION LIMIT -1;
GRANT ALL ON DATABASE ${databaseName} TO ${owner};
`;
}
