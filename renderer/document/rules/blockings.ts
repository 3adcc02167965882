/*
 * Sorts the open questions of a piece to the leaves where they are answered, by section or, for
 * some, by the fields they name.
 */
import type { Blocking, BlockingSection } from "../../../platform/accounting/records/blockings";
import {
  buildIssueOverlaysFromBlockings,
  collectIssueTargets,
} from "../../forms/schema/issue-overlays";
import type { LeafId } from "./navigation";

/**
 * Two leaves mean that the question shows on both.
 */
const leavesOf: Readonly<Record<BlockingSection, readonly LeafId[]>> = {
  annotation: ["annotation-document", "annotation-operations"],
  tiers: ["annotation-tiers"],
  commitment: ["annotation-engagements"],
  qualification: ["qualification-deductibilite"],
  immobilisation: ["qualification-immobilisation"],
  reconciliation: ["reconciliation-overview"],
  accounting: ["comptabilisation-entries"],
};

/** Fields of a piece's data that have a row of their own. */
const leafOfField: Readonly<Record<string, LeafId>> = {
  operations: "annotation-operations",
  iban: "annotation-banque",
  banque: "annotation-banque",
};

/** Where a question is answered: beside its fields, if it names any in the piece's data. */
function leavesOfBlocking(blocking: Blocking): readonly LeafId[] {
  // Without a section, a question shows on no leaf.
  const { section } = blocking;
  if (!section) return [];
  const fields = collectIssueTargets(buildIssueOverlaysFromBlockings([blocking])).flatMap(
    ([field = ""]) => leafOfField[field] ?? leavesOf.annotation,
  );
  // Other sections keep their own leaf even if fields are named. A question on iban and banque
  // gives the same leaf twice, which the Set makes one.
  const isOnData = section === "annotation" || section === "qualification";
  return isOnData && fields.length > 0 ? [...new Set(fields)] : leavesOf[section];
}

/**
 * Counts per leaf can add up to more than the number of questions.
 */
export const blockingsOfLeaf = <Question extends Blocking>(
  blockings: readonly Question[],
  leaf: LeafId,
) => blockings.filter((blocking) => leavesOfBlocking(blocking).includes(leaf));
