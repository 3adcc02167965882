import { importTypeScript } from "../lib/typescript.mjs";

/** How the work on a company's books grows with them. */
export async function growth() {
  const { measureGrowth } = await importTypeScript("scripts/bench/measure-growth.ts");
  return measureGrowth();
}
