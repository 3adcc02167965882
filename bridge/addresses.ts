/** Public register of French companies. */
export const companySearchUrl = "https://recherche-entreprises.api.gouv.fr/search";

/** A host that exists nowhere until the product has a public release storage. */
const releases = "https://releases.tolvo.invalid/desktop/beta/";

/** What each release brought. */
export const changelogUrl = `${releases}changelog.json`;

/** Services that let no page call them: the main process asks in the page's place. */
export const relayedUrls: readonly string[] = [companySearchUrl, releases];

/** Where users find help and tell what they miss. */
export const supportUrls = {
  community: "https://community.tolvo.invalid/",
  news: "https://news.tolvo.invalid/",
  videos: "https://videos.tolvo.invalid/",
  documentation: "https://docs.tolvo.invalid/agent/",
  gatewayKeys: "https://gateway.tolvo.invalid/keys",
  feedback: "https://issues.tolvo.invalid/new?template=feature-request",
  bugReport: "https://issues.tolvo.invalid/new?template=bug-report",
} as const;

/** Where those who have an account with a provider of models get their key. */
export const keyPages: Readonly<Record<string, string | undefined>> = {
  ferrolin: supportUrls.gatewayKeys,
  anthropic: "https://console.anthropic.com/settings/keys",
  openai: "https://platform.openai.com/api-keys",
  google: "https://aistudio.google.com/apikey",
  openrouter: "https://openrouter.ai/settings/keys",
};

/** Buttons and menu items whose address isn't there yet aren't drawn. */
export const isSetAddress = (url: string) => !new URL(url).hostname.endsWith(".invalid");
