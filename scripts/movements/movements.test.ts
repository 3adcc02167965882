import { expect, test } from "vitest";
import { keepCompany } from "./keep-books";
import { share } from "./table";

test("movements of a garage in its first months here find what they were for", {
  timeout: 120_000,
}, async () => {
  const judged = await keepCompany(14, { months: 2, isJudged: true });
  expect(judged.length).toBeGreaterThan(80);
  expect(share(judged, "right") + share(judged, "asked rightly")).toBeGreaterThan(75);
  expect(share(judged, "wrong")).toBeLessThan(15);
});
