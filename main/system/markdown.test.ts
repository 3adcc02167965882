/*
 * Runs a titled link and a bare address through parseMarkdown: both get the external attributes,
 * quotes and ampersands are escaped inside them, and a single line break stays a newline.
 */
import { expect, test } from "vitest";
import { parseMarkdown } from "./markdown";

test("links are marked as leading outside, and cannot leave their attributes", () => {
  const html = parseMarkdown(
    'a\nb [**loi**](https://ex.fr/?a=1&b="x" "L\'art. \\"1\\"") https://ex.fr',
  );
  expect(html).toBe(
    '<p>a\nb <a href="https://ex.fr/?a=1&amp;b=&quot;x&quot;" title="L&#39;art. &quot;1&quot;" ' +
      'class="external-link" target="_blank" rel="noopener noreferrer"><strong>loi</strong></a> ' +
      '<a href="https://ex.fr" class="external-link" target="_blank" rel="noopener noreferrer">' +
      "https://ex.fr</a></p>\n",
  );
});
