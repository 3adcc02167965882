import { join } from "node:path";
import { afterEach } from "vitest";
import { out } from "../../scripts/lib/project.mjs";
import { running } from "./application";
import { drawn } from "./undrawn";

/** What fails once in many runs is understood by what its windows showed. */
afterEach(async ({ task }) => {
  if (task.result?.state !== "fail") return;
  const name = task.name.replace(/[^\p{L}\d]+/gu, "-");
  for (const [index, page] of [...running].entries()) {
    const path = join(out, "failed-tests", `${name}-${index + 1}.png`);
    await page.screenshot({ path, style: drawn, timeout: 10_000 }).catch(() => undefined);
  }
});
