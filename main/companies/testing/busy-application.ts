import { join } from "node:path";
import pg from "pg";
import { openServices } from "./company-home";

/**
 * The company services at work without a pause, until somebody ends them. Each line of the output
 * tells what is done and must last.
 */
const [, , folder = "", siren = ""] = process.argv;
const tell = (done: string) => process.stdout.write(`${siren} ${done}\n`);

const companies = openServices(folder);
const backup = join(folder, "backup.zip");
await companies.registry.createCompanyEntry(siren);
tell("created");
const address = await companies.startCompanyPostgres(siren);
for (let first = 0; ; first += 20) {
  const client = new pg.Client(address);
  await client.connect();
  for (let row = first; row < first + 20; row += 1) {
    await client.query("INSERT INTO source_file (id) VALUES ($1)", [row]);
    tell(String(row));
  }
  await client.end();
  await companies.backups.writeCompanyBackup(siren, backup);
  tell("saved");
  await companies.backups.restoreCompanyBackup(backup, false);
  tell("restored");
}
