/*
 * Checks on Linux which browser is chosen and where its profile goes, using small fake programs in
 * a temporary folder that is the whole PATH. First only the two forms of a snap exist, then an
 * ordinary browser joins them.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { homedir, tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { findBrowser, profileFor } from "./browser-program";

test.runIf(process.platform === "linux")(
  "a confined browser serves only where there is no other, with a profile that it may write",
  () => {
    const folder = mkdtempSync(join(tmpdir(), "tolvo-browsers-"));
    onTestFinished(() => {
      vi.unstubAllEnvs();
      rmSync(folder, { recursive: true });
    });
    const program = (name: string, text = "") => {
      const path = join(folder, name);
      writeFileSync(path, `#!/bin/sh\n${text}`, { mode: 0o755 });
      return path;
    };
    vi.stubEnv("TOLVO_BROWSER", undefined);
    vi.stubEnv("PATH", folder);
    mkdirSync(join(folder, "bin"));
    symlinkSync(program("bin/snap"), join(folder, "chromium"));
    // The script form of a snap: no link leads to it, only its text gives it away.
    program("chromium-browser", 'exec /snap/bin/chromium "$@"');

    const profile = "/home/u/.config/app.tolvo.desktop/browser";
    expect(profileFor(findBrowser(), profile)).toBe(
      join(homedir(), "snap/chromium/common/app.tolvo.desktop"),
    );
    // Stands after both snaps in the search order, and is still preferred to them.
    const other = program("google-chrome");
    expect([findBrowser(), profileFor(other, profile)]).toEqual([other, profile]);
  },
);
