/*
 * Installs a generated company for the next start of the application, with its size, number, seed
 * and last day taken from the command line. Packages and Postgres are made ready before the
 * installer is imported.
 */
import { parseArgs } from "node:util";
import { ensurePackages } from "./lib/packages.mjs";
import { fail } from "./lib/project.mjs";
import { importTypeScript } from "./lib/typescript.mjs";
import { ensurePostgres } from "./postgres.mjs";

await ensurePackages();
await ensurePostgres();

const { values } = parseArgs({
  options: {
    pieces: { type: "string", default: "300" },
    company: { type: "string", default: "1" },
    seed: { type: "string", default: "1" },
    until: { type: "string" },
  },
});

const { installCompany } = await importTypeScript("scripts/company/install.ts");
try {
  const { name, folder } = await installCompany(Number(values.company), {
    pieces: Number(values.pieces),
    seed: Number(values.seed),
    ...(values.until && { today: values.until }),
    // The carriage return makes each report overwrite the last one.
    report: (/** @type {number} */ done, /** @type {number} */ months) =>
      process.stdout.write(`\r${done} mois sur ${months}`),
  });
  process.stdout.write(
    `\n${name} est prête\u00a0: le prochain «\u00a0npm start\u00a0» la propose (${folder}).\n`,
  );
} catch (error) {
  fail(error instanceof Error ? error.message : String(error));
}
