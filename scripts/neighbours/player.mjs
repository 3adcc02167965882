import { takeTasks } from "../lib/share-out.mjs";
import { importTypeScript } from "../lib/typescript.mjs";

// Plays the pairs and groups whose names it is sent, in a process of its own.
const { openPlayer } = await importTypeScript("scripts/neighbours/index.ts");
takeTasks((await openPlayer()).play);
