/**
 * Why a file can't be read and what to do about it, in the same words wherever it was given. Plain
 * JavaScript, for processes that run where nothing was built.
 */
export const unreadable = {
  empty: "Ce fichier est vide. Enregistrez-le ou téléchargez-le de nouveau.",
  closed: "Ce fichier est protégé par un mot de passe. Enregistrez-en une copie sans lui.",
  damaged: "Ce fichier est endommagé. Essayez avec une autre copie.",
  tooLarge: "Ce fichier est trop grand pour être lu. Partagez-le en plusieurs fichiers.",
  format:
    "Ce format de fichier ne peut pas être lu. Il faut un PDF, une image, un classeur XLSX ou un texte.",
};

/**
 * What a reader of files throws, in words for people.
 * @param {unknown} error
 */
export function asUnreadable(error) {
  const isTold = error instanceof Error && Object.values(unreadable).includes(error.message);
  return isTold ? error : new Error(unreadable.damaged, { cause: error });
}
