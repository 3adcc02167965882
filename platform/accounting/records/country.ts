let codes: ReadonlyMap<string, string> | undefined;

/** "FR" for "fr" and "France": people and papers name countries as often as they abbreviate them. */
export function countryCode(text: string): string {
  const given = text.trim();
  if (given.length === 2) return given.toUpperCase();
  codes ??= loadCodes();
  return codes.get(given.toLowerCase()) ?? given.toUpperCase();
}

function loadCodes(): ReadonlyMap<string, string> {
  const letters = [..."ABCDEFGHIJKLMNOPQRSTUVWXYZ"];
  const names = ["fr", "en"].map(
    (language) => new Intl.DisplayNames(language, { type: "region", fallback: "none" }),
  );
  return new Map(
    letters.flatMap((first) =>
      letters.flatMap((second) => {
        // Codes of former countries have the names of those that followed them.
        const { region = "" } = new Intl.Locale(`und-${first}${second}`);
        return names.flatMap((name): [string, string][] => {
          const known = name.of(region);
          return known ? [[known.toLowerCase(), region]] : [];
        });
      }),
    ),
  );
}
