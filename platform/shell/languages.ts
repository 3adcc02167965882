import { runProgram } from "./programs";

/**
 * The user's languages, the preferred one first: pages choose theirs by them. Linux packages often
 * leave the browser with English alone; on other systems it asks the system itself.
 */
export function systemLanguages(env: NodeJS.ProcessEnv = process.env): string[] {
  if (process.platform !== "linux") return [];
  const { LANGUAGE = "", LC_ALL, LC_MESSAGES, LANG = "" } = env;
  const names = [...LANGUAGE.split(":"), LC_ALL || LC_MESSAGES || LANG];
  const languages = names.map((name) => name.replace(/[.@].*/, "").replace("_", "-"));
  return [...new Set(languages)].filter((name) => /^[a-z]{2,3}(-[A-Z]{2})?$/.test(name));
}

/**
 * What the browser's environment needs beside ours. In a language that the system hasn't got, as containers and
 * sessions over ssh often name one, it can't name a file with an accent, and ends itself when one is dropped.
 */
export async function knownLocale(): Promise<NodeJS.ProcessEnv> {
  if (process.platform !== "linux") return {};
  const { output: charset } = await runProgram("locale", ["charmap"]);
  return charset && !charset.startsWith("ANSI") ? {} : { LC_ALL: "C.UTF-8" };
}
