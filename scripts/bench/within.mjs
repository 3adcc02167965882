/**
 * Prints a figure beside its limit, and judges it as it is printed: three frames are 50.01 ms.
 * @param {string} label @param {number} value @param {number} most
 * @param {{ digits?: number, unit?: string, width?: number }} [form]
 */
export function isWithin(label, value, most, { digits = 2, unit = "", width = 15 } = {}) {
  const told = value.toFixed(digits);
  process.stdout.write(`  ${label.padEnd(width)}${told}${unit} (at most ${most})\n`);
  return Number(told) <= most;
}
