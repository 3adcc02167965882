/** Links by which other programs lead into the application. */

const SCHEME = "tolvo://";

interface NewSessionDeepLink {
  readonly directory: string;
  readonly prompt?: string;
}

function readLink(text: string, host: string): URLSearchParams | undefined {
  if (!text.startsWith(SCHEME) || !URL.canParse(text)) return undefined;
  const url = new URL(text);
  return url.hostname === host ? url.searchParams : undefined;
}

export function collectOpenProjectDeepLinks(texts: readonly string[]): string[] {
  // A missing or empty directory turns into an empty list, which flatMap drops.
  return texts.flatMap((text) => readLink(text, "open-project")?.get("directory") || []);
}

export function collectNewSessionDeepLinks(texts: readonly string[]): NewSessionDeepLink[] {
  return texts.flatMap((text) => {
    const query = readLink(text, "new-session");
    const directory = query?.get("directory");
    const prompt = query?.get("prompt");
    // Without a directory there is no link; an empty prompt leaves the key out altogether.
    return directory ? [{ directory, ...(prompt && { prompt }) }] : [];
  });
}

/** Takes the links that came before there was a screen to follow them. */
export function drainPendingDeepLinks(page: {
  __TOLVO__?: { deepLinks?: string[] };
}): readonly string[] {
  const links = page.__TOLVO__?.deepLinks ?? [];
  // Puts a new array in place instead of emptying the old one, which is about to be returned.
  if (page.__TOLVO__ && links.length > 0) page.__TOLVO__.deepLinks = [];
  return links;
}
