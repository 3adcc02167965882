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

/** Puts before the words of the system and its programs what a user can do about them. */
export function explainFailure(error: unknown): unknown {
  if (!(error instanceof Error)) return error;
  const told = "code" in error ? `${error.code} ${error.message}` : error.message;
  const [, advice] = explanations.find(([sign]) => sign.test(told)) ?? [];
  return advice ? new Error(`${advice}\n${error.message}`, { cause: error }) : error;
}
