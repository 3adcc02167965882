/** Small rules of how French companies are identified and taxed. */

export const normalizeSiren = (text: string) => text.replace(/\D/g, "");

/** Legal forms as invoices name them, each with its codes in the public register. */
const legalForms = [
  { name: "Entrepreneur individuel", codes: ["1000"] },
  { name: "EURL", codes: ["5498"] },
  { name: "SARL", codes: ["5499"] },
  { name: "SASU", codes: ["5720"] },
  { name: "SAS", codes: ["5710"] },
  { name: "SA", codes: ["5599", "5699"] },
  { name: "SNC", codes: ["5202"] },
  { name: "SCI", codes: ["6540"] },
  { name: "SELARL", codes: ["5485"] },
  { name: "SELAS", codes: ["5785"] },
  { name: "Association", codes: ["9220"] },
];

/** In the order in which they are offered. */
export const LEGAL_FORMS: readonly string[] = legalForms.map(({ name }) => name);

/** Nothing for codes that have no usual name: the user is asked for the form then. */
export const mapFormeJuridique = (code = "") =>
  legalForms.find(({ codes }) => codes.includes(code))?.name;

const codeOfLegalForm = (form: string) => legalForms.find(({ name }) => name === form)?.codes[0];

export function computeTvaIntra(siren: string): string | undefined {
  const number = normalizeSiren(siren);
  if (number.length !== 9) return undefined;
  const key = (12 + 3 * (Number(number) % 97)) % 97;
  return `FR${String(key).padStart(2, "0")}${number}`;
}

/** Sole traders, and partnerships unless they chose otherwise (CGI, article 8): SNC, SCI. */
const taxedAsIncome = new Set(["1000", "5202", "6540"]);

const inferRegimeImposition = (legalCode = "") =>
  taxedAsIncome.has(legalCode) ? ("IR" as const) : ("IS" as const);

/** Divisions of the activity code whose profits are non-commercial. */
const BNC_DIVISIONS = new Set(["69", "70", "71", "72", "73", "74", "75", "86"]);

export const inferCategorieActivite = (activityCode: string | undefined): "BNC" | "BIC" =>
  BNC_DIVISIONS.has((activityCode ?? "").replace(".", "").slice(0, 2)) ? "BNC" : "BIC";

/** How a new company is taxed unless its owner says otherwise. */
export const usualTaxes = (legalCode: string | undefined, activityCode: string | undefined) => ({
  regimeImposition: inferRegimeImposition(legalCode),
  categorieActivite:
    legalCode === codeOfLegalForm("SCI") ? ("SCI" as const) : inferCategorieActivite(activityCode),
  // Most SCI let dwellings, which bear no VAT, as does who has registered for that alone.
  regimeTva:
    legalCode === codeOfLegalForm("SCI") || activityCode === "68.20A"
      ? ("FRANCHISE" as const)
      : ("MENSUEL" as const),
});

/** What another legal form changes of it. All else stays: it may have been chosen. */
export function taxesTurnedBy(former: string, next: string, activityCode: string | undefined) {
  const usual = (form: string) => usualTaxes(codeOfLegalForm(form), activityCode);
  const before = new Map<string, string>(Object.entries(usual(former)));
  const turned = Object.entries(usual(next)).filter(([tax, value]) => before.get(tax) !== value);
  return Object.fromEntries(turned) as Partial<ReturnType<typeof usualTaxes>>;
}
