import { cut } from "./pdf-work.mjs";

// Plain JavaScript, so that it also runs where nothing was built.
process.once("message", async (/** @type {Parameters<typeof cut>} */ given) => {
  const parts = await cut(...given);
  process.send?.(parts, () => process.disconnect());
});
