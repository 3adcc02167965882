/*
 * Checks that 500,000 characters are still hashed whole and one more switches to samples.
 */
import { expect, test } from "vitest";
import { checksum } from "../../foundation/storage/targets";
import { sampledChecksum } from "./cache-key";

test("a long text is known by its length and five samples, a short one as a whole", () => {
  const text = "0123456789".repeat(50_000);
  expect(sampledChecksum(text)).toBe(checksum(text));
  expect(sampledChecksum("")).toBeUndefined();

  const long = `${text}x`;
  const window = (start: number) => checksum(long.slice(start, start + 4096));
  // A quarter of 500,001 rounds down to 125,000; less half a window, 2048, it starts at 122,952.
  const samples = [0, 122_952, 247_952, 372_952, 493_857].map(window);
  expect(sampledChecksum(long)).toBe(`500001:${samples.join(":")}`);
});
