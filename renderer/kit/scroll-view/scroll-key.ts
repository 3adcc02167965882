/**
 * Maps a key press to a scroll command, and to undefined for other keys or when a modifier is
 * held, so that such combinations keep their own meaning.
 */
export type ScrollCommand = "page-down" | "page-up" | "home" | "end" | "up" | "down";

type Keys = Pick<KeyboardEvent, "key" | "altKey" | "ctrlKey" | "metaKey" | "shiftKey">;

const commands = new Map<string, ScrollCommand>([
  ["PageDown", "page-down"],
  ["PageUp", "page-up"],
  ["Home", "home"],
  ["End", "end"],
  ["ArrowUp", "up"],
  ["ArrowDown", "down"],
]);

export function scrollKey(event: Keys): ScrollCommand | undefined {
  const isModified = event.altKey || event.ctrlKey || event.metaKey || event.shiftKey;
  return isModified ? undefined : commands.get(event.key);
}
