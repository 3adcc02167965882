import { expect, test } from "vitest";
import { accountingCategories } from "../../../platform/accounting/records/accounting-categories";
import { meantBy } from "../../kit/select/options";
import { expenseWords } from "./expense-words";

test.each([
  ["hébergement", "Hébergement"],
  ["restaurant", "Restaurant (dirigeant seul)"],
  ["internet", "Télécommunications"],
  ["taxi", "Déplacements"],
  ["location", "Location de matériel"],
  ["licence", "Redevances"],
  ["hébergement site", "Abonnement logiciel (SaaS)"],
  ["repas", "Réceptions"],
  ["resto", "Restaurant (dirigeant seul)"],
  ["garage", "Entretien et réparations"],
  ["pneu", "Entretien et réparations"],
  ["peinture", "Entretien et réparations"],
  ["billet", "Déplacements"],
  ["logo", "Publicité"],
  ["banque", "Services bancaires"],
  ["mutuelle", "Cotisations sociales"],
  ["papier", "Petit matériel"],
  ["chaise", "Petit matériel"],
  ["site web", "Services informatiques"],
  ["cloud", "Abonnement logiciel (SaaS)"],
])("whoever types %s means the category %s", (typed, name) => {
  const categories = Object.entries(accountingCategories);
  const texts = ([code, label]: (typeof categories)[number]) => [
    label,
    code,
    ...(expenseWords[code]?.split(", ") ?? []),
  ];
  expect(categories.find(meantBy(typed, texts, categories) ?? Boolean)?.[1]).toBe(name);
});
