/*
 * Sorts what the agent did into typologies, each with its icon and its words. `typologyOf` picks
 * one from the tool, else from the domain, else falls back to "business". The order of the keys in
 * `typologies` is data too: `typologyRank` reads it as weight, and `nameOf` compares those ranks
 * to decide whether the label names the record.
 */
import type { ActivityDomain } from "../../../platform/accounting/records/changes";
import type { OutlineIconName } from "../../kit/icons/outline-icons";
import { plain } from "./text";

export interface Typology {
  /**
   * A name of the icon set, so a misspelt icon fails the type check.
   */
  readonly icon: OutlineIconName;
  /** What one of them is. */
  readonly subject: string;
  /** Several, where not every word takes an s. */
  readonly subjects?: string;
  /** Names a line of several; what shares it stands in one line. */
  readonly together: string;
}

/**
 * Typologies that share one of these three texts can stand in one line together, so a change of
 * wording here reaches all that use it: `books` serves accounting, bank and reconciliation alike.
 */
const returns = "Déclaration fiscale mise à jour";
const files = "Fichiers enregistrés";
const books = "Comptabilité mise à jour";

/** What an event is about, the weightiest first. */
export const typologies = {
  declarations: { icon: "scroll-text", subject: "déclaration fiscale", together: returns },
  fiscal: {
    icon: "scroll-text",
    subject: "donnée fiscale",
    together: "Données fiscales mises à jour",
  },
  controls: {
    icon: "shield-check",
    subject: "contrôle workflow",
    subjects: "contrôles workflow",
    together: "Workflow mis à jour",
  },
  documents: { icon: "file-text", subject: "pièce traitée", together: "Pièces traitées" },
  accounting: { icon: "receipt-text", subject: "écriture comptable", together: books },
  bank: { icon: "landmark", subject: "transaction bancaire", together: books },
  reconciliation: { icon: "git-compare-arrows", subject: "rapprochement", together: books },
  questions: {
    icon: "message-circle-question-mark",
    subject: "question posée",
    together: "Questions posées",
  },
  reports: { icon: "file-chart-column", subject: "rapport", together: files },
  exports: { icon: "download", subject: "export", together: files },
  settings: { icon: "settings-2", subject: "paramètre", together: "Paramètres mis à jour" },
  undo: { icon: "undo-2", subject: "annulation", together: "Actions annulées" },
  commitments: { icon: "handshake", subject: "engagement", together: "Engagements mis à jour" },
  third_parties: { icon: "users", subject: "tiers", together: "Tiers mis à jour" },
  mileage: {
    icon: "route",
    subject: "indemnité kilométrique",
    together: "Indemnités kilométriques mises à jour",
  },
  qualification: {
    icon: "sliders-horizontal",
    subject: "qualification",
    together: "Qualifications mises à jour",
  },
  business: {
    icon: "clipboard-list",
    subject: "action métier",
    subjects: "actions métier",
    together: "Activité métier",
  },
} as const satisfies Readonly<Record<string, Typology>>;

/**
 * Follows the keys of the table, so a new typology needs no second list; `satisfies` checks each
 * entry without widening these keys to `string`.
 */
export type ActivityTypology = keyof typeof typologies;

/**
 * Keys that aren't whole numbers keep the order they are written in, which the ranks rest on.
 */
const names = Object.keys(typologies);
/**
 * A lower rank weighs more: "declarations" is 0, "documents" 3, "settings" 10. Moving a key across
 * "settings" changes how `nameOf` reads its items.
 */
export const typologyRank = (typology: ActivityTypology) => names.indexOf(typology);

/** With the areas that older records name. */
const domains: Readonly<Record<ActivityDomain | "ingestion" | "controle", ActivityTypology>> = {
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

/**
 * A `Map` takes any string that a record names as its domain, and gives undefined for an unknown
 * one.
 */
const byDomain = new Map<string, ActivityTypology>(Object.entries(domains));

/** Tools whose area is wider than what they are for. */
const byTool = new Map<string, ActivityTypology>(
  Object.entries({
    treasury_action: "settings",
    undo_action: "undo",
    ik_action: "mileage",
    qualification_action: "qualification",
    commitment_action: "commitments",
    report_generate: "reports",
    report_export_pdf: "reports",
  }),
);

/**
 * The tool goes first, as its domain may be too wide: "treasury_action" with "banque" is
 * "settings", not "bank". Tools have to match exactly, while domains are compared in plain form.
 */
export const typologyOf = (domain: string, tool: string): ActivityTypology =>
  byTool.get(tool) ?? byDomain.get(plain(domain)) ?? "business";
