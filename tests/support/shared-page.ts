import { afterAll, beforeEach, vi } from "vitest";
import { toaster } from "../../renderer/kit/toast/toast";
import { leaveUndrawn } from "./undrawn";

// Test files share one page: what the last one was still told, or had replaced, is nothing to the next.
beforeEach(() => toaster.clear());
afterAll(() => void vi.restoreAllMocks());

leaveUndrawn();
