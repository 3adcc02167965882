/** Why a figure isn't the one that an owner may have in mind: in the same words wherever it stands. */

/** Inside a source that reads `@AWAITING`. */
export const NOT_COUNTED =
  '<Alert level="info" title="Écritures à valider, pas encore comptées ici" value="en_attente" when="gt:0" />';

/** Inside a source that reads `@UNOPENED`. */
export const NOT_OPENED =
  '<Alert level="info" title="Exercices à clôturer, dont les soldes s’ajouteront ici" value="avant" when="gt:0" />';

export const WHAT_BLOCKS =
  "Une pièce bloque tant qu’une réponse, son paiement ou votre validation lui manque.";
