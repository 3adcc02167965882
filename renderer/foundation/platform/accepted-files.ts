/**
 * Turns the accepted media types and dotted extensions into one sorted list of bare extensions,
 * worked out once when the module loads. Media types are looked up in this table, and a type that
 * is missing from it adds nothing to the list.
 */
const mediaTypes: Record<string, readonly string[]> = {
  "image/png": ["png"],
  "image/jpeg": ["jpg"],
  "image/gif": ["gif"],
  "image/webp": ["webp"],
  "application/pdf": ["pdf"],
  "application/zip": ["zip"],
  "application/x-zip-compressed": ["zip"],
  "text/*": ["txt", "text", "md", "markdown", "log", "csv"],
  "application/json": ["json"],
  "application/ld+json": ["jsonld"],
  "application/toml": ["toml"],
  "application/x-toml": ["toml"],
  "application/x-yaml": ["yaml"],
  "application/xml": ["xml"],
  "application/yaml": ["yaml"],
};

/** What the agent can read: media types, and extensions where types say too little. */
const ACCEPTED_FILE_TYPES: readonly string[] = (
  "image/png image/jpeg image/gif image/webp application/pdf application/zip " +
  "application/x-zip-compressed .zip .bmp .tif .tiff .heic .heif text/* application/json " +
  "application/ld+json application/toml application/x-toml application/x-yaml application/xml " +
  "application/yaml .c .cc .cjs .conf .cpp .css .csv .cts .env .go .gql .graphql .h .hh .hpp .htm " +
  ".html .ini .java .js .json .jsx .log .md .mdx .mjs .mts .py .rb .rs .sass .scss .sh .sql .toml " +
  ".ts .tsx .txt .xml .yaml .yml .zsh"
).split(" ");

/**
 * Entries with a leading dot only lose it, the others go through the table. The set drops doubles
 * such as `json`, which comes from both `application/json` and `.json`.
 */
export const ACCEPTED_FILE_EXTENSIONS: readonly string[] = [
  ...new Set(
    ACCEPTED_FILE_TYPES.flatMap((type) =>
      type.startsWith(".") ? [type.slice(1)] : (mediaTypes[type] ?? []),
    ),
  ),
].sort();
