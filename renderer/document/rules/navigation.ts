/*
 * Turns the sections of a piece and its open questions into groups of rows. buildNavigation makes
 * a row from one section's state and the questions filed under that section, wraps the rows in
 * groups and drops the groups left empty. Tones travel upwards: toneOf grades one question,
 * worstTone picks the gravest of a list, and group applies worstTone again to its rows. The last
 * three are exported because piece-navigation refines the rows and then has to work out the tone
 * and the disabled flag of their group anew.
 */
import type { BlockingSection } from "../../../platform/accounting/records/blockings";
import type { Nature } from "../../../platform/accounting/records/labels";
import type { DocumentSections, SectionState } from "../../../platform/accounting/records/pieces";
import { isStatement } from "../../../platform/accounting/records/pieces";
import type { Tone } from "../../kit/tone";
import type { OpenQuestion } from "./open-questions";

/** One aspect of a piece, as a row that opens. */
export type LeafId =
  | "annotation-document"
  | "annotation-operations"
  | "annotation-banque"
  | "annotation-tiers"
  | "annotation-engagements"
  | "qualification-deductibilite"
  | "qualification-immobilisation"
  | "reconciliation-overview"
  | "comptabilisation-entries"
  | "ecritures-liees-list";

type GroupId =
  "annotation" | "qualification" | "reconciliation" | "comptabilisation" | "ecritures-liees";

/** The worst one comes first. */
const issueTones = ["critical", "warning", "info"] as const satisfies readonly Tone[];

type IssueTone = (typeof issueTones)[number];

/**
 * The two omitted fields come back below as hasData and skippedCodes; status and skipped are
 * spread from the section as they are.
 */
export interface NavigationLeaf extends Omit<SectionState, "has_data" | "skipped_codes"> {
  readonly id: LeafId;
  readonly label: string;
  /**
   * Absent on the row of linked pieces, which has no section behind it.
   */
  readonly section?: BlockingSection;
  readonly hasData: boolean;
  readonly skippedCodes: readonly string[];
  /** Its step has not begun. */
  readonly disabled: boolean;
  /** Worst open question. */
  readonly tone?: IssueTone | undefined;
  /** What the piece's movements and entries tell beyond its sections. */
  readonly state?: "rejected" | "partial" | undefined;
}

export interface NavigationGroup {
  readonly id: GroupId;
  readonly label: string;
  readonly children: readonly NavigationLeaf[];
  readonly disabled: boolean;
  readonly tone?: IssueTone | undefined;
}

/** What hangs on a piece besides its own data. */
interface LinkedFacts {
  readonly hasPieces: boolean;
  readonly hasAttachments: boolean;
}

/**
 * Stands in when the sections are undefined or lack the key. Being applicable, it keeps the row
 * visible and open even without data.
 */
const unknownSection: SectionState = {
  status: "applicable",
  has_data: false,
  skipped: false,
  skipped_codes: [],
};

/** The rows of a piece, group by group; groups without rows are left out. */
export function buildNavigation(
  sections: DocumentSections | undefined,
  blockings: readonly OpenQuestion[],
  nature: Nature | undefined,
  linked: LinkedFacts,
): readonly NavigationGroup[] {
  // Gives a list of one row or none, so that callers can spread it and a dropped row needs no test
  // of its own.
  const leaf = (id: LeafId, label: string, section: BlockingSection): NavigationLeaf[] => {
    const {
      has_data: hasData,
      skipped_codes: skippedCodes,
      ...state
    } = sections?.[section] ?? unknownSection;
    const tone = worstTone(blockings.filter((one) => one.section === section).map(toneOf));
    // A question ends the waiting: a section that is not_yet but has a tone can be opened.
    const waits = state.status === "not_yet" && !tone;
    // With a question the row stays whatever its status. Without one, not_applicable goes, and so
    // does not_yet without data; not_yet with data stays as a disabled row.
    if (!tone && (state.status === "not_applicable" || (waits && !hasData))) return [];
    return [{ id, label, section, ...state, hasData, skippedCodes, disabled: waits, tone }];
  };
  // Names of the bank stay open to correction whatever the movements ask.
  const bank = leaf("annotation-banque", "Banque", "annotation").map((one) => ({
    ...one,
    disabled: false,
    skipped: false,
    skippedCodes: [],
    tone: undefined,
  }));

  return [
    group("annotation", "Annotation", [
      ...(isStatement(nature)
        ? [...leaf("annotation-operations", "Opérations", "annotation"), ...bank]
        : leaf("annotation-document", "Document", "annotation")),
      ...leaf("annotation-tiers", "Tiers", "tiers"),
      ...leaf("annotation-engagements", "Engagement", "commitment"),
    ]),
    group("qualification", "Qualification", [
      ...leaf("qualification-deductibilite", "Déductibilité", "qualification"),
      ...leaf("qualification-immobilisation", "Immobilisation", "immobilisation"),
    ]),
    group(
      "reconciliation",
      "Réconciliation",
      leaf("reconciliation-overview", "Rapprochements", "reconciliation"),
    ),
    group(
      "comptabilisation",
      "Comptabilisation",
      leaf("comptabilisation-entries", "Écritures", "accounting"),
    ),
    linkedGroup(linked),
  ].filter(({ children }) => children.length > 0);
}

function linkedGroup({ hasPieces, hasAttachments }: LinkedFacts): NavigationGroup {
  const leaf: NavigationLeaf = {
    id: "ecritures-liees-list",
    label: hasPieces ? "Pièces liées" : "Sources liées",
    status: "applicable",
    hasData: true,
    skipped: false,
    skippedCodes: [],
    disabled: false,
  };
  const label = hasPieces ? "Écritures liées" : "Pièces rattachées";
  // With neither pieces nor attachments the group gets no rows, and the filter in buildNavigation
  // takes it out.
  return group("ecritures-liees", label, hasPieces || hasAttachments ? [leaf] : []);
}

/** A group is as its rows are; the first one has begun as soon as there is a piece. */
export const group = (
  id: GroupId,
  label: string,
  children: readonly NavigationLeaf[],
): NavigationGroup => ({
  id,
  label,
  children,
  disabled: id !== "annotation" && children.every(({ disabled }) => disabled),
  tone: worstTone(children.map(({ tone }) => tone)),
});

/**
 * The next step is tested first, so even a hard question is only "info" once it is marked as such.
 */
export function toneOf({ kind, isNextStep }: OpenQuestion): IssueTone {
  if (isNextStep) return "info";
  return kind === "hard" ? "critical" : "warning";
}

/**
 * Searches in the order of issueTones, not of the argument: ["info", undefined, "critical"] gives
 * "critical". An empty list, or one of undefined alone, gives undefined.
 */
export const worstTone = (tones: readonly (IssueTone | undefined)[]) =>
  issueTones.find((tone) => tones.includes(tone));
