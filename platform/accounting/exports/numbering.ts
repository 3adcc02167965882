/** Numbers of a series that nobody has; long runs in short: "3, 7 à 9". */
export function missingNumbers(used: readonly string[]): string {
  const found = [...new Set(used.filter((text) => /^\d{1,15}$/.test(text)).map(Number))].sort(
    (one, other) => one - other,
  );
  const gaps: string[] = [];
  for (const [index, number] of found.entries()) {
    const before = index === 0 ? 0 : (found[index - 1] ?? 0);
    if (number === before + 2) gaps.push(`${before + 1}`);
    else if (number > before + 2) gaps.push(`${before + 1} à ${number - 1}`);
  }
  return gaps.join(", ");
}
