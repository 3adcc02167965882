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

/** How far a piece is, as a table says it. */
export const stageLabels = {
  draft: "Brouillon",
  pending: "À extraire",
  extraction: "Extraction",
  extracted: "À qualifier",
  qualification: "Qualification",
  validated: "À qualifier",
  qualified: "À rapprocher",
  reconciliation: "Rapprochement",
  reconciled: "À comptabiliser",
  accounting: "Comptabilisation",
  posted: "Comptabilisé",
  done: "Validé",
  rejected: "Rejeté",
  /** Put aside: another piece tells the same. */
  counted: "Déjà compté",
  /** The same of an invoice that its customer still owes. */
  unpaid: "À encaisser",
  reversed: "Annulé",
  cancelled: "Annulé",
} as const;

/** What a third party is to the company. */
export const roleLabels = {
  CLIENT: "Client",
  SUPPLIER: "Fournisseur",
  BOTH: "Client & Fournisseur",
} as const;

export const depreciationMethodLabels = { LINEAR: "Linéaire", DECLINING: "Dégressif" } as const;

export const commitmentTypeLabels = {
  LEASE: "Bail",
  LOAN: "Emprunt",
  GUARANTEE: "Garantie",
  OTHER: "Autre",
} as const;

/** How often something is paid. */
export const frequencyLabels = {
  MONTHLY: "Mensuel",
  QUARTERLY: "Trimestriel",
  SEMIANNUAL: "Semestriel",
  ANNUAL: "Annuel",
  ONE_TIME: "Ponctuel",
} as const;
