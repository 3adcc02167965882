import type { WorkflowInventory } from "../../../platform/accounting/records/workflow";
import type { OutlineIconName } from "../../kit/icons/outline-icons";
import { summarizeFiscalFormCodes } from "../../state/suggestions/fiscal-forms";

/** What a tab shows of itself: the picture of a kind of screen, or that of a file. */
export type TabFace = { readonly label: string } & (
  | { readonly icon: OutlineIconName }
  | { readonly file: string }
);

/** Views that screens open by name. Each is a file of the company, which may be called otherwise. */
const views: Readonly<
  Record<string, readonly [label: string, icon: OutlineIconName, file?: string]>
> = {
  "plan-comptable": ["Plan comptable", "list-tree"],
  balance: ["Balance générale", "scale"],
  "brouillard-comptable": ["Brouillard comptable", "file-check"],
  "grand-livre": ["Grand livre", "book-open"],
  grand_livre: ["Grand livre", "book-open", "grand-livre"],
  journal: ["Journal", "notebook-pen"],
  rapprochement: ["Transactions", "arrow-left-right", "transactions"],
  documents: ["Documents", "file-text"],
  tiers: ["Tiers", "users"],
  engagements: ["Engagements", "handshake"],
  immobilisations: ["Immobilisations", "building"],
  "fec-residuel": ["Reprise FEC", "file-text"],
  declarations: ["Déclarations", "file-check"],
  factures: ["Factures clients", "receipt"],
  ik: ["Indemnités kilométriques", "car"],
};

export function viewNamed(name: string) {
  const view = Object.hasOwn(views, name) ? views[name] : undefined;
  if (!view) return undefined;
  const [label, icon, file = name] = view;
  return { label, icon, path: `views/${file}.mdx` };
}

const months = [
  ...["janv.", "fév.", "mars", "avr.", "mai", "juin"],
  ...["juil.", "août", "sept.", "oct.", "nov.", "déc."],
];

/** "TVA, Liasse déc.": what is filed for the period, and the month in which it ends. */
export function declarationLabel(inventory: WorkflowInventory | null): string | undefined {
  if (!inventory) return undefined;
  const { declarations, obligations, start_date, end_date } = inventory;
  const filed = declarations.length > 0 ? declarations : obligations;
  const forms = summarizeFiscalFormCodes(filed.map(({ form_code }) => form_code)).join(", ");
  const month = start_date && end_date ? months[Number(end_date.slice(5, 7)) - 1] : undefined;
  return forms && month ? `${forms} ${month}` : forms || undefined;
}
