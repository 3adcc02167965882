/*
 * Saves a new record against a fake reading, once with its page still there and once with the page
 * disposed of meanwhile.
 */
import { createRoot } from "solid-js";
import { expect, test, vi } from "vitest";
import type { CompanyReading } from "../../company-reads";
import { createNewRecord } from "./new-record";

test.each([
  { leaves: false, returns: 1 },
  { leaves: true, returns: 0 },
])("a form that saves leads back to the list, unless it was left: %j", async (way) => {
  const onBack = vi.fn();
  const arrived = vi.fn(async () => {});
  const books = () => ({ runMutation: ({ run }: { run: () => unknown }) => run() });
  const reading = { books, arrived } as unknown as CompanyReading;
  // The root gives `onCleanup` an owner, and its dispose function plays the part of leaving the
  // page.
  const { record, leave } = createRoot((leave) => ({
    record: createNewRecord({ reading, onBack }, () => async () => ({ status: "OK" })),
    leave,
  }));
  record.create();
  // The save is still pending here, since `create` returns without waiting for it.
  if (way.leaves) leave();
  await vi.waitFor(() => expect(record.isRunning()).toBe(false));
  expect(arrived).toHaveBeenCalledOnce();
  expect(onBack).toHaveBeenCalledTimes(way.returns);
});
