/** The first rule that holds decides; the keys belong to the application's dictionaries. */
const PROVIDER_NOTES = [
  { match: (id: string) => id === "ferrolin", key: "dialog.provider.ferrolin.note" },
  { match: (id: string) => id === "ferrolin-quarn", key: "dialog.provider.ferrolinQuarn.tagline" },
  { match: (id: string) => id === "anthropic", key: "dialog.provider.anthropic.note" },
  { match: (id: string) => id.startsWith("github-copilot"), key: "dialog.provider.copilot.note" },
  { match: (id: string) => id === "openai", key: "dialog.provider.openai.note" },
  { match: (id: string) => id === "google", key: "dialog.provider.google.note" },
  { match: (id: string) => id === "openrouter", key: "dialog.provider.openrouter.note" },
  { match: (id: string) => id === "vercel", key: "dialog.provider.vercel.note" },
] as const;

/** What to say about a provider, if there is something. */
export const providerNoteKey = (id: string) => PROVIDER_NOTES.find(({ match }) => match(id))?.key;
