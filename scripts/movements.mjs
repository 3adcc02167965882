/*
 * Runs `keepCompanies` on scripts/movements and waits until it has finished.
 */
import { keepCompanies } from "./lib/keep-companies.mjs";

await keepCompanies("scripts/movements", 8);
