/** Public register of French companies. */
export const companySearchUrl = "https://recherche-entreprises.api.gouv.fr/search";

/** Release notes; a host that exists nowhere until the product has a public release storage. */
export const changelogUrl = "https://releases.tolvo.invalid/desktop/beta/changelog.json";

/** Services that let no page call them: the main process asks in the page's place. */
export const relayedUrls: readonly string[] = [companySearchUrl, changelogUrl];
