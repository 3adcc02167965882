import { type Fields, groupBy, isRecord } from "../../foundation/values";

/** One thing that a release brought. */
export interface ReleaseHighlight {
  readonly title: string;
  readonly description: string;
  readonly media?: ReleaseMedia;
}

export interface ReleaseMedia {
  readonly type: "image" | "video";
  readonly src: string;
  readonly alt: string;
}

interface ChangelogRelease {
  readonly tag: string | undefined;
  readonly highlights: readonly ReleaseHighlight[];
}

const MOST_HIGHLIGHTS = 5;
/** Groups for other surfaces of the product name theirs. */
const OWN_SOURCE = "desktop";

const textOf = (value: unknown) => {
  if (typeof value === "number") return String(value);
  return (typeof value === "string" && value.trim()) || undefined;
};

function parseMedia(media: unknown, alt: string): ReleaseMedia | undefined {
  if (!isRecord(media)) return undefined;
  const type = textOf(media.type)?.toLowerCase();
  const src = textOf(media.src) ?? textOf(media.url);
  return src && (type === "image" || type === "video") ? { type, src, alt } : undefined;
}

function parseHighlight(record: Fields): ReleaseHighlight | undefined {
  const title = textOf(record.title);
  const description = textOf(record.description) ?? textOf(record.shortDescription);
  if (!title || !description) return undefined;
  const media = parseMedia(record.media, title);
  return { title, description, ...(media && { media }) };
}

/** An entry is a highlight itself, or a group of them for one of the product's surfaces. */
function highlightsOf(entry: Fields): ReleaseHighlight[] {
  const source = textOf(entry.source)?.toLowerCase();
  if (source && !source.includes(OWN_SOURCE)) return [];
  const records = source && Array.isArray(entry.items) ? entry.items.filter(isRecord) : [entry];
  return records.flatMap((record) => parseHighlight(record) ?? []);
}

function parseRelease(release: Fields): ChangelogRelease {
  const version = textOf(release.version);
  const tag = textOf(release.tag) ?? textOf(release.tag_name) ?? textOf(release.name);
  const { highlights } = release;
  return {
    tag: tag ?? (version && `v${version}`),
    highlights: Array.isArray(highlights) ? highlights.filter(isRecord).flatMap(highlightsOf) : [],
  };
}

/** A list of releases, such a list within a record, or a single release. */
export function parseChangelog(document: unknown): ChangelogRelease[] | undefined {
  if (Array.isArray(document)) return document.filter(isRecord).map(parseRelease);
  if (!isRecord(document)) return undefined;
  const { releases } = document;
  return Array.isArray(releases) ? parseChangelog(releases) : [parseRelease(document)];
}

const normalizeVersion = (text: string | undefined) => text?.trim().replace(/^v/i, "") || undefined;

/** What came since the previous version, up to the current one; releases stand newest first. */
function sliceHighlights(
  releases: readonly ChangelogRelease[],
  current: string | undefined,
  previous: string | undefined,
): ReleaseHighlight[] {
  const indexOf = (version: string | undefined, from: number) => {
    const wanted = normalizeVersion(version);
    return releases.findIndex(
      ({ tag }, index) => index >= from && wanted !== undefined && normalizeVersion(tag) === wanted,
    );
  };
  const start = Math.max(0, indexOf(current, 0));
  const end = indexOf(previous, start);
  const highlights = releases
    .slice(start, end < 0 ? undefined : end)
    .flatMap((release) => release.highlights);
  const equals = groupBy(highlights, ({ title, description, media }) =>
    JSON.stringify([title, description, media?.type, media?.src]),
  );
  return [...equals.values()].flatMap(([first]) => first ?? []).slice(0, MOST_HIGHLIGHTS);
}

export const loadReleaseHighlights = (document: unknown, current: string, previous: string) =>
  sliceHighlights(parseChangelog(document) ?? [], current, previous);

/** Where the notes of the newest release stand alone, for when the changelog is missing. */
export function releaseNotesLatestUrl(changelog: string): string | undefined {
  const latest = changelog.replace(/\/changelog\.json(?:[?#].*)?$/, "/release-notes/latest.json");
  return latest === changelog ? undefined : latest;
}
