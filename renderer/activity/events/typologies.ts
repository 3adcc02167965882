import type { ActivityDomain } from "../../../platform/accounting/records/changes";
import type { OutlineIconName } from "../../kit/icons/outline-icons";

interface Typology {
  readonly icon: OutlineIconName;
  /** One of them, and several. */
  readonly subject: readonly [one: string, several: string];
}

/** What an event is about, the weightiest first. */
export const typologies = {
  declarations: { icon: "scroll-text", subject: ["déclaration fiscale", "déclarations fiscales"] },
  fiscal: { icon: "scroll-text", subject: ["donnée fiscale", "données fiscales"] },
  controls: { icon: "shield-check", subject: ["contrôle", "contrôles"] },
  documents: { icon: "file-text", subject: ["pièce traitée", "pièces traitées"] },
  accounting: { icon: "receipt-text", subject: ["écriture comptable", "écritures comptables"] },
  bank: { icon: "landmark", subject: ["transaction bancaire", "transactions bancaires"] },
  reconciliation: { icon: "git-compare-arrows", subject: ["rapprochement", "rapprochements"] },
  questions: {
    icon: "message-circle-question-mark",
    subject: ["question posée", "questions posées"],
  },
  reports: { icon: "file-chart-column", subject: ["rapport", "rapports"] },
  exports: { icon: "download", subject: ["export", "exports"] },
  settings: { icon: "settings-2", subject: ["paramètre", "paramètres"] },
  undo: { icon: "undo-2", subject: ["annulation", "annulations"] },
  commitments: { icon: "handshake", subject: ["engagement", "engagements"] },
  third_parties: { icon: "users", subject: ["tiers", "tiers"] },
  mileage: { icon: "route", subject: ["indemnité kilométrique", "indemnités kilométriques"] },
  qualification: { icon: "sliders-horizontal", subject: ["qualification", "qualifications"] },
} as const satisfies Readonly<Record<string, Typology>>;

export type ActivityTypology = keyof typeof typologies;

const names = Object.keys(typologies);
export const typologyRank = (typology: ActivityTypology) => names.indexOf(typology);

const byDomain: Readonly<Record<ActivityDomain, ActivityTypology>> = {
  banque: "bank",
  rapprochement: "reconciliation",
  documents: "documents",
  tiers: "third_parties",
  comptabilite: "accounting",
  fiscal: "fiscal",
  workflow: "controls",
  engagements: "commitments",
  declarations: "declarations",
};

/** Tools whose area is wider than what they are for. */
const byTool: Readonly<Record<string, ActivityTypology>> = {
  treasury_action: "settings",
  undo_action: "undo",
  ik_action: "mileage",
  qualification_action: "qualification",
};

export const typologyOf = (domain: ActivityDomain, tool: string): ActivityTypology =>
  byTool[tool] ?? byDomain[domain];
