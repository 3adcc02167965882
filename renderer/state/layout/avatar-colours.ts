export const AVATAR_COLOR_KEYS = ["pink", "mint", "orange", "purple", "cyan", "lime"] as const;

export type AvatarColor = (typeof AVATAR_COLOR_KEYS)[number];

const isAvatarColor = (key: string | undefined): key is AvatarColor =>
  (AVATAR_COLOR_KEYS as readonly (string | undefined)[]).includes(key);

export const getAvatarColors = (key?: string) =>
  isAvatarColor(key)
    ? { background: `var(--avatar-background-${key})`, foreground: `var(--avatar-text-${key})` }
    : { background: "var(--surface-info-base)", foreground: "var(--text-base)" };

const variants = {
  orange: "orange",
  pink: "pink",
  cyan: "cyan",
  purple: "purple",
  mint: "cyan",
  lime: "green",
} as const;

export const getProjectAvatarVariant = (key?: string) =>
  isAvatarColor(key) ? variants[key] : "gray";

/** A colour that no project has yet, as long as there is one. */
export function pickAvatarColor(used: ReadonlySet<string>): AvatarColor {
  const free = AVATAR_COLOR_KEYS.filter((key) => !used.has(key));
  const choice = free.length > 0 ? free : AVATAR_COLOR_KEYS;
  return choice[Math.floor(Math.random() * choice.length)] ?? "pink";
}
