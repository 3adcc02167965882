import { takeTasks } from "../../lib/share-out.mjs";
import { importTypeScript } from "../../lib/typescript.mjs";

// Keeps each company once for each answer that its owner may get wrong, in a process of its own.
const { keepMistakes } = await importTypeScript("scripts/sources/mistakes/keep-mistakes.ts");
takeTasks((number) => keepMistakes(number));
