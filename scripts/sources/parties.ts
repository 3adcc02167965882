/**
 * Holds the names that invoices and transfers can bear; regulars gives the first three firms a
 * manner each.
 */
export const people = [
  "Odile Ferrand",
  "Rachid Mansour",
  "Solène Guyot",
  "Bruno Caillet",
  "Dina Farès",
  "Émile Jaouen",
  "Fanny Ortega",
  "Yann Priol",
  "Corinne Delage",
  "Samir Otmani",
  "Aline Roussel",
  "Victor Lemoine",
] as const;
export const firms = [
  "Cabinet Orsel",
  "Agence Tramontane",
  "Studio Perle",
  "Librairie Sillage",
] as const;
