/**
 * Holds a Markdown text of bookkeeping rules and a second version derived from it, to be shown as
 * a file and as a diff.
 */
export const rules = `# Consignes pour la tenue des comptes

## Achats

- Les factures des Moulins de Kerouzic vont au compte 601100, sauf la livraison, qui va au 624100.
- Le beurre, les œufs et les laitages vont au compte 601200.
- Un achat de moins de 500,00 € HT reste une charge, même s’il dure plusieurs années.

## Ventes

- Le pain et la pâtisserie à emporter sont à 5,5 %, ce qui se mange sur place à 10 %.
- Les boissons alcoolisées sont toujours à 20 %.
- Les ventes de la journée se saisissent en une écriture par taux, à partir du ticket Z.

## Fournisseurs à surveiller

- Kerouzic : deux factures en double cet été, comparer le numéro avant d’enregistrer.
- Laiterie du Léguer : avoirs à demander quand une livraison est incomplète.
`;
/**
 * Gives one altered line and one added line. replace with a string changes the first match only
 * and returns the text untouched when nothing matches, so these fragments must follow any
 * rewording of rules.
 */
export const changedRules = rules
  .replace(", sauf la livraison, qui va au 624100", ", livraison comprise")
  .replace("compte 601200.\n", "compte 601200.\n- Les emballages vont au compte 602600.\n");
