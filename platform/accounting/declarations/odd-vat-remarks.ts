/*
 * Turns the odd VAT among a return's facts into French remarks, at most one for each sign. The
 * sign of a finding picks a text that tells what was found and how to put it right, and the sum
 * and names of the findings stand between these two. When a party among them also has money paid
 * beyond that is still awaited, other causes are added at the end. No VAT is computed or changed
 * here.
 */
import type { OddVat } from "./odd-vat";
import { otherCauses } from "./paid-beyond-remark";
import { inAll, namesOf, type Remark } from "./remark";
import type { ReturnFacts } from "./return-facts";
import { untoldDepositsMean } from "./untold-deposits";

/**
 * Shared by the ways that deal with money already booked from a statement. It runs inside a longer
 * sentence, so it has no capital and no full stop, and the text after it goes on with a comma. The
 * order told matters: the entry is reversed first, then the movement is matched.
 */
const onStatement = "contrepassez l’écriture sur son relevé si elle est validée";

/** What it is, and where it is put right. */
const words = {
  depositsBought: {
    title: `Acomptes déduits d’achats, ${untoldDepositsMean}`,
    way: "Si elle manque, leur TVA n’est pas déduite\u00a0: ajoutez-la. Un acompte payé sur un devis n’en a pas\u00a0: retirez-le des lignes de la facture, et rapprochez-en aussi ce paiement, qu’une autre de ses factures a pu recevoir.",
  },
  depositsSold: {
    title: `Acomptes déduits de ventes, ${untoldDepositsMean}`,
    way: "Si elle manque, leur TVA manque ici\u00a0: ajoutez-la, ou retirez l’acompte des lignes de la facture. Si une liste de ventes compte déjà cet acompte, ne laissez dans la facture que le reste.",
  },
  depositsAside: {
    title: "Acomptes payés, encore en attente alors que leur facture est là",
    way: "Leur TVA n’est pas déduite\u00a0: rapprochez-les de cette facture avant de déposer.",
  },
  paidAsOther: {
    title: "Reçu sans pièce, alors que des factures attendent leur règlement",
    way: `Si cette somme en paie, même pour un client, leur TVA est due ici\u00a0: ${onStatement}, puis rapprochez-la de ces factures.`,
  },
  paidForInvoice: {
    title: "Reçu sans pièce, alors que son libellé cite une facture",
    way: `Si c’est une vente, sa TVA manque ici\u00a0: ${onStatement}, puis rapprochez-la de cette facture, à ajouter si elle n’est pas dans vos pièces.`,
  },
  goodsPaidAhead: {
    title: "Marchandises payées avant la date de leur facture",
    way: "Leur TVA est due dès ce règlement, et manque ici\u00a0: vérifiez cette date. Si elle est juste, inscrivez la TVA dans les «\u00a0sommes à ajouter\u00a0», puis dans les «\u00a0sommes à imputer\u00a0» de la déclaration de la facture.",
  },
  paidOfBefore: {
    title: "Règlements de ventes ou d’achats d’avant, sans vos anciens comptes",
    way: "La TVA de services est due, ou se déduit, avec leur règlement\u00a0: elle manque ici. Reprenez d’abord vos anciens comptes («\u00a0À faire\u00a0»), ou ajoutez-la à cette déclaration d’après ces factures.",
  },
  paidUnowed: {
    title: "Reçu pour des ventes d’avant, que vos anciens comptes ne montrent pas dues",
    way: `S’ils ne les comptent pas, elles manquent avec leur TVA\u00a0: ${onStatement}, ajoutez leurs factures à la date du premier jour tenu ici, puis rapprochez-les.`,
  },
  creditPaidBack: {
    title: "Crédit de TVA remboursé, qu’aucune déclaration ne demande ici",
    way: "Il reste reporté, et compte donc deux fois\u00a0: indiquez ce remboursement dans la déclaration qui l’a demandé, puis corrigez les suivantes.",
  },
  paidAsVat: {
    title: "Payé comme TVA à un autre que le service des impôts",
    way: `Si c’est celle d’une facture, elle se déduit avec ce règlement\u00a0: ${onStatement}, puis rapprochez-le de la facture.`,
  },
  vatPaidAlone: {
    title: "Factures dont seule la TVA est payée, avec ou sans franchise d’assurance",
    way: "Elle ne se déduit qu’en partie tant que le reste est dû\u00a0: si l’assurance l’a payé au garage, répondez-le sur la pièce.",
  },
  givenBack: {
    title: "Remboursements sur des pièces déjà réglées, sans avoir",
    way: "Leur TVA compte encore en entier\u00a0: si un achat ou une vente est annulé, même en partie, ajoutez son avoir avant de déposer.",
  },
  paidWithAnother: {
    title: "Factures encore dues, alors qu’une autre du même tiers a été payée en trop",
    way: "Si cette somme les règle, leur TVA n’est pas encore comptée\u00a0: ouvrez-les, «\u00a0Rapprocher un règlement\u00a0» la propose.",
  },
  depositsInTill: {
    title: "Acomptes comptés avec leur facture, alors qu’autant reste dû sur la caisse",
    way: "Si elle compte ces ventes en entier, leur TVA est due deux fois : dans les lignes de la clôture, déduisez l’acompte.",
  },
  beyondRates: {
    title: "TVA déduite au-delà des taux de la facture",
    way: "Celle d’un autre pays ne se déduit pas\u00a0: dans les montants de la pièce, déplacez-la de «\u00a0TVA imprimée\u00a0» vers «\u00a0Montant non taxable\u00a0».",
  },
  paidBeforeOlder: {
    title: "Réglé alors que la même somme reste due d’avant la reprise des comptes",
    way: `Si c’est l’ancienne qui a été payée, la TVA de cette facture compte trop tôt\u00a0: ${onStatement}, puis rapprochez-le de l’ancien solde.`,
  },
  paidBeyondOlder: {
    title: "Payé au-delà de ce que des clients devaient d’avant la reprise des comptes",
    way: `Si le reste règle une autre vente, sa TVA peut manquer ici\u00a0: ajoutez sa facture, ${onStatement}, puis rapprochez ce mouvement des deux.`,
  },
} as const satisfies Record<OddVat["sign"], { readonly title: string; readonly way: string }>;

/**
 * Remarks come in the order of the keys of words, whatever the order of the findings, so moving a
 * key moves its remark in the return. The satisfies clause keeps a sign without a title and a way
 * from compiling, and also a key that isn't a sign.
 */
export const oddVatRemarks = ({ odd_vat, paid_beyond }: ReturnFacts): readonly Remark[] =>
  Object.entries(words).map(([sign, { title, way }]) => {
    // Sum and names are both drawn from this array, so they speak of the same findings, in the
    // order these came.
    const own = odd_vat.filter((one) => one.sign === sign);
    // The test on party drops a surplus of nobody known, which could otherwise equal a finding
    // without a party and tie two strangers together.
    const surplus = paid_beyond.filter(
      ({ party, is_awaited }) => is_awaited && party && own.some((one) => one.party === party),
    );
    // Without findings the entry is false and not left out, so the result keeps one place for each
    // key of words. The text of otherCauses follows with no space between, even for an empty
    // surplus, so a space has to come from there.
    return (
      own.length > 0 &&
      `${title}\u00a0: ${sumsOf(own)} (${namesOf(own)}). ${way}${otherCauses(surplus)}`
    );
  });

/**
 * Money in and money out are summed apart, since one total would let them cancel out: 240 and -80
 * read as 240 “reçus” and 80 “payés”, not as 160. A zero amount falls in neither list.
 */
function sumsOf(found: readonly OddVat[]): string {
  const [received, paid] = [1, -1].map((way) =>
    found.flatMap(({ amount }) => (amount * way > 0 ? Math.abs(amount) : [])),
  );
  // With no negative amount the bare total is given, without “reçus”, so it stands right before
  // the names in brackets: 240 and 600 give 840.
  if (!paid?.length) return inAll(received ?? []);
  return `${received?.length ? `${inAll(received)} reçus et ` : ""}${inAll(paid)} payés`;
}
