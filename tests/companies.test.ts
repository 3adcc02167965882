/*
 * Takes one company through the page's own API: creation, database start, backup and restore, and
 * the watched folder of pieces. The steps run inside the page and come back as one object, which
 * is checked from Node together with the backup on disk and the application's output.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { startApplication } from "./support/application";

test("a page creates a company, opens its books, saves and restores them", async () => {
  const application = await startApplication();
  try {
    const { page, home } = application;
    const backup = join(home, "sauvegarde.zip");
    const answers = await page.evaluate(async (backup) => {
      const { api } = window;
      const siren = "123456789";
      // Listens before the file is written, so that the event can't be missed, and is awaited
      // last.
      const piece = new Promise((resolve) =>
        api.onTolvoPiecesDetected(({ files: [file] }) => file && resolve(file.filename)),
      );
      const { workdir } = await api.createCompany(siren, "Atelier");
      // The second creation has to reject: if it succeeded, its result would be no string and fail
      // the match below.
      const refused = await api.createCompany(siren, null).catch((error) => error.message);
      const address = await api.startPostgresServer(siren);
      await api.exportBackup(siren, backup);
      const restored = await api.importBackup(backup);
      await api.setPiecesFolder(siren, workdir);
      await api.startPiecesWatcher(siren);
      await api.writeTextFile(`${workdir}/pieces/a.csv`, "a;b");
      const { version } = await api.testPostgresConnection();
      const wsl = await api.wslServers.getState();
      return { address, refused, restored, version, wsl: wsl.runtime, piece: await piece };
    }, backup);
    expect(answers).toMatchObject({
      address: expect.stringMatching(/^postgresql:\/\/postgres:[^@]+@localhost:54\d\d\/tolvo$/),
      refused: expect.stringContaining("Une entreprise existe deja pour le SIREN 123456789"),
      restored: "123456789",
      version: expect.stringContaining("PostgreSQL 18.3"),
      wsl: { available: false },
      piece: "a.csv",
    });
    expect(existsSync(backup)).toBe(true);
    // The address carries the database password, which must not appear in what the application
    // prints.
    expect(application.output()).not.toContain(new URL(answers.address).password);
  } finally {
    expect(await application.stop()).toBe(0);
  }
});
