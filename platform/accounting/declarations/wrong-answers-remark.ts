/*
 * Turns a wrong answer about what adds up sales into French text for the user: the two sums that
 * differ, what the till or service seems to count, and where to change it. `wrongAnswerRemark`
 * picks the wording from `words` by `fits`, so a new kind of `WrongAnswer` needs its wording here
 * before it compiles.
 */
import { euros, type Remark } from "./remark";
import type { WrongAnswer } from "./wrong-answers";

/** Where such answers are changed: the window leads there. */
export const inSettings =
  "paramètres, «\u00a0Informations\u00a0», «\u00a0Caisse et encaissements\u00a0»";

const quoted = (name = "") => `«\u00a0${name}\u00a0»`;
const twice = "leur TVA serait due deux fois";
const lacks = "leur TVA manquerait ici";

const words: Readonly<Record<WrongAnswer["fits"], (own: string, holder: string) => string>> = {
  "told twice": (own, holder) =>
    `${holder} semble déjà compter les ventes de ${own}\u00a0: ${twice}`,
  "told once": (own, holder) =>
    `${holder} ne semble pas compter les ventes de ${own}\u00a0: ${lacks}`,
  "counts invoices": (own) => `${own} semble compter aussi vos factures\u00a0: ${twice}`,
  "lacks invoices": (own) => `${own} ne semble pas compter toutes vos factures\u00a0: ${lacks}`,
  "counts deposits": (own) =>
    `${own} semble compter aussi les acomptes payés sur place\u00a0: ${twice}`,
  "lacks deposits": (own) => `${own} ne semble pas compter vos acomptes\u00a0: ${lacks}`,
};

export function wrongAnswerRemark(wrong: WrongAnswer | undefined): Remark {
  if (!wrong) return false;
  const { fits, name, holder, sold, paid } = wrong;
  // Sums are rounded to whole euros. Findings about invoices and deposits have no `holder`;
  // `quoted` then yields empty quotation marks, which their wordings ignore.
  return `Ventes comptées sur cette période et le mois d’avant\u00a0: ${euros(Math.round(sold))}, reçu ou encore dû\u00a0: ${euros(Math.round(paid))}. ${words[fits](quoted(name), quoted(holder?.name))}. Si c’est le cas, dites-le (${inSettings}).`;
}
