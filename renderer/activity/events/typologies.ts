import type { ActivityDomain } from "../../../platform/accounting/records/changes";
import type { OutlineIconName } from "../../kit/icons/outline-icons";
import { plain } from "./text";

export interface Typology {
  readonly icon: OutlineIconName;
  /** What one of them is. */
  readonly subject: string;
  /** Several, where not every word takes an s. */
  readonly subjects?: string;
}

/** What an event is about, the weightiest first. */
export const typologies = {
  declarations: { icon: "scroll-text", subject: "déclaration fiscale" },
  fiscal: { icon: "scroll-text", subject: "donnée fiscale" },
  controls: { icon: "shield-check", subject: "contrôle workflow", subjects: "contrôles workflow" },
  documents: { icon: "file-text", subject: "pièce traitée" },
  accounting: { icon: "receipt-text", subject: "écriture comptable" },
  bank: { icon: "landmark", subject: "transaction bancaire" },
  reconciliation: { icon: "git-compare-arrows", subject: "rapprochement" },
  questions: { icon: "message-circle-question-mark", subject: "question posée" },
  reports: { icon: "file-chart-column", subject: "rapport" },
  exports: { icon: "download", subject: "export" },
  settings: { icon: "settings-2", subject: "paramètre" },
  undo: { icon: "undo-2", subject: "annulation" },
  commitments: { icon: "handshake", subject: "engagement" },
  third_parties: { icon: "users", subject: "tiers" },
  mileage: { icon: "route", subject: "indemnité kilométrique" },
  qualification: { icon: "sliders-horizontal", subject: "qualification" },
  business: { icon: "clipboard-list", subject: "action métier", subjects: "actions métier" },
} as const satisfies Readonly<Record<string, Typology>>;

export type ActivityTypology = keyof typeof typologies;

const names = Object.keys(typologies);
export const typologyRank = (typology: ActivityTypology) => names.indexOf(typology);

/** With the areas that older records name. */
const byDomain: Readonly<Record<ActivityDomain | "ingestion" | "controle", ActivityTypology>> = {
  banque: "bank",
  rapprochement: "reconciliation",
  documents: "documents",
  tiers: "third_parties",
  comptabilite: "accounting",
  fiscal: "fiscal",
  workflow: "controls",
  engagements: "commitments",
  declarations: "declarations",
  ingestion: "documents",
  controle: "controls",
};

/** Tools whose area is wider than what they are for. */
const byTool: Readonly<Record<string, ActivityTypology>> = {
  treasury_action: "settings",
  undo_action: "undo",
  ik_action: "mileage",
  qualification_action: "qualification",
  commitment_action: "commitments",
  report_generate: "reports",
  report_export_pdf: "reports",
};

export const typologyOf = (domain: string, tool: string): ActivityTypology =>
  byTool[tool] ??
  (byDomain as Readonly<Record<string, ActivityTypology>>)[plain(domain)] ??
  "business";
