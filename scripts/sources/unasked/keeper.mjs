import { takeTasks } from "../../lib/share-out.mjs";
import { importTypeScript } from "../../lib/typescript.mjs";

// Keeps each company for an owner who leaves questions for the end, in a process of its own.
const { findUnasked } = await importTypeScript("scripts/sources/unasked/busy-owner.ts");
takeTasks((number) => findUnasked(number));
