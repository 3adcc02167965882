import { importTypeScript } from "../lib/typescript.mjs";

// Plays the pairs whose numbers it is sent, in a process of its own.
const { openPlayer, pairs } = await importTypeScript("scripts/neighbours/measure.ts");
const player = await openPlayer();
const tell = (/** @type {object} */ told) => process.send?.(told);
process.on("message", async (/** @type {number} */ number) => {
  const { name } = pairs[number];
  try {
    tell({ results: await player.play(pairs[number]) });
  } catch (error) {
    tell({ name, failure: String(error) });
  }
});
tell({});
