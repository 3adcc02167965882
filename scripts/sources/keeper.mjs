import { takeTasks } from "../lib/share-out.mjs";
import { importTypeScript } from "../lib/typescript.mjs";

// Keeps the companies whose numbers it is sent, in a process of its own.
const { keepCompany } = await importTypeScript("scripts/sources/keep-books.ts");
takeTasks((number) => keepCompany(number));
