/** Whether a row holds the query, which is trimmed and in lower case, in one of its raw values. */
export function matchesSearch(
  row: Readonly<Record<string, unknown>> | readonly unknown[],
  query: string,
): boolean {
  return Object.values(row).some(
    (value) => value !== undefined && value !== null && String(value).toLowerCase().includes(query),
  );
}
