import {
  accountingCategories,
  soleTradersCategories,
} from "../../../platform/accounting/records/accounting-categories";
import type {
  ReconciliationGroup,
  ReconciliationItem,
  ReconciliationMode,
} from "../../../platform/accounting/records/reconciliation";
import { counted } from "../../foundation/plural";
import type { Tone } from "../../kit/tone";
import { amountCents } from "./amounts";

/** A new category reads "Frais De Port". */
const titleFromCode = (code: string) =>
  code
    .replace(/[_\s-]+/g, " ")
    .trim()
    .replace(/(?<![A-Za-z0-9])[a-z]/g, (letter) => letter.toUpperCase());

const categoryLabels: Readonly<Record<string, string>> = accountingCategories;

/** What a movement was recorded as, when it settles no piece: in the words in which it was chosen. */
export function formatDirectCategoryLabel(
  category: string | null | undefined,
  owner?: ReconciliationGroup["owner_account"],
): string {
  const code = category?.trim();
  if (!code) return "Direct";
  const own = owner === "108" ? soleTradersCategories[code] : undefined;
  return own ?? categoryLabels[code] ?? titleFromCode(code);
}

const roleLabels: Readonly<Record<string, string>> = {
  PAYMENT: "Paiement",
  CREDIT_NOTE: "Avoir",
  ADVANCE: "Acompte",
  FEE: "Frais",
  ROUNDING: "Arrondi",
  FX_DIFF: "Écart change",
  REFUND: "Remboursement",
  DIRECT: "Direct",
};

const roleLabel = ({ role, gives_back }: Pick<ReconciliationItem, "role" | "gives_back">) =>
  roleLabels[gives_back ? "REFUND" : role] ?? role;

/** These items settle a piece; the others say where the rest of the money went. */
const settlingRoles = ["PAYMENT", "CREDIT_NOTE", "ADVANCE", "MAIN", "REFUND"];

/** Groups of these modes are changed from the statement, never from a piece. */
const reservedModes: readonly (ReconciliationMode | undefined)[] = [
  "SETTLEMENT_455",
  "TXN_TO_TXN",
  "ENGAGEMENT",
  "LOST_DOC",
  "WAITING_471",
  "PERSONAL_455",
];

export const isReservedDirectMode = ({ metadata }: Pick<ReconciliationGroup, "metadata">) =>
  reservedModes.includes(metadata.mode);

interface ReconciliationPresentation {
  readonly label: string;
  readonly detail?: string | undefined;
  readonly tone: Tone;
}

const shortId = (id: string) => (id.length > 14 ? `${id.slice(0, 8)}…${id.slice(-4)}` : id);

type Shown = Pick<
  ReconciliationGroup,
  "source_kind" | "metadata" | "paired_bank" | "owner_account"
>;

/** How money was settled that needed no piece. */
function directReconciliationValue(group: Shown): ReconciliationPresentation {
  const { metadata } = group;
  const category = metadata.direct_category;
  const owner = group.owner_account;
  const ownersMoney = owner === "108" ? "Exploitant" : "CCA";
  switch (modeOf(group)) {
    case "TXN_TO_TXN":
      return { label: "Virement", detail: group.paired_bank ?? "autre compte", tone: "info" };
    case "SETTLEMENT_455": {
      const type = metadata.settlement_type ?? category;
      const detail = type ? formatDirectCategoryLabel(type, owner) : `Règlement ${owner}`;
      return { label: ownersMoney, detail, tone: "info" };
    }
    case "CASH_530":
      return { label: "Caisse", detail: "Paiement 530", tone: "warning" };
    case "PAYMENT_455":
      return { label: ownersMoney, detail: `Paiement ${owner}`, tone: "info" };
    case "PAID_BY_INSURER":
      return { label: "Assurance", detail: "Payé par l’assureur", tone: "info" };
    case "LOST_DOC":
      return { label: "Pièce perdue", tone: "critical" };
    case "PERSONAL_455":
      return { label: `Personnel ${owner}`, tone: "info" };
    case "WAITING_471":
      return { label: "Attente 471", tone: "warning" };
    case "ENGAGEMENT": {
      const type = metadata.engagement_type;
      return { label: "Engagement", detail: type && formatDirectCategoryLabel(type), tone: "info" };
    }
    default: {
      const detail = category && formatDirectCategoryLabel(category, owner);
      return { label: "Direct", detail, tone: "neutral" };
    }
  }
}

/** Money outside of the bank tells its mode by where it came from. */
function modeOf({ source_kind, metadata }: Shown): ReconciliationMode | undefined {
  if (metadata.mode === "TXN_TO_TXN" || metadata.mode === "SETTLEMENT_455") return metadata.mode;
  if (source_kind === "CASH") return "CASH_530";
  if (source_kind === "CCA") return "PAYMENT_455";
  if (source_kind === "INSURER") return "PAID_BY_INSURER";
  return metadata.lost_document ? "LOST_DOC" : metadata.mode;
}

export function directReconciliationText(group: Shown): string {
  const { label, detail } = directReconciliationValue(group);
  return detail ? `${label} · ${detail}` : label;
}

/** What a part of a payment was for. Among pieces, one without any tells its category itself. */
export const itemText = (
  item: Pick<ReconciliationItem, "role" | "gives_back" | "metadata">,
  group: Shown,
) =>
  item.role === "DIRECT"
    ? directReconciliationText({ ...group, metadata: { ...item.metadata, ...group.metadata } })
    : roleLabel(item);

export function reconciliationModePresentation(
  group: Shown & Pick<ReconciliationGroup, "items">,
): ReconciliationPresentation {
  const { source_kind, metadata, items } = group;
  if (source_kind !== "BANK" || metadata.is_direct || metadata.mode || metadata.direct_category) {
    return directReconciliationValue(group);
  }
  const others = counted(Math.max(items.length, 1), "contrepartie");
  return { label: `1 mouvement · ${others}`, tone: "neutral" };
}

/** Whether an item settles this piece, and not another of the same group. */
export const settlesPiece = (
  { role, doc_id, is_current_document }: ReconciliationItem,
  docId: string,
) => settlingRoles.includes(role) && (is_current_document || doc_id === docId);

/** What a payment is called at its piece, by how much all payments have settled of it. */
export function settlementStatus(
  { items, metadata }: Pick<ReconciliationGroup, "items" | "metadata">,
  docId: string,
  { reconciled, expected }: { readonly reconciled: number; readonly expected: number },
): { readonly label: string; readonly tone: Tone } {
  if (metadata.mode === "LOST_DOC") return { label: "Pièce perdue", tone: "critical" };
  const tone = reconciled < expected ? "warning" : "success";
  const isRefund = items.some((item) => item.gives_back && settlesPiece(item, docId));
  if (isRefund) return { label: "Remboursement", tone };
  if (tone === "success") return { label: "Rapproché", tone };
  return { label: reconciled > 0 ? "Paiement partiel" : "Remboursé", tone };
}

/** Euros that settle a piece, less those that went back. A credit note counts as it is. */
export function documentReconciledAmount(
  groups: readonly Pick<ReconciliationGroup, "items">[],
  docId: string,
): number {
  const items = groups.flatMap(({ items }) => items).filter((item) => settlesPiece(item, docId));
  const cents = items.map(({ amount, gives_back }) => {
    const settled = Math.abs(amountCents(amount));
    return gives_back ? -settled : settled;
  });
  return cents.reduce((sum, one) => sum + one, 0) / 100;
}

/** What a movement was for, in a few words, and the piece behind them. */
export function counterpartOf(group: ReconciliationGroup): {
  readonly label: string;
  readonly doc_id?: string | undefined;
} {
  const pieces = new Map(
    group.items.flatMap(({ doc_id, doc_label }) => (doc_id ? [[doc_id, doc_label]] : [])),
  );
  const [first] = pieces;
  if (first && pieces.size === 1) return { label: first[1] || shortId(first[0]), doc_id: first[0] };
  if (first) return { label: `${pieces.size} pièces` };
  const parts = group.items.filter(({ role }) => role === "DIRECT");
  const [told = directReconciliationText(group), ...others] = new Set(
    parts.map((part) => itemText(part, group)),
  );
  // "Direct · Assurance, Services bancaires": all parts were recorded in the same way.
  return { label: [told, ...others.map((text) => text.split(" · ").at(-1))].join(", ") };
}
