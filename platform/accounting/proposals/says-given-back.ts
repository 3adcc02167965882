import { isOfCards, isOfTerminal } from "../records/bank-texts";
import { plainWords } from "../records/names";
import type { Movement } from "./known";

/** "CHEQUE IMPAYE 7781299": the bank names neither who wrote it nor his invoice. */
export const saysBounced = (text: string) => /\b(impayes?|rejet\w*)\b/.test(plainWords(text));

/** "REMB CB CLIENT", "CONTESTATION CARTE", "RETOUR CDE 1190": money that a customer gets back. */
export const saysGivenBack = (text: string) =>
  /\b(avoirs?|remb\w*|contestations?|litiges?|chargebacks?|retours? (cde|commande|client))\b/.test(
    plainWords(text),
  );

/** "REMISE CB" below zero, "REMBOURSEMENT CB 05/07": a customer got his money back at the shop's desk. */
export const isTakenByTerminal = ({ label, amount }: Pick<Movement, "label" | "amount">) =>
  amount < 0 && (isOfTerminal(label) || (saysGivenBack(label) && isOfCards(label)));
