import { fileAdvice } from "../platform/files";
import { unreadable } from "../platform/unreadable.mjs";

const open =
  "La base de données de cette société est encore ouverte. Attendez une minute, puis recommencez.";

const explanations: readonly (readonly [RegExp, string])[] = [
  [
    /ENOSPC|EDQUOT|No space left on device|Disk quota exceeded|could not extend file/,
    fileAdvice.ENOSPC,
  ],
  [
    /EFBIG|File too large/,
    "Ce disque n’accepte pas de fichier aussi grand. Choisissez un autre emplacement.",
  ],
  [/EROFS/, fileAdvice.EROFS],
  [/EACCES|EBUSY|EPERM/, fileAdvice.EACCES],
  [
    /due to lock timeout/,
    "L’agent travaille encore sur les pièces. Attendez qu’il ait fini, puis recommencez.",
  ],
  [/"postmaster\.pid" already exists|pre-existing shared memory/, open],
  [
    /could not translate host name "localhost"/,
    "Ce système ne connaît pas le nom «\u00a0localhost\u00a0»\u00a0: ajoutez la ligne «\u00a0127.0.0.1 localhost\u00a0» à son fichier «\u00a0hosts\u00a0», puis recommencez.",
  ],
  // As a dump that somebody tidied away before it was packed. Of programs the system says "spawn … ENOENT".
  [/ENOENT: no such file/, "Un fichier a disparu entre-temps. Recommencez."],
  [/Z_DATA_ERROR|Z_BUF_ERROR|bytes in the stream/, unreadable.damaged],
];

/** What a user can do about a failure of the system or its programs. */
export function adviceOn(error: Error): string | undefined {
  const told = "code" in error ? `${error.code} ${error.message}` : error.message;
  return explanations.find(([sign]) => sign.test(told))?.[1];
}

/** Puts it before their own words, which are of no help where the file itself is damaged. */
export function explainFailure(error: unknown): unknown {
  const advice = error instanceof Error && adviceOn(error);
  if (!advice) return error;
  const words = advice === unreadable.damaged ? "" : `\n${error.message}`;
  return new Error(`${advice}${words}`, { cause: error });
}
