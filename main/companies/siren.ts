/** Answers the SIREN, which may then stand in a path. */
export function checkSiren(siren: unknown): string {
  if (typeof siren === "string" && /^[0-9]{9}$/.test(siren)) return siren;
  throw new Error("SIREN invalide\u00a0: doit contenir exactement 9 chiffres");
}
