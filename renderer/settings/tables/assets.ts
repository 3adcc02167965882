export const DEPRECIATION_METHODS = [
  { value: "LINEAR", label: "Linéaire" },
  { value: "DECLINING", label: "Dégressif" },
] as const;

/** Useful lives on offer, in months. */
export const DURATIONS = Array.from({ length: 10 }, (_, index) => {
  const years = index + 1;
  const months = String(years * 12);
  return { value: months, label: `${years} ${years > 1 ? "ans" : "an"} (${months} mois)` };
});
