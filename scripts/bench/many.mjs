import { importTypeScript } from "../lib/typescript.mjs";

/** How the work grows with the pieces that one answer, or one opening, concerns. */
export async function many() {
  const { measureMany } = await importTypeScript("scripts/bench/measure-many.ts");
  return measureMany();
}
