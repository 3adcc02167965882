/*
 * Checks what an avatar shows for a fallback text, an empty one and an image, and which size and
 * background it passes to its styles.
 */
import { expect, test } from "vitest";
import { show } from "../testing";
import { Avatar } from "./avatar";

test("shows an image, or the first character with all that belongs to it", () => {
  const image = "data:image/gif;base64,R0lGODlhAQABAAAAACw=";
  // An "e" followed by a combining accent is two code points but one character to a reader; both
  // must be kept.
  const host = show(() => (
    <>
      <Avatar fallback={"e\u0301tude"} background="#eee" size="large" />
      <Avatar fallback="" />
      <Avatar fallback="x" src={image} background="#eee" />
    </>
  ));
  const avatars = [...host.children] as HTMLElement[];
  expect(avatars.map((avatar) => avatar.textContent)).toEqual(["e\u0301", "", ""]);
  expect(avatars.map((avatar) => avatar.dataset.size)).toEqual(["large", "normal", "normal"]);
  // With an image the background isn't set, though one was given.
  expect(avatars.map((avatar) => avatar.style.getPropertyValue("--avatar-bg"))).toEqual([
    "#eee",
    "",
    "",
  ]);
  expect(avatars[2]?.querySelector("img")?.src).toBe(image);
});
