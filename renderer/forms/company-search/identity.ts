/** Small rules of how French companies are identified and taxed. */

export const normalizeSiren = (text: string) => text.replace(/\D/g, "");
export const isValidSiren = (text: string) => normalizeSiren(text).length === 9;

/** Legal forms by the code of the public register; the identity form offers them in this order. */
export const JUR_FORME_MAP: Readonly<Record<string, string>> = {
  "1000": "Entrepreneur individuel",
  "5499": "SARL (sans autre indication)",
  "5599": "SA à conseil d'administration (s.a.i.)",
  "5710": "SAS - Société par actions simplifiée",
  "5720": "SA à directoire",
  "9220": "Association déclarée",
};

export const mapFormeJuridique = (code: string | undefined) =>
  code ? (JUR_FORME_MAP[code] ?? code) : undefined;

export function computeTvaIntra(siren: string): string | undefined {
  const number = normalizeSiren(siren);
  if (number.length !== 9) return undefined;
  const key = (12 + 3 * (Number(number) % 97)) % 97;
  return `FR${String(key).padStart(2, "0")}${number}`;
}

export const inferRegimeImposition = (legalCode: string | undefined) =>
  legalCode === "1000" ? ("IR" as const) : ("IS" as const);

/** Divisions of the activity code whose profits are non-commercial. */
const BNC_DIVISIONS = new Set(["69", "70", "71", "72", "73", "74", "75", "86"]);

export const inferCategorieActivite = (activityCode: string | undefined) =>
  BNC_DIVISIONS.has((activityCode ?? "").replace(".", "").slice(0, 2)) ? "BNC" : "BIC";
