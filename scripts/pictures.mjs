/*
 * Readies the project, then loads the TypeScript module and has its pictures written to
 * scripts/pictures.
 */
import { join } from "node:path";
import { root } from "./lib/project.mjs";
import { ensureReady } from "./lib/setup.mjs";
import { importTypeScript } from "./lib/typescript.mjs";

await ensureReady();
const { takePictures } = await importTypeScript("scripts/pictures/take.ts");
await takePictures(join(root, "scripts/pictures"));
