/*
 * Checks where a session's text is kept when one company is reached through two folders. Storage
 * targets are computed and compared, and nothing is read or written.
 */
import { expect, test } from "vitest";
import { base64Encode } from "../foundation/base64";
import { Persist } from "../foundation/storage/targets";
import { sessionTextTarget, textKey } from "./company-storage";

/**
 * Different folders that share only the number at their end, which is what must bring them
 * together.
 */
const [company, workspace] = ["/books/552081317", "/workspaces/a1b2/552081317"];

test("a prompt half written in a workspace is found in the company's folder, and none of older releases is lost", () => {
  const targetOf = (directory: string, id?: string) =>
    sessionTextTarget("local", { dir: base64Encode(directory), id }, "prompt", "v2");
  const [own, left] = [targetOf(company, "ses_1"), targetOf(workspace, "ses_1")];
  // Both parts must agree, since the storage and the key together make up the place.
  expect([left.storage, left.key]).toEqual([own.storage, own.key]);
  // The place named after the folder itself must stay among the older ones, or text kept there
  // would not be looked for.
  const former = Persist.session(base64Encode(company), "ses_1", "prompt");
  expect(own.legacyStorageNames).toContain(former.storage);
  // One that is still to begin has no session that could take its text along.
  expect(textKey(targetOf(workspace))).toBe(textKey(targetOf(company)));
});
