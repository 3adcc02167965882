/*
 * Finds what an event was done for from the words in its texts. The text is made plain, then the
 * rules are tried in their order until one fits both the typology and the words. Events with the
 * same intent and the same month or day end up in one episode, which takes its title and part of
 * its place from it.
 */
import { plain } from "../events/text";
import type { ActivityTypology } from "../events/typologies";

/** What several changes were done for, together. The lowest rank comes first. */
export interface ActivityIntent {
  readonly key: string;
  readonly label: string;
  /**
   * Added to a hundred for each step of tone, where 90 stands for no intent: a higher one would
   * come after work without any.
   */
  readonly rank: number;
}

interface IntentRule extends ActivityIntent {
  /**
   * Tested on plain text, so it is written in small letters without accents. A g flag would make
   * test() remember its place between events.
   */
  readonly words: RegExp;
  /** Of other events its label wouldn't be true. */
  readonly of: readonly ActivityTypology[];
}

const money: readonly ActivityTypology[] = ["accounting", "bank", "reconciliation"];

/**
 * Two rules share it, so events found by either have one key and stay together.
 */
const matched = {
  key: "bank_reconciliation",
  label: "Rapprochements bancaires effectués",
  rank: 20,
};

/** The first that fits is an event's intent. */
const rules: readonly IntentRule[] = [
  {
    key: "personal_account_settlements",
    label: "Règlements par compte personnel enregistrés",
    rank: 60,
    words: /\b(?:reglement cca|compte courant associe|reglement par compte personnel)\b/,
    of: money,
  },
  {
    key: "google_cloud_reconciliation",
    label: "Facture Google Cloud rapprochée",
    rank: 21,
    words: /google cloud/,
    of: ["reconciliation"],
  },
  {
    key: "vat_reverse_charge",
    label: "Autoliquidation TVA enregistrée",
    rank: 30,
    words: /autoliquidation|anthropic/,
    of: ["documents", "accounting"],
  },
  {
    key: "internal_movements",
    label: "Mouvements internes neutralisés",
    rank: 40,
    words: /neutraliser|mouvement interne|debit mensuel carte|transfert interne/,
    of: money,
  },
  {
    key: "missing_receipts",
    label: "Dépenses sans pièce traitées",
    rank: 50,
    words:
      /piece manquante|piece perdue|justificatif perdu|sans justificatif|sans recuperer de tva|sans deduction fiscale/,
    of: money,
  },
  {
    key: "remuneration",
    label: "Rémunération dirigeant classée hors TVA",
    rank: 80,
    // Wages of others are paid, too.
    words:
      /remuneration.*\b(?:dirigeant|gerant|president)|(?:dirigeant|gerant|president).*remuneration/,
    of: money,
  },
  {
    ...matched,
    words: /rapprochement bancaire|correspondance (?:exacte|confirmee)|lettrage/,
    of: money,
  },
  { ...matched, words: /rapprochement/, of: ["reconciliation"] },
  {
    key: "bank_movements",
    label: "Mouvements bancaires qualifiés",
    rank: 70,
    words: /traitement direct de mouvements bancaires|nature est prouvee par le releve/,
    of: money,
  },
  {
    key: "dossier_fiscal",
    label: "Dossier fiscal complété",
    rank: 10,
    words: /dossier fiscal|preparer la ca3|preparation de la ca3/,
    of: ["controls", "declarations", "fiscal"],
  },
];

export function intentOf(typology: ActivityTypology, text: string): ActivityIntent | undefined {
  const told = plain(text);
  // Order decides here, not rank: a reconciled payment for "rémunération de la gérante" fits
  // remuneration (80) before it reaches the bare "rapprochement" (20).
  return rules.find(({ words, of }) => of.includes(typology) && words.test(told));
}
