export const AVATAR_COLOR_KEYS = ["pink", "mint", "orange", "purple", "cyan", "lime"] as const;

export type AvatarColor = (typeof AVATAR_COLOR_KEYS)[number];

/** A colour that no project has yet, as long as there is one. */
export function pickAvatarColor(used: ReadonlySet<string>): AvatarColor {
  const free = AVATAR_COLOR_KEYS.filter((key) => !used.has(key));
  const choice = free.length > 0 ? free : AVATAR_COLOR_KEYS;
  return choice[Math.floor(Math.random() * choice.length)] ?? "pink";
}
