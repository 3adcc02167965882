import { takeTasks } from "../lib/share-out.mjs";
import { importTypeScript } from "../lib/typescript.mjs";

// Plays the pairs whose names it is sent, in a process of its own.
const { openPlayer, pairs } = await importTypeScript("scripts/neighbours/measure.ts");
const player = await openPlayer();
takeTasks((name) => player.play(pairs.find((/** @type {any} */ pair) => pair.name === name)));
