/*
 * Starts keepCompanies on scripts/sources and names two further folders.
 */
import { keepCompanies } from "./lib/keep-companies.mjs";

const others = { mistakes: "scripts/sources/mistakes", unasked: "scripts/sources/unasked" };
await keepCompanies("scripts/sources", 30, [0, 500], others);
