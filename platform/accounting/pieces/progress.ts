/*
 * Derives how far a piece has got and which sections its pages may show. stageOf turns the open
 * questions and the entry counts into a step, testing the earliest sections first, while
 * sectionsOf compares a given stage with the turn of each section. Both ask hasSection whether a
 * nature has a section at all, so a change to that table affects them both. Nothing is stored
 * here: each result follows from the arguments alone.
 */
import { type BlockingSection, questionOf, type SkippedBlocking } from "../records/blockings";
import type { Nature } from "../records/labels";
import type { SectionState } from "../records/pieces";
import { stages } from "../records/stages";
import type { Raised } from "./blocking";
import type { Stage } from "./facts";

/**
 * Annotation must stay first, since the FEC_IMPORT natures drop all the others with slice(1). The
 * type check refuses a wrong name but not a missing one, and the cast in sectionsOf would hide the
 * gap.
 */
export const sectionNames = [
  "annotation",
  "tiers",
  "commitment",
  "qualification",
  "immobilisation",
  "reconciliation",
  "accounting",
] as const satisfies readonly BlockingSection[];

/** Sections that a nature never has; invoices have them all. */
const without: Partial<Record<Nature, readonly BlockingSection[]>> = {
  FACTURE_CLIENT: ["qualification"],
  ACOMPTE_CLIENT: ["qualification"],
  AVOIR_CLIENT: ["qualification"],
  FRAIS: ["commitment"],
  RELEVE_BANCAIRE: ["tiers", "commitment", "qualification", "immobilisation"],
  BULLETIN_PAIE: ["commitment", "qualification", "immobilisation"],
  AVIS_FISCAL: ["commitment", "qualification", "immobilisation"],
  ENGAGEMENT: ["qualification", "reconciliation", "accounting"],
  OD: ["tiers", "commitment", "qualification", "immobilisation", "reconciliation"],
  OPENING_BALANCES: ["tiers", "commitment", "qualification", "immobilisation", "reconciliation"],
  FEC_IMPORT_MANIFEST: sectionNames.slice(1),
  FEC_IMPORT_UPDATE: sectionNames.slice(1),
};

export function hasSection(nature: Nature, section: BlockingSection, entryKind?: string): boolean {
  // Mileage claims are paid back to whoever drove.
  if (entryKind === "ik_bareme" && section === "reconciliation") return true;
  // A nature without an entry in the table gives undefined here, which counts as having the
  // section.
  return !without[nature]?.includes(section);
}

/** Entries of a piece by what was decided on them. */
export interface EntryCounts {
  readonly pending: number;
  readonly approved: number;
  readonly rejected: number;
}

interface Progress {
  readonly nature: Nature;
  readonly entryKind: string | undefined;
  readonly hasData: boolean;
  readonly open: readonly Raised[];
  readonly entries: EntryCounts;
}

type Step = "pending" | "extracted" | "validated" | "qualified" | "reconciled" | "posted" | "done";

/** How far a piece has got: as far as its first open question lets it. */
export function stageOf({ nature, entryKind, hasData, open, entries }: Progress): Step {
  if (!hasData) return "pending";
  const asksIn = (...sections: readonly BlockingSection[]) =>
    open.some(({ section }) => sections.includes(section));
  // The order of these tests matters: a piece with open questions on both tiers and reconciliation
  // must stop at "extracted", not at "qualified".
  if (asksIn("annotation", "tiers", "commitment")) return "extracted";
  if (asksIn("qualification", "immobilisation")) return "validated";
  // Others are booked as unpaid.
  if (open.some(({ code }) => /^(delivery_unbilled|takings_awaited)$/.test(code)))
    return "validated";
  if (asksIn("reconciliation")) return "qualified";
  // A nature without accounting, such as ENGAGEMENT, ends here whatever its entry counts.
  if (!hasSection(nature, "accounting", entryKind)) return "done";
  if (entries.pending > 0) return "posted";
  // Two approved and none rejected give "done"; one rejected beside them, or no entries at all,
  // gives "reconciled".
  return entries.approved > 0 && entries.rejected === 0 ? "done" : "reconciled";
}

const turnOf: Readonly<Record<BlockingSection, Stage>> = {
  annotation: "draft",
  tiers: "extracted",
  commitment: "draft",
  qualification: "validated",
  immobilisation: "draft",
  reconciliation: "qualified",
  accounting: "reconciled",
};

/** State of the seven sections, as the pages of a piece show them. */
export function sectionsOf(
  { nature, entryKind }: Pick<Progress, "nature" | "entryKind">,
  stage: Stage,
  skipped: readonly SkippedBlocking[],
  filled: ReadonlySet<BlockingSection>,
): Record<BlockingSection, SectionState> {
  const stateOf = (section: BlockingSection): SectionState => {
    // A code that questionOf doesn't know matches no section and is left out.
    const codes = skipped.flatMap(({ code }) =>
      questionOf(code)?.section === section ? code : [],
    );
    // A section is reached at its own turn: qualification is already applicable at "validated".
    const reached = stages.indexOf(stage) >= stages.indexOf(turnOf[section]);
    return {
      status: !hasSection(nature, section, entryKind)
        ? "not_applicable"
        : reached
          ? "applicable"
          : "not_yet",
      has_data: filled.has(section),
      skipped: codes.length > 0,
      skipped_codes: codes,
    };
  };
  return Object.fromEntries(sectionNames.map((section) => [section, stateOf(section)])) as Record<
    BlockingSection,
    SectionState
  >;
}
