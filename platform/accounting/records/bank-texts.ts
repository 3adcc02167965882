import { plainWords } from "./names";

/** What banks write of any cheque, transfer or direct debit, and of a wallet that pays many. */
const wordsOfAny = new Set(
  `cheque cheques chq chqs emis emise compense banque bordereau guichet remise remises rem versement encaissement
  paiement paiements vir virement virements sepa recu inst instantane votre faveur web prlv prelevement prelevements
  europeen tip cb carte cartes achat facture releve paypal europe sarl sca cie et en de du le la au no num ref`.split(
    /\s+/,
  ),
);

/**
 * Whether the next such text is about the same, as with fees and rents: "CHEQUE 7781299", "PRLV SEPA" and
 * "PRLV PAYPAL" leave open whom they paid.
 */
export const tellsOfNext = (label: string) =>
  (plainWords(label).match(/[\p{L}\p{N}]+/gu) ?? []).some(
    (word) => word.length > 1 && !/\d/.test(word) && !wordsOfAny.has(word),
  );

/** A deposit of some, or one that was written. */
export const saysCheques = (label: string) => /\b(cheques?|chqs?)\b/.test(plainWords(label));
