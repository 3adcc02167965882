/** French names of stored codes, wherever a sentence needs one. */
export const natureLabels = {
  FACTURE_FOURNISSEUR: "Facture fournisseur",
  FACTURE_CLIENT: "Facture client",
  AVOIR_FOURNISSEUR: "Avoir fournisseur",
  AVOIR_CLIENT: "Avoir client",
  ACOMPTE_FOURNISSEUR: "Acompte fournisseur",
  ACOMPTE_CLIENT: "Acompte client",
  RELEVE_BANCAIRE: "Relevé bancaire",
  FRAIS: "Note de frais",
  BULLETIN_PAIE: "Bulletin de paie",
  AVIS_FISCAL: "Avis fiscal",
  ENGAGEMENT: "Engagement",
  OD: "Opération diverse",
  FEC_IMPORT_MANIFEST: "Import FEC",
  FEC_IMPORT_UPDATE: "Mise à jour FEC",
  OPENING_BALANCES: "Balance d’ouverture",
} as const;

export type Nature = keyof typeof natureLabels;

export function natureLabel(nature: unknown): string {
  return natureLabels[nature as Nature] ?? "Pièce";
}
