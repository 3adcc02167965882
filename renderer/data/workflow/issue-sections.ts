/*
 * Sorts the examples of many actions into labelled sections for display. Each example's text is
 * split into what is wrong and the item it concerns; the first part names the section, the second
 * becomes the item's text. Items are ordered by date within a section, and sections by the
 * earliest step of work that their issue codes belong to. The input actions are left as they are,
 * since the sorting is done on arrays built here.
 */
import { type BlockingSection, questionOf } from "../../../platform/accounting/records/blockings";
import type {
  IssueCode,
  IssueSubject,
  WorkflowAction,
} from "../../../platform/accounting/records/workflow-actions";
import { getWorkflowActionDisplayTitle } from "./actions";
import {
  collectWorkflowActionIssueExamples,
  type WorkflowIssueExample,
  wholeIdentity,
} from "./issue-examples";

/**
 * Keys are in lower case, with and without accents, because the month found in a text is only
 * lowercased before the lookup.
 */
const FRENCH_MONTH_INDEX: Readonly<Record<string, string>> = {
  janvier: "01",
  fevrier: "02",
  février: "02",
  mars: "03",
  avril: "04",
  mai: "05",
  juin: "06",
  juillet: "07",
  aout: "08",
  août: "08",
  septembre: "09",
  octobre: "10",
  novembre: "11",
  decembre: "12",
  décembre: "12",
};

/** Steps of the work on a piece, in their order. */
const steps: Readonly<Record<BlockingSection, number>> = {
  annotation: 0,
  tiers: 0,
  commitment: 0,
  qualification: 1,
  immobilisation: 1,
  reconciliation: 2,
  accounting: 3,
};
/**
 * Beyond every real step, so issues with no code or an unknown one come after the approval step,
 * which is 4.
 */
const lastPlace = 99;

function placeOfCode(code: IssueCode | undefined): number {
  switch (code) {
    // Whoever approves has seen to all the rest.
    case "accounting_validation_pending":
      return 4;
    case "unreconciled_documents":
    case "unreconciled_inflows":
    case "unreconciled_outflows":
      return steps.reconciliation;
    default: {
      const section = code && questionOf(code)?.section;
      return section ? steps[section] : lastPlace;
    }
  }
}

/** "<label> sur <item>" or "<label> : <item>", cut at the last such word before the item's own name. */
function splitIssueExample(
  text: string,
  name = "",
): { label: string; itemText: string } | undefined {
  // Knowing where the name starts keeps the cut in front of it. In "Pièce manquante sur Bar sur
  // Mer" with the name "Bar sur Mer", the name starts at 20, so the search begins at 15 and finds
  // the first " sur "; without the name, the item would be just "Mer".
  const named = name ? text.lastIndexOf(name) : -1;
  for (const separator of [" sur ", " : "]) {
    // Names hold such words too.
    const place = text.lastIndexOf(separator, named < 0 ? undefined : named - separator.length);
    if (place < 0) continue;
    const label = text.slice(0, place).trim();
    const itemText = text.slice(place + separator.length).trim();
    // A cut that leaves one side empty is no use, so the next separator gets its turn.
    if (label && itemText) return { label, itemText };
  }
  return undefined;
}

const writtenDate = /\b(\d{1,2})\s+([A-Za-zÀ-ÿ]+)\s+(\d{4})\b/;

/** Orders items by the day they tell, the undated ones last. */
function issueDateSortKey(itemText: string, subject?: IssueSubject): string {
  const day = subject?.date?.slice(0, 10);
  // The subject's own date is preferred to one read from the text, and the check of its shape
  // keeps the keys comparable as strings.
  if (day && /^\d{4}-\d{2}-\d{2}$/.test(day)) return day;
  const [, date = "", month = "", year] = writtenDate.exec(itemText) ?? [];
  // Digits of 9 sort after every ordinary date. In the same way a month that isn't known becomes
  // "99": "3 février 2025" gives "2025-02-03", while a misspelt month goes to the end of its year.
  if (!year) return "9999-99-99";
  return `${year}-${FRENCH_MONTH_INDEX[month.toLowerCase()] ?? "99"}-${date.padStart(2, "0")}`;
}

interface WorkflowIssueItem extends WorkflowIssueExample {
  readonly action: WorkflowAction;
  readonly sortKey: string;
}

interface WorkflowIssueSection {
  readonly label: string;
  readonly items: readonly WorkflowIssueItem[];
}

/**
 * When the text can't be split, the whole of it is the item and the action's title names the
 * section.
 */
function sectionItem(action: WorkflowAction, example: WorkflowIssueExample) {
  const { label = getWorkflowActionDisplayTitle(action), itemText: text = example.text } =
    splitIssueExample(example.text, example.subject?.label) ?? {};
  // The text follows the date, to settle the order of items of the same day.
  const sortKey = `${issueDateSortKey(text, example.subject)}::${text}`;
  return { label, item: { ...example, text, action, sortKey } };
}

/**
 * The smallest place counts, so a single early issue pulls its whole section forward.
 */
const placeOf = ({ items }: WorkflowIssueSection) =>
  Math.min(...items.map(({ code }) => placeOfCode(code)));

/** What the actions are about, gathered by what is wrong, in the order of the work. */
export function buildWorkflowActionIssueSections(
  actions: readonly WorkflowAction[],
): WorkflowIssueSection[] {
  const seen = new Set<string>();
  const sections = new Map<string, WorkflowIssueItem[]>();
  for (const action of actions) {
    for (const example of collectWorkflowActionIssueExamples(action)) {
      const { label, item } = sectionItem(action, example);
      // The label belongs in the identity because the item's text no longer holds it. The action
      // doesn't, so an example given by two actions appears once, under the first.
      const identity = wholeIdentity(item, label);
      if (seen.has(identity)) continue;
      seen.add(identity);
      sections.set(label, [...(sections.get(label) ?? []), item]);
    }
  }
  return [...sections]
    .map(([label, items]) => ({
      label,
      items: items.sort((left, right) => left.sortKey.localeCompare(right.sortKey)),
    }))
    .sort((left, right) => placeOf(left) - placeOf(right) || left.label.localeCompare(right.label));
}
