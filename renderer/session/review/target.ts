/** What the review area shows. Other screens write it as a text. */
export type ReviewTarget =
  | { readonly kind: "plan" }
  | { readonly kind: "view"; readonly viewId: string; readonly stepId?: string }
  | { readonly kind: "table"; readonly table: string }
  | { readonly kind: "file"; readonly path: string };

/** The sections of the review area in a company's session. */
export type ActivityTab = "actions" | "declarations" | "modifications" | "views";

const VIEW = "__view__::";
const TABLE = ".db";

export const viewTarget = (viewId: string) => VIEW + viewId;

export function parseReviewTarget(text: string): ReviewTarget {
  if (text === "__workflow__") return { kind: "plan" };
  if (text.startsWith(VIEW)) {
    const [viewId = "", ...step] = text.slice(VIEW.length).split("@@");
    const stepId = step.join("@@");
    return { kind: "view", viewId, ...(stepId && { stepId }) };
  }
  if (text.endsWith(TABLE)) return { kind: "table", table: text.slice(0, -TABLE.length) };
  return { kind: "file", path: text };
}

/** The section that shows a target; a changed file has none. */
export function tabOfTarget({ kind }: ReviewTarget): ActivityTab | undefined {
  switch (kind) {
    case "plan":
      return "actions";
    case "view":
      return "views";
    case "table":
      return "modifications";
    default:
      return undefined;
  }
}
