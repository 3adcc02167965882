/** Making a format takes as long as drawing a short message: one for each language is enough. */
function perLanguage<Format>(make: (locale: string) => Format) {
  const known = new Map<string, Format>();
  return (locale: string): Format => {
    const format = known.get(locale) ?? make(locale);
    known.set(locale, format);
    return format;
  };
}

export const clockTime = perLanguage(
  (locale) => new Intl.DateTimeFormat(locale, { timeStyle: "short" }),
);
export const plainNumber = perLanguage((locale) => new Intl.NumberFormat(locale));
