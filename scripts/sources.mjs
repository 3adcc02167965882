import { keepCompanies } from "./lib/keep-companies.mjs";

await keepCompanies("scripts/sources", 30, [0, 500]);
