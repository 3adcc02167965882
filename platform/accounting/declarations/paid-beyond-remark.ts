import { isOfService, isOfTreasury, isRemittance, saysCheques } from "../records/bank-texts";
import type { PaidBeyond } from "./paid-beyond";
import { inAll, namesOf, type Remark } from "./remark";
import type { ReturnFacts } from "./return-facts";

/** All but the first begin one. */
const inSentences = ([first, ...others]: readonly string[]) =>
  [first, ...others.map((one) => one.charAt(0).toUpperCase() + one.slice(1))].join(" ");

const namesNobody = [isRemittance, isOfService, isOfTreasury, saysCheques];

/** Cards and cheques that were given to one customer may be another's: his own payment came besides. */
function ofUnnamed(beyond: readonly PaidBeyond[]): readonly string[] {
  const unnamed = beyond.flatMap(({ payments }) =>
    (payments ?? []).filter(({ name }) => namesNobody.some((says) => says(name))),
  );
  return unnamed.length > 0
    ? [
        `la banque ne dit pas qui a payé ${namesOf(unnamed)}. Si c’étaient d’autres clients, corrigez d’abord ce rapprochement.`,
      ]
    : [];
}

const ofBefore = (beyond: readonly PaidBeyond[]) =>
  beyond.some(({ may_be_former }) => may_be_former)
    ? " Si elle règle une vente d’avant la reprise de vos comptes, rapprochez-la plutôt de l’ancien solde, ou par «\u00a0Sans pièce\u00a0» («\u00a0Vente ou achat d’avant\u00a0», «\u00a0Valeurs à l’encaissement\u00a0» pour des cartes)."
    : "";

/** What else a customer's surplus may come of than of his own next invoice. */
export const otherCauses = (beyond: readonly PaidBeyond[]) =>
  `${ofBefore(beyond)}${inSentences(["", ...ofUnnamed(beyond)])}`;

/** The payment of a next invoice came before it, and was told for the last one. */
export function paidBeyondRemark({ paid_beyond }: ReturnFacts): Remark {
  const beyond = paid_beyond.filter(
    ({ is_till, is_awaited, is_given_up }) => !(is_till || is_awaited || is_given_up),
  );
  const meant = beyond.flatMap((one) => one.meant ?? []);
  const causes = [
    ...ofUnnamed(beyond),
    ...(meant.length > 0
      ? [
          `la même somme reste due par d’autres (${namesOf(meant)}). Si elle vient d’eux, rapprochez-la de leur facture.`,
        ]
      : []),
    "s’il s’agit d’une autre vente, sa TVA peut manquer ici.",
  ];
  return (
    beyond.length > 0 &&
    `Des clients ont payé ${inAll(beyond.map(({ amount }) => amount))} de plus que leurs factures (${namesOf(beyond)})\u00a0: ${inSentences(causes)} Établissez sa facture, puis rapprochez-en cette somme avant de déposer.${ofBefore(beyond)} Ce qu’ils ont payé deux fois est à leur rendre, sans TVA. Des intérêts de retard n’en ont pas non plus\u00a0: rapprochez-les par «\u00a0Sans pièce\u00a0», «\u00a0Intérêts\u00a0».`
  );
}

/** Who was given up pays after all: his loss is none any more, nor does its VAT come back. */
export function paidAfterAllRemark({ paid_beyond }: ReturnFacts): Remark {
  const paid = paid_beyond.filter(({ is_given_up, is_till }) => is_given_up && !is_till);
  return (
    paid.length > 0 &&
    `Des clients ont payé ${inAll(paid.map(({ amount }) => amount))} de factures qu’une écriture avait soldées, comme une perte ou un escompte (${namesOf(paid)})\u00a0: contrepassez-la, puis refaites-la pour ce qui reste impayé. La TVA de ce paiement est due.`
  );
}
