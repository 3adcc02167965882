/*
 * Drives the updater with a feed and a message dialog that are mocks, and checks what reaches the
 * user and how often the feed is called.
 */
import { expect, test, vi } from "vitest";
import { createUpdater, type Release } from "./updater";

/**
 * `answer` is the index of the pressed button: 1 is Later, 0 is Restart. An Error as `release`
 * makes the feed fail.
 */
function updater(release: Partial<Release> | Error | null, answer = 1) {
  const feed = {
    latest: vi.fn(async () => {
      if (release instanceof Error) throw release;
      return release && { version: "2.0", files: [], ...release };
    }),
    download: vi.fn(async () => {}),
    install: vi.fn(async () => {}),
  };
  const message = vi.fn(async () => answer);
  const options = { currentVersion: "1.0", dialogs: { message } };
  return { feed, message, updater: createUpdater({ feed, ...options }) };
}

test("a newer release is downloaded once, with its notes as one text", async () => {
  const { feed, updater: updates } = updater({
    name: " Hiver ",
    notes: [{ note: "A" }, { note: " B " }, {}],
  });
  const found = {
    updateAvailable: true,
    version: "2.0",
    releaseName: "Hiver",
    releaseNotes: "A\n\nB",
  };
  // Both checks begin before either has ended and share one look at the feed. The third comes
  // later and gets the remembered download.
  const windows = [updates.checkForUpdate(), updates.checkForUpdate()];
  expect(await Promise.all(windows)).toEqual([found, found]);
  expect(await updates.checkForUpdate()).toEqual(found);
  expect(feed.latest).toHaveBeenCalledOnce();
  expect(feed.download).toHaveBeenCalledOnce();
});

test("only a downloaded release is installed", async () => {
  const { feed, updater: updates } = updater({}, 0);
  // Nothing has been downloaded yet, so this must end without reaching the feed.
  await updates.installDownloadedUpdate();
  expect(feed.install).not.toHaveBeenCalled();
  await updates.promptForUpdate(false);
  expect(feed.install).toHaveBeenCalledOnce();
});

// In the second case the feed does return a release, and the updater itself sees that its version
// is the running one.
test.each([
  ["no release", null, "You're up to date."],
  ["the running version", { version: "1.0" }, "You're up to date."],
  ["a failing feed", new Error("offline"), "Update check failed."],
])("with %s, only a check with alerts says so", async (_name, release, text) => {
  const { message, updater: updates } = updater(release);
  await updates.promptForUpdate(false);
  expect(message).not.toHaveBeenCalled();
  await updates.promptForUpdate(true);
  // Counts over both prompts, so the silent one has added nothing.
  expect(message).toHaveBeenCalledExactlyOnceWith({ message: text, buttons: ["OK"] });
});
