import type { WorkflowInventory } from "../../../platform/accounting/records/workflow";
import {
  analyticsFromTab,
  declarationArtifactFromTab,
  declarationFromTab,
  docFromTab,
  tableFromTab,
  viewFromTab,
} from "../../data/tabs";
import { type OutlineIconName, resolveIcon } from "../../kit/icons/outline-icons";
import { summarizeFiscalFormCodes } from "../../state/suggestions/fiscal-forms";
import { getFilename } from "../../sync/requests/path-names";

/** What a tab shows of itself: the picture of a kind of screen, or that of a file. */
type TabFace = { readonly label: string } & (
  | { readonly icon: OutlineIconName }
  | { readonly file: string }
);

const views: Readonly<Record<string, readonly [label: string, icon: OutlineIconName]>> = {
  "plan-comptable": ["Plan comptable", "list-tree"],
  balance: ["Balance générale", "scale"],
  "brouillard-comptable": ["Brouillard comptable", "file-check"],
  "grand-livre": ["Grand livre", "book-open"],
  grand_livre: ["Grand livre", "book-open"],
  journal: ["Journal", "notebook-pen"],
  rapprochement: ["Transactions", "arrow-left-right"],
  documents: ["Documents", "file-text"],
  tiers: ["Tiers", "users"],
  engagements: ["Engagements", "handshake"],
  immobilisations: ["Immobilisations", "building"],
  "fec-residuel": ["Reprise FEC", "file-text"],
  declarations: ["Déclarations", "file-check"],
  factures: ["Factures clients", "receipt"],
};
const faceOfView = (name: string) => (Object.hasOwn(views, name) ? views[name] : undefined);
export const viewLabel = (name: string) => faceOfView(name)?.[0] ?? name;

const months = [
  ...["janv.", "fév.", "mars", "avr.", "mai", "juin"],
  ...["juil.", "août", "sept.", "oct.", "nov.", "déc."],
];

/** "TVA, Liasse déc.": what is filed for the period, and the month in which it ends. */
function declarationLabel(inventory: WorkflowInventory | null): string | undefined {
  if (!inventory) return undefined;
  const { declarations, obligations, start_date, end_date } = inventory;
  const filed = declarations.length > 0 ? declarations : obligations;
  const forms = summarizeFiscalFormCodes(filed.map(({ form_code }) => form_code)).join(", ");
  const month = start_date && end_date ? months[Number(end_date.slice(5, 7)) - 1] : undefined;
  return forms && month ? `${forms} ${month}` : forms || undefined;
}

interface Readers {
  /** The path of a file's tab. */
  readonly pathOf: (tab: string) => string | undefined;
  readonly inventoryOf: (periodId: string) => WorkflowInventory | null;
}

const hasExtension = (name: string) => /\.[a-z0-9]+$/i.test(name);

/** Nothing for the tabs that the panel draws itself. */
export function faceOfTab(tab: string, { pathOf, inventoryOf }: Readers): TabFace | undefined {
  const declaration = declarationFromTab(tab);
  if (declaration) {
    const label = declarationLabel(inventoryOf(declaration.periodId)) ?? declaration.label;
    return { label, icon: "notebook-pen" };
  }
  const artifact = declarationArtifactFromTab(tab);
  if (artifact) return { label: artifact.label, file: "declaration.pdf" };
  const piece = docFromTab(tab);
  if (piece) {
    return { label: piece.label, file: hasExtension(piece.label) ? piece.label : piece.url };
  }
  const view = viewFromTab(tab);
  if (view) return { label: viewLabel(view.name), icon: faceOfView(view.name)?.[1] ?? "list" };
  const analytics = analyticsFromTab(tab);
  if (analytics) {
    return { label: analytics.label, icon: resolveIcon(analytics.icon ?? "") ?? "chart-column" };
  }
  const table = tableFromTab(tab);
  const file = table ? `${table}.db` : pathOf(tab);
  return file ? { label: getFilename(file), file } : undefined;
}
