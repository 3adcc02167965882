import { monthTitles } from "../../../platform/accounting/records/months";
import { plainText, wordsText } from "../../kit/plain-text";

const CATEGORY_LABELS: Readonly<Record<string, string>> = {
  FACTURE_FOURNISSEUR: "Factures fournisseur",
  AVOIR_FOURNISSEUR: "Avoirs fournisseur",
  ACOMPTE_FOURNISSEUR: "Acomptes fournisseur",
  FACTURE_CLIENT: "Factures client",
  AVOIR_CLIENT: "Avoirs client",
  ACOMPTE_CLIENT: "Acomptes client",
  RELEVE_BANCAIRE: "Relevés bancaires",
  REMISE_CHEQUE: "Remises de chèques",
  FRAIS: "Notes de frais",
  BULLETIN_PAIE: "Bulletins de paie",
  AVIS_FISCAL: "Avis fiscaux",
  ENGAGEMENT: "Engagements",
  OD: "Opérations diverses",
  OPENING_BALANCES: "Balances d'ouverture",
  FEC_IMPORT_MANIFEST: "Imports FEC",
  FEC_IMPORT_UPDATE: "Mises à jour FEC",
};

/** How people call a folder of pieces. */
export const categoryName = (category: string) => CATEGORY_LABELS[category] ?? category;
export const monthName = (month: string) => monthTitles[Number(month) - 1] ?? month;

/** What else than its file tells a piece. */
interface KnownPiece {
  readonly third_party?: string | null;
  readonly label?: string | null;
  readonly number?: string | null;
  readonly amount?: number | null;
  readonly day?: string | null;
}

const letters = (text: string) => plainText(text).replace(/[^a-z\d]/g, "");

/** A piece's name without its ending, and whom it is from or for where the name doesn't say so. */
export function pieceTitle(filename: string, thirdParty: string | null | undefined) {
  const name = filename.replace(/\.[a-z\d]{2,4}$/i, "");
  const isNamed = !thirdParty || letters(name).includes(letters(thirdParty));
  return { name, ...(!isNamed && { thirdParty }) };
}

/** All that a piece is found by; the path is the one by which it is filed. */
export function pieceSearchText(filename: string, path: string, piece: KnownPiece): string {
  const [, year = "", month = "", category = ""] = path.split("/");
  const { third_party, label, number, amount, day } = piece;
  // "31/03/2026", as lists show it.
  const date = (day?.slice(0, 10) || `${year}-${month}`).split("-").reverse().join("/");
  const told = [third_party, label, number, amount === null ? "" : amount?.toFixed(2)];
  return wordsText(
    [filename, path, year, monthName(month), date, categoryName(category), ...told].join(" "),
  );
}
